import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { catchDownloads } from '../../../test/fixtures/downloads';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { type MemoryCloud, memoryCloud } from '../../../test/fixtures/memory-cloud';
import { pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { blobToDataUrl } from '../../base/image-bytes';
import { createImage, createText } from '../../core/document/create-node';
import type { ImageNode, TextNode } from '../../core/document/node';
import { parseDocument } from '../../files/format/read-document';
import { installIO } from '../../io/install';
import { installImageTrace } from '../../live/trace/install';
import { isTraceStale } from '../../live/trace/trace-object';
import { packageDocument } from '../../output/package/package-document';
import { installPictures } from '../../pictures/install';
import { lastFind, replaceAll } from '../../typography/proofing/find/find-text';
import { dataSetFiles } from './export-data-sets';
import { installVariables } from './install';
import { VariablesPanel } from './variables-panel';

let hand: Hand;
let cloud: MemoryCloud;
let panel: VariablesPanel;
const button = (name: string) => panel.el.querySelector<HTMLButtonElement>(`[aria-label="${name}"]`)!;
const text = () => (hand.editor.doc.get('name') as TextNode).text;
const photo = () => hand.editor.doc.get('photo') as ImageNode;
const run = (label: string) => {
  const item = panel.menu().find(each => typeof each === 'object' && 'run' in each && each.label === label);
  return (item as { run(app: unknown): unknown }).run(hand.app);
};

async function picture(color: string, width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d')!;
  context.fillStyle = color;
  context.fillRect(0, 0, width, height);
  return canvas.convertToBlob();
}

/** Returns the color at the center of the picture. */
async function colorOf(file: Blob): Promise<number[]> {
  const bitmap = await createImageBitmap(file);
  const context = new OffscreenCanvas(1, 1).getContext('2d')!;
  context.drawImage(bitmap, -150, -150);
  return [...context.getImageData(0, 0, 1, 1).data.subarray(0, 3)];
}

async function importTable(table: string): Promise<void> {
  const choosing = new Promise<HTMLInputElement>(resolve => {
    vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (this: HTMLInputElement) {
      resolve(this);
    });
  });
  const done = run('Import Data Sets (CSV)...');
  const input = await choosing;
  const transfer = new DataTransfer();
  transfer.items.add(new File([table], 'Tags.csv'));
  input.files = transfer.files;
  input.dispatchEvent(new Event('change'));
  await done;
}

beforeEach(async () => {
  const doc = drawing(
    createText('Name', 20, 50, { id: 'name', name: 'Name' }),
    createImage('old', 100, 100, [1, 0, 0, 1, 100, 100], { id: 'photo', name: 'Photo' }),
    rectPath('star', 0, 0, 9, 9),
  );
  hand = await startHand(doc, app => {
    installIO(app);
    installImageTrace(app);
    installPictures(app);
    installVariables(app);
  });
  cloud = memoryCloud();
  cloud.files.set('/ann/red.png', await picture('#ff0000', 50, 100));
  cloud.files.set('/ann/blue.png', await picture('#0000ff', 100, 50));
  hand.app.cirrane = cloud;
  panel = new VariablesPanel(hand.app);
  document.body.append(panel.el);
  panel.shown();
});
afterEach(() => {
  vi.restoreAllMocks();
  hand.close();
});

async function makeTags(): Promise<void> {
  const { editor } = hand;
  editor.select(['name']);
  panel.update();
  button('Make Text Dynamic').click();
  editor.select(['photo']);
  panel.update();
  button('Make Linked File Dynamic').click();
  await importTable('Name;@Photo\nAnna;/ann/red.png\nBen;/ann/blue.png\nCleo;\n');
}

test('each row of a table is shown by a click, its picture in the place that it was given', async () => {
  await makeTags();
  expect([text(), photo().transform]).toEqual(['Anna', [1, 0, 0, 1, 125, 100]]);
  button('Next Data Set').click();
  button('Next Data Set').click();
  await vi.waitFor(() => expect(text()).toBe('Cleo'));
  button('Previous Data Set').click();
  await vi.waitFor(() => expect(text()).toBe('Ben'));
  expect(photo().transform).toEqual([1, 0, 0, 1, 100, 125]);
  expect(photo().link).toMatchObject({ source: 'cirrane', path: '/ann/blue.png', name: 'blue.png' });
  expect(hand.steps()).toEqual([
    'Make Text Dynamic',
    'Make Linked File Dynamic',
    'Import Data Sets',
    'Apply Data Set',
    'Apply Data Set',
    'Apply Data Set',
  ]);

  cloud.files.delete('/ann/red.png');
  button('Previous Data Set').click();
  await vi.waitFor(() => expect(text()).toBe('Anna'));
  expect(hand.app.toastHost.textContent).toContain('Could not load /ann/red.png.');
  expect(photo().link?.path).toBe('/ann/blue.png');
});

