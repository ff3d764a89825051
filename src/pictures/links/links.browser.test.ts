import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { catchDownloads } from '../../../test/fixtures/downloads';
import { drawing } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { type MemoryCloud, memoryCloud } from '../../../test/fixtures/memory-cloud';
import { pressInDialog } from '../../../test/fixtures/open-app';
import { createImage } from '../../core/document/create-node';
import type { ImageNode } from '../../core/document/node';
import { installPictures } from '../install';
import { loadLinkedPicture } from './linked-file';
import { LinksPanel } from './links-panel';

let hand: Hand;
let cloud: MemoryCloud;
let panel: LinksPanel;
const button = (name: string) => panel.el.querySelector<HTMLButtonElement>(`[aria-label="${name}"]`)!;
const image = (id: string) => hand.editor.doc.get(id) as ImageNode;
const states = () =>
  [...panel.el.querySelectorAll('.links-status')].map(each => each.getAttribute('aria-label'));
const run = (label: string) => {
  const item = panel.menu().find(each => typeof each === 'object' && 'run' in each && each.label === label);
  return (item as { run(app: unknown): unknown }).run(hand.app);
};

async function picture(width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')!.fillRect(0, 0, width, height);
  return canvas.convertToBlob();
}

/** Has the next file chooser answer this file. */
function choosing(file: File): void {
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (this: HTMLInputElement) {
    const transfer = new DataTransfer();
    transfer.items.add(file);
    this.files = transfer.files;
    this.dispatchEvent(new Event('change'));
  });
}

const PATH = '/ann/Photo.png';

beforeEach(async () => {
  const link = {
    source: 'cirrane',
    path: PATH,
    name: 'Photo.png',
    size: 1,
    modified: 1_700_000_000_000,
  } as const;
  const doc = drawing(
    createImage('gone', 80, 40, [2, 0, 0, 2, 100, 100], { id: 'linked', name: 'Photo', link }),
    createImage('gone', 80, 40, [1, 0, 0, 1, 300, 100], { id: 'lost', name: 'Lost' }),
  );
  hand = await startHand(doc, installPictures);
  cloud = memoryCloud();
  cloud.files.set(PATH, await picture(40, 40));
  // In seconds, as some storages tell it.
  cloud.clock = 1_700_000_005;
  hand.app.cirrane = cloud;
  panel = new LinksPanel(hand.app);
  document.body.append(panel.el);
  panel.shown();
});
afterEach(() => {
  vi.restoreAllMocks();
  hand.close();
});

test('missing and changed files are found, and brought up to date', async () => {
  expect(states()).toEqual(['Missing image data', 'Missing image data']);
  button('Update Link').click();
  await vi.waitFor(() => expect(states()).toEqual([`Linked to ${PATH}`, 'Missing image data']));
  expect(image('linked')).toMatchObject({
    width: 40,
    transform: [2, 0, 0, 2, 140, 100],
    link: { path: PATH },
  });

  const { doc } = hand.editor;
  await run('Check for Modified Links');
  expect(states()[0]).toBe(`Linked to ${PATH}`);
  doc.transact('Earlier', () =>
    doc.update('linked', { name: 'Typed', link: { ...image('linked').link!, modified: 1.7e12 } }),
  );
  await run('Check for Modified Links');
  expect(states()[0]).toBe('Linked file changed');
  button('Update Link').click();
  await vi.waitFor(() => expect(states()[0]).toBe(`Linked to ${PATH}`));
  expect(hand.steps()).toEqual(['Update Link', 'Earlier', 'Update Link']);
  expect(image('linked').name).toBe('Typed');
  cloud.files.delete(PATH);
  await run('Check for Modified Links');
  expect(states()[0]).toBe('Linked file not found');
});

test('a file of this device takes the place of one, and is embedded', async () => {
  choosing(new File([await picture(160, 40)], 'New.png', { type: 'image/png' }));
  button('Relink...').click();
  await vi.waitFor(() => expect(image('linked').width).toBe(160));
  expect(image('linked')).toMatchObject({
    name: 'Photo',
    link: undefined,
    transform: [1, 0, 0, 1, 100, 120],
  });
  expect([states()[0], hand.steps()]).toEqual(['Embedded', ['Relink']]);

  // Nobody is signed in: the picture goes to the device, and stays what it is.
  const downloads = catchDownloads();
  await run('Unembed...');
  expect([...downloads.keys()]).toEqual(['Photo.png']);
  expect(hand.steps()).toEqual(['Relink']);
  await run('Edit Original');
  expect(hand.app.toastHost.textContent).toContain(
    'Saved Photo.png. Edit it, then use Relink to bring it back.',
  );
});

test('several pictures are updated from their files in one step', async () => {
  const { editor } = hand;
  cloud.files.set('/ann/Other.png', await picture(30, 30));
  editor.doc.transact('Link', () => {
    const { link } = image('linked');
    editor.doc.update('lost', { link: { ...link!, path: '/ann/Other.png', name: 'Other.png' } });
  });
  editor.select(['linked', 'lost']);
  panel.update();
  button('Update Link').click();
  await vi.waitFor(() => expect(['linked', 'lost'].map(id => image(id).width)).toEqual([40, 30]));
  expect(hand.steps()).toEqual(['Link', 'Update Link']);
});

test('images forget their files in one step, and pictures that stay on the web come along', async () => {
  const { editor, app } = hand;
  const { doc } = editor;
  doc.assets.set('far', { data: 'https://pictures.example/far.png', external: true });
  doc.transact('Far', () => doc.update('lost', { asset: 'far' }));
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response(await picture(80, 40)));
  editor.select(['linked', 'lost']);
  panel.update();
  await run('Embed Images');
  expect([image('linked').link, doc.assets.get(image('lost').asset)?.external]).toEqual([
    undefined,
    undefined,
  ]);
  expect(hand.steps()).toEqual(['Far', 'Embed Image']);
  const asking = run('Placement Options...');
  await vi.waitFor(() => document.querySelector<HTMLElement>('dialog [value=fill]')!.click());
  await pressInDialog('OK');
  await asking;
  expect(app.prefs.get('linkPlacement')).toBe('fill');
});

test('addresses of tables go to the host, and are refused where they are not safe', async () => {
  const fetchPicture = vi.fn(async () => picture(20, 10));
  const load = (path: string) => loadLinkedPicture({ cirrane: { ...cloud, fetchPicture } }, path);
  const found = await load('https://pictures.example/Anna%20B.png?size=9');
  expect([found.width, found.asset.name]).toEqual([20, 'Anna B.png']);
  await expect(load('http://pictures.example/a.png')).rejects.toThrow('Could not load http:');
  expect(fetchPicture).toHaveBeenCalledOnce();
  const source = { cirrane: cloud, beside: '/ann/Tag.tessary' };
  expect((await loadLinkedPicture(source, 'Photo.png')).width).toBe(40);
  await expect(loadLinkedPicture(source, 'x\\Gone.png')).rejects.toThrow('Could not load x\\Gone.png.');
  await expect(loadLinkedPicture({ cirrane: null }, 'a.png')).rejects.toThrow(
    'when Tessary runs with Cirrane.',
  );
});
