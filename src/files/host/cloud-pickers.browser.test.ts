import { expect, it, vi } from 'vitest';
import { memoryCloud } from '../../../test/fixtures/memory-cloud';
import { pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { pickCloudFiles, saveCloudFile } from './cloud-pickers';

const PLAN = '/ann/Documents/Plan.tessary';

function cloud() {
  const { fs, files } = memoryCloud();
  files.set(PLAN, new Blob(['x']));
  const { readdir } = fs;
  const folder = { name: 'Archive', path: '/ann/Documents/Archive', is_dir: true };
  fs.readdir = async path => [folder, ...(await readdir(path))];
  return { fs, files, home: '/ann', placeOf: (path: string) => path.replace('/ann', '/home/ann/Tessary') };
}

it('starts on the first file, names the place on the disk, and opens with Enter', async () => {
  const picking = pickCloudFiles(cloud(), { accept: ['.tessary'] });
  await vi.waitFor(() => expect(document.activeElement?.textContent).toContain('Plan.tessary'));
  expect(topDialog()?.textContent).toContain('/home/ann/Tessary/Documents');
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  expect(await picking).toMatchObject({ path: PLAN });
});

it('lists what fits, and files without an extension, which may', async () => {
  const place = cloud();
  for (const name of ['Scan', 'notes.txt']) place.files.set(`/ann/Documents/${name}`, new Blob(['x']));
  const picking = pickCloudFiles(place, { accept: ['.tessary', '.pdf'] });
  await vi.waitFor(() => expect(topDialog()?.textContent).toMatch(/Plan\.tessary.*Scan/));
  expect(topDialog()!.textContent).not.toContain('notes.txt');
  await pressInDialog('Cancel');
  await picking;
});

it('takes the file that was clicked last, others with keys, and each one that a finger touches', async () => {
  const place = cloud();
  for (const name of ['A', 'B', 'C']) place.files.set(`/ann/Documents/${name}.tessary`, new Blob(['x']));
  const picking = pickCloudFiles(place, { accept: ['.tessary'], multiple: true });
  const rows = () => [...(topDialog()?.querySelectorAll<HTMLElement>('[aria-pressed]') ?? [])];
  await vi.waitFor(() => expect(rows()).toHaveLength(4));
  const chosen = () => rows().flatMap(row => (row.ariaPressed === 'true' ? row.dataset.path!.at(-9) : []));
  const click = (i: number, keys: PointerEventInit = {}) => {
    rows()[i].dispatchEvent(new PointerEvent('click', { pointerType: 'mouse', bubbles: true, ...keys }));
    return chosen().join('');
  };
  expect([click(0), click(2), click(0, { shiftKey: true }), click(1, { ctrlKey: true })]).toEqual([
    'A',
    'C',
    'ABC',
    'AC',
  ]);
  expect([click(1), click(2, { pointerType: 'touch' })]).toEqual(['B', 'BC']);
  await pressInDialog('Open');
  expect(await picking).toMatchObject([{ name: 'B.tessary' }, { name: 'C.tessary' }]);
});

it('makes a folder and saves there', async () => {
  const place = cloud();
  const saving = saveCloudFile(place, new Blob(['new']), 'Sketch.tessary');
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('New Folder...'));
  const add = [...topDialog()!.querySelectorAll('button')].find(({ textContent }) =>
    /^New/.test(textContent),
  );
  add!.click();
  topDialog()!.querySelector('input')!.value = 'Ideas';
  await pressInDialog('Create');
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('/home/ann/Tessary/Documents/Ideas'));
  await pressInDialog('Save');
  expect(await saving).toMatchObject({ path: '/ann/Documents/Ideas/Sketch.tessary' });
});

it('a name without its extension means the same file as with it', async () => {
  const place = cloud();
  const saving = saveCloudFile(place, new Blob(['new']), 'Sketch.tessary');
  await vi.waitFor(() => expect(topDialog()!.textContent).toContain('Plan.tessary'));
  topDialog()!.querySelector('input')!.value = 'Plan';
  await pressInDialog('Save');
  await pressInDialog('Replace');
  expect(await saving).toMatchObject({ path: PLAN });
});