test('pictures that take long show how many have come, and nothing changes for whoever cancels that', async () => {
  await makeTags();
  const before = hand.editor.doc.root;
  vi.spyOn(cloud.fs, 'read').mockReturnValue(new Promise(() => {}));
  button('Next Data Set').click();
  const notice = '[role=progressbar][aria-label="Loading pictures"] button';
  const cancel = await vi.waitUntil(() => document.querySelector<HTMLElement>(notice));
  cancel.click();
  const told = () => hand.app.toastHost.textContent;
  await vi.waitFor(() => expect(told()).toContain('Loading pictures was canceled.'));
  expect([text(), hand.editor.doc.root]).toEqual(['Anna', before]);
  vi.restoreAllMocks();
  button('Next Data Set').click();
  await vi.waitFor(() => expect(text()).toBe('Ben'));
});

test('each data set becomes a file with its own picture, and the design stays as it is', async () => {
  await makeTags();
  const { doc } = hand.editor;
  const before = { root: doc.root, steps: hand.steps(), assets: [...doc.assets.keys()] };
  const downloads = catchDownloads();
  const exporting = run('Export Each Data Set...');
  await pressInDialog('OK');
  await exporting;
  expect([...downloads.keys()]).toEqual(['Untitled-1.zip']);
  const { files } = await dataSetFiles(hand.app, hand.editor, 'png');
  expect(files.map(({ name }) => name)).toEqual(['Data Set 1.png', 'Data Set 2.png', 'Data Set 3.png']);
  const colors = files.map(({ blob }) => colorOf(blob));
  // A data set without a picture shows the empty background, not another one's picture.
  expect(await Promise.all(colors)).toEqual([
    [255, 0, 0],
    [0, 0, 255],
    [0, 0, 0],
  ]);
  expect({ root: doc.root, steps: hand.steps(), assets: [...doc.assets.keys()] }).toEqual(before);
});

test('an export names the data sets whose texts a frame or the edge of the page cuts off', async () => {
  await makeTags();
  const { app, editor } = hand;
  const { doc } = editor;
  const [first, second, third] = doc.root.dataSets!;
  const [variable] = Object.keys(first.values).filter(id => first.values[id] === 'Anna');
  const long = { ...second, values: { ...second.values, [variable]: 'Bartholomew '.repeat(20).trim() } };
  doc.transact('Rename', () => doc.updateRoot({ dataSets: [first, long, third] }));
  const cutOff = async () => (await dataSetFiles(app, editor, 'svg')).cutOff;
  expect(await cutOff()).toEqual(['Data Set 2']);
  // Only letters count, neither the rest of a frame nor the space below the letters of a line.
  const change = (patch: Partial<TextNode>) => doc.transact('Change', () => doc.update('name', patch));
  change({ kind: 'area', x: 20, y: 20, width: 200, height: 2000 });
  expect(await cutOff()).toEqual([]);
  change({ kind: 'point', y: doc.artboards[0].h - 1 });
  expect(await cutOff()).toEqual(['Data Set 2']);
});

test('text that became outlines keeps its values in the table, and an export names it', async () => {
  await makeTags();
  const { doc } = hand.editor;
  const { bindings, parent } = doc.get('name')!;
  doc.transact('Create Outlines', () => {
    doc.remove('name');
    doc.insert({ ...rectPath('name', 20, 20, 50, 30), bindings }, parent!);
  });
  const exporting = run('Export Each Data Set...');
  await pressInDialog('OK');
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('the same in all files: Name.'));
  await pressInDialog('OK');
  await exporting;
  button('Next Data Set').click();
  await vi.waitFor(() => expect(photo().link?.path).toBe('/ann/blue.png'));
  const names = doc.root.dataSets!.map(({ values }) => values[bindings!.text!]);
  expect(names).toEqual(['Anna', 'Ben', 'Cleo']);
});

test('pictures that were put in or retouched by hand stay with their data set', async () => {
  await makeTags();
  const { app, editor } = hand;
  const { doc } = editor;
  const change = (id: string, patch: Partial<ImageNode>) =>
    doc.transact('Edit', () => doc.update('photo', { asset: id, ...patch } as Partial<ImageNode>));
  const own = async (id: string, color: string, width: number, height: number) =>
    doc.assets.set(id, { data: await blobToDataUrl(await picture(color, width, height)), name: '' });
  await own('retouched', '#00ff00', 50, 100);
  await own('device', '#ffff00', 100, 50);
  change('retouched', {});
  button('Next Data Set').click();
  await vi.waitFor(() => expect(text()).toBe('Ben'));
  change('device', { link: undefined });
  const colors = async () =>
    Promise.all((await dataSetFiles(app, editor, 'png')).files.map(({ blob }) => colorOf(blob)));
  const [green, yellow] = [
    [0, 255, 0],
    [255, 255, 0],
  ];
  expect((await colors()).slice(0, 2)).toEqual([green, yellow]);
  button('Previous Data Set').click();
  await vi.waitFor(() => expect(text()).toBe('Anna'));
  expect(photo()).toMatchObject({ asset: 'retouched', link: { path: '/ann/red.png' } });
  expect((await colors()).slice(0, 2)).toEqual([green, yellow]);
  button('Next Data Set').click();
  await vi.waitFor(() => expect(photo()).toMatchObject({ asset: 'device', link: undefined }));
});

test('a picture that was replaced under its name is exported as it is now', async () => {
  await makeTags();
  cloud.files.set('/ann/red.png', await picture('#00ff00', 50, 100));
  const exported = async () =>
    Promise.all((await dataSetFiles(hand.app, hand.editor, 'png')).files.map(({ blob }) => colorOf(blob)));
  expect((await exported())[0]).toEqual([0, 255, 0]);
  // If the file is missing, the current picture is exported.
  cloud.files.delete('/ann/red.png');
  expect((await exported())[0]).toEqual([255, 0, 0]);
});

test('Replace All corrects the table, too, and files are made as these were last', async () => {
  const { app, editor } = hand;
  const { doc } = editor;
  await importTable('Name\nAnna Muler\nBen Muler\n');
  panel.el.querySelector<HTMLElement>('[role=option]')!.click();
  editor.select(['name']);
  panel.update();
  button('Make Text Dynamic').click();
  button('Data set: Data Set 1').click();
  document.querySelector<HTMLElement>('[role=menuitemradio][aria-checked=true]')!.click();
  await vi.waitFor(() => expect(text()).toBe('Anna Muler'));
  Object.assign(lastFind, { query: 'Muler', replace: 'Müller' });
  expect(replaceAll(app)).toBe(2);
  doc.transact('Edit', () => doc.update('name', { text: 'Anne Müller' } as Partial<TextNode>));
  doc.transact('Bleed', () => doc.updateRoot({ bleed: { top: 9, right: 9, bottom: 9, left: 9 } }));
  app.prefs.set('io.opts.png', { ppi: 144 });
  const svg = await Promise.all(
    (await dataSetFiles(app, editor, 'svg')).files.map(({ blob }) => blob.text()),
  );
  expect(svg.map(file => file.match(/\w+ Müller/)?.[0])).toEqual(['Anne Müller', 'Ben Müller']);
  const [png] = (await dataSetFiles(app, editor, 'png')).files;
  expect((await createImageBitmap(png.blob)).width).toBe(2 * doc.artboards[0].w);
  const [pdf] = (await dataSetFiles(app, editor, 'pdf')).files;
  const boxes = [...(await pdf.blob.text()).matchAll(/\/(MediaBox|TrimBox) \[([^\]]*)/g)];
  const widths = boxes.map(([, , box]) => box.split(' ').map(Number)).map(([left, , right]) => right - left);
  expect(Math.max(...widths) - Math.min(...widths)).toBeCloseTo(18);
});

test('what stands on the back is in the files, too', async () => {
  await makeTags();
  const { app, editor } = hand;
  const [front] = editor.doc.artboards;
  editor.doc.transact('Back', () =>
    editor.doc.updateRoot({ artboards: [front, { ...front, id: 'back', name: 'Back', x: front.x + 2000 }] }),
  );
  editor.doc.assets.set('broken', { mime: 'image/png', data: 'data:image/png;base64,AAAA', name: '' });
  editor.doc.transact('Place', () => editor.insertDrawn(createImage('broken', 40, 40)));
  const [pdf] = (await dataSetFiles(app, editor, 'pdf')).files;
  expect((await pdf.blob.text()).match(/\/Type \/Page\b/g)).toHaveLength(2);
  expect(app.toastHost.textContent).toContain('Some images could not be decoded');
  const { files } = await dataSetFiles(app, editor, 'svg');
  expect(files.slice(0, 2).map(({ name }) => name)).toEqual([
    `Data Set 1-${front.name || 'Artboard 1'}.svg`,
    'Data Set 1-Back.svg',
  ]);
});

test('a package holds the pictures of all data sets, and finds them where they lie', async () => {
  await makeTags();
  const { app, editor } = hand;
  const { entries, missing } = await packageDocument(app, editor);
  expect(missing).toEqual([]);
  const names = entries.map(({ name }) => name.replace(/^.*?\//, ''));
  expect(names).toEqual(expect.arrayContaining(['Links/red-2.png', 'Links/blue.png']));
  const { doc } = await parseDocument(entries[0].data as Uint8Array);
  const { id } = doc.root.variables!.find(({ type }) => type === 'image')!;
  expect(doc.root.dataSets!.map(({ values }) => values[id])).toEqual([
    'Links/red-2.png',
    'Links/blue.png',
    '',
  ]);
});

test('a traced picture is traced anew for each file', async () => {
  await makeTags();
  const { app, editor } = hand;
  editor.select(['photo']);
  await app.commands.run('trace.make');
  const trace = () => editor.doc.get(photo().parent!);
  await vi.waitFor(() => expect(isTraceStale(editor.doc, trace())).toBe(false), 10_000);
  const shown = trace();
  const { files } = await dataSetFiles(app, editor, 'svg');
  const fills = files.map(async ({ blob }) => (await blob.text()).match(/#(?:ff0000|0000ff)/)?.[0]);
  expect(await Promise.all(fills)).toEqual(['#ff0000', '#0000ff', '#ff0000']);
  expect(trace()).toBe(shown);
});

test('a missing picture ends the export with what there is, and after Cancel there is nothing', async () => {
  await makeTags();
  cloud.files.delete('/ann/blue.png');
  const made = await dataSetFiles(hand.app, hand.editor, 'svg');
  expect([made.files.map(file => file.name), made.failure]).toEqual([
    ['Data Set 1.svg'],
    'Could not load /ann/blue.png.',
  ]);
  const signal = AbortSignal.abort();
  await expect(dataSetFiles(hand.app, hand.editor, 'svg', { signal })).rejects.toThrow(/abort/);
});

test('an unnamed text gets a variable all the same, and keeps it', () => {
  const { editor } = hand;
  editor.doc.transact('Unnamed', () => editor.doc.update('name', { name: '' }));
  editor.select(['name']);
  panel.update();
  button('Make Text Dynamic').click();
  button('Make Text Dynamic').click();
  expect(editor.doc.root.variables).toMatchObject([{ name: 'v_' }]);
});

test('variables are renamed, unbound and deleted', async () => {
  const { editor, app } = hand;
  const { doc } = editor;
  editor.select(['star']);
  panel.update();
  button('Make Visibility Dynamic').click();
  editor.select(['name']);
  panel.update();
  button('Make Text Dynamic').click();
  const rows = () => [...panel.el.querySelectorAll('[role=option]')].map(row => row.textContent);
  expect(rows()).toEqual(['Visibility1Visibility<Path>', 'NameTextName']);
  await userEvent.dblClick(panel.el.querySelectorAll('[role=option]')[1]);
  await pressInDialog('Cancel');
  await vi.waitUntil(() => !topDialog());
  const renaming = run('Variable Options...');
  const field = await vi.waitUntil(() => document.querySelector<HTMLInputElement>('dialog input'));
  field.value = 'Visibility1';
  field.dispatchEvent(new Event('input', { bubbles: true }));
  await pressInDialog('OK');
  await renaming;
  expect(app.toastHost.textContent).toContain('A variable named Visibility1 already exists.');
  const deleting = run('Delete Variable');
  await pressInDialog('Delete');
  await deleting;
  panel.update();
  expect([rows(), doc.get('name')!.bindings]).toEqual([['Visibility1Visibility<Path>'], undefined]);
  editor.select(['star']);
  panel.update();
  button('Unbind Variable').click();
  panel.update();
  expect([rows(), button('Capture Data Set').disabled]).toEqual([['Visibility1Visibility—'], false]);
});
