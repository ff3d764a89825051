/*
 * Tests placing, opening and TIFF export in a real browser, with the app installed as a whole and
 * an in-memory cloud as its storage. Files are made on the spot, as pictures from a canvas or as
 * bytes put together by hand, and go in through `placeFile`, `placeFiles` or the command. The
 * results are read from the document, the selection and the messages on screen. Each test starts
 * with a new app and an empty document of 800 by 600, which the expected positions rely on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type MemoryCloud, memoryCloud } from '../../../test/fixtures/memory-cloud';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { joinBytes } from '../../base/bytes';
import { rgbaToPng } from '../../base/encode-png';
import type { RasterImage } from '../../base/raster-image';
import type { ImageNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { readTiff } from '../../engines/pictures/read-tiff';
import { writeTiff } from '../../engines/pictures/write-tiff';
import { installFiles } from '../../files/install';
import type { App } from '../../shell/app/app';
import { installHome } from '../../shell/app/install';
import { exportFormats } from '../exporters';
import { installIO } from '../install';
import { installTiff } from '../pictures/install';
import { installReadableFormats } from '../readable-formats';
import { installPlacing } from './install';
import { placeFile, placeFiles } from './place-file';

let app: App;
let editor: Editor;
let cloud: MemoryCloud;

beforeEach(async () => {
  cloud = memoryCloud();
  const install = (opened: App) => {
    installHome(opened);
    installIO(opened);
    installReadableFormats(opened);
    installTiff();
    installPlacing(opened);
    installFiles(opened);
  };
  app = await openApp(install, { sdk: cloud });
  editor = app.newDocument({ width: 800, height: 600 });
});

afterEach(() => {
  app.destroy();
  // This registry belongs to its module and outlives the app, so it is emptied before the next
  // test installs the formats again.
  exportFormats.clear();
});

const red: RasterImage = { width: 2, height: 1, data: Uint8ClampedArray.of(255, 0, 0, 255, 255, 0, 0, 255) };
const tiffFile = async (name: string) => new File([await writeTiff(red)], name);

/** A file of the browser's own making. */
async function picture(width: number, height: number, type: string): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(width, height);
  // A browser may refuse to convert a canvas that never had a context. Nothing is drawn, so the
  // picture stays blank.
  canvas.getContext('2d');
  return new Uint8Array(await (await canvas.convertToBlob({ type })).arrayBuffer());
}

const images = () => editor.doc.leaves() as ImageNode[];

test('a picture lies in the middle, no larger than the artboard, as one step', async () => {
  const wide = new File(
    [(await picture(4000, 1000, 'image/png')) as Uint8Array<ArrayBuffer>],
    'Sea.view.png',
  );
  const id = await placeFile(app, editor, wide, { point: { x: 400, y: 300 } });
  expect([...editor.selection]).toEqual([id]);
  // To fit the artboard, 4000 pixels shrink to 800, a scale of 0.2, which makes the picture 200
  // high. Centered on (400, 300), its corner is at (0, 200). Only the last extension is dropped
  // from the name.
  expect(images()).toMatchObject([
    { id, name: 'Sea.view', width: 4000, height: 1000, transform: [0.2, 0, 0, 0.2, 0, 200] },
  ]);
  expect(editor.doc.assets.get(images()[0].asset)).toMatchObject({ mime: 'image/png', name: 'Sea.view' });
  await app.commands.run('edit.undo');
  expect(images()).toEqual([]);
});

test('pictures for paper have the size that they name, and lie on the artboard that they are fitted to', async () => {
  const { editor } = app as { editor: Editor };
  const png = await rgbaToPng({ width: 300, height: 150, data: new Uint8ClampedArray(180_000), ppi: 300 });
  const scan = new File([png], 'Scan.png', { type: 'image/png' });
  await placeFile(app, editor, scan, { point: { x: 0, y: 0 } });
  // At 300 ppi a pixel measures 72 / 300 = 0.24 points, so the picture is 72 by 36 points and its
  // corner lies at (-36, -18). The comparison is loose because PNG stores the resolution in whole
  // pixels per meter.
  const perPixel = expect.closeTo(0.24, 4);
  const middle = [expect.closeTo(-36, 1), expect.closeTo(-18, 1)];
  expect(images().at(-1)!.transform).toEqual([perPixel, 0, 0, perPixel, ...middle]);
  const opened = (await app.openFileBlob!(scan)) as Editor;
  expect(opened.doc.root).toMatchObject({ units: 'pt', artboards: [{ w: expect.closeTo(72, 1) }] });
  const photo = await rgbaToPng({ width: 4000, height: 10, data: new Uint8ClampedArray(160_000) });
  // This picture names no resolution and is wider than the artboard. Although its center is asked
  // for at x = 5000, it must end up spanning the artboard from edge to edge.
  await placeFile(app, editor, new File([photo], 'Wide.png'), { point: { x: 5000, y: 0 } });
  const { x, w } = editor.artboard()!;
  const [scale, , , , left] = images().at(-1)!.transform;
  expect([left, left + 4000 * scale]).toEqual([expect.closeTo(x), expect.closeTo(x + w)]);
});

test('photos come in upright', async () => {
  const photo = await picture(40, 10, 'image/jpeg');
  const notes = 'Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0';
  // The length of a JPEG segment counts its own two bytes, hence the 2. Each character becomes one
  // byte here, whereas UTF-8 encoding would turn those above 127 into two.
  const segment = Uint8Array.from(`\xff\xe1\0${String.fromCharCode(notes.length + 2)}${notes}`, letter =>
    letter.charCodeAt(0),
  );
  // The segment goes right after the two bytes that start every JPEG file.
  const turned = joinBytes([photo.subarray(0, 2), segment, photo.subarray(2)]);
  await placeFile(app, editor, new File([turned], 'Photo.jpg'));
  expect(images()).toMatchObject([{ width: 10, height: 40 }]);
});

test('photos stored as WebP come in upright, whether or not the browser turns them', async () => {
  const photo = await picture(40, 10, 'image/webp');
  const text = (words: string) => Uint8Array.from(words, letter => letter.charCodeAt(0));
  const notes = text('EXIF\x1a\0\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0');
  const frame = text('VP8X\x0a\0\0\0\x08\0\0\0\x27\0\0\x09\0\0');
  // Finds the chunk with the picture itself, after the 12 bytes of the file header. If the browser
  // wrote a VP8X chunk of its own, it is skipped, since `frame` takes its place.
  const plain = photo.subarray(photo.findIndex((_, i) => i > 11 && photo[i] === 86 && photo[i + 3] !== 88));
  const file = joinBytes([photo.subarray(0, 12), frame, plain, notes]);
  // The copied header still has the old length. RIFF stores it in little-endian order and leaves
  // out the first 8 bytes.
  new DataView(file.buffer).setUint32(4, file.length - 8, true);
  await placeFile(app, editor, new File([file], 'Photo.webp'), { point: { x: 400, y: 300 } });
  // Unlike the JPEG, the picture keeps its stored size, and the object's transform does the
  // turning. The matrix sends (x, y) to (405 - y, 280 + x), so 40 by 10 covers 395 to 405 across
  // and 280 to 320 down, centered on (400, 300).
  expect(images()).toMatchObject([
    { width: 40, height: 10, transform: [0, 1, -1, 0, expect.closeTo(405), 280] },
  ]);
});

test('pictures that browsers do not know are placed, broken ones change nothing', async () => {
  await placeFile(app, editor, await tiffFile('Plan.tif'));
  expect(editor.doc.assets.get(images()[0].asset)).toMatchObject({ mime: 'image/png' });

  // The first 40 bytes still look like a PNG file, so the format is recognized and the failure
  // comes only when the picture is read.
  const broken = (await picture(9, 9, 'image/png')).slice(0, 40);
  const { toastHost } = app;
  await placeFile(app, editor, new File([broken], 'Half.png'));
  expect(toastHost.textContent).toContain('Half.png: This image could not be read.');
  await placeFile(app, editor, new File(['x'], 'Notes.doc'));
  expect(toastHost.textContent).toContain('copy the words there, and paste them here.');
  await placeFile(app, editor, new File(['x'], 'Notes.xyz'));
  expect(toastHost.textContent).toMatch(
    /Notes.xyz is not a format that can be placed. Use .*PNG, JPEG.* or PSD\./,
  );
  await placeFile(app, editor, new File(['x'], 'IMG_1.HEIC'));
  expect(toastHost.textContent).toContain('Send or save the photo as JPEG');
  editor.doc.transact('Lock', () => editor.doc.update(editor.doc.layers[0].id, { locked: true }));
  await placeFile(app, editor, await tiffFile('Plan.tif'));
  expect(toastHost.textContent).toContain('Unlock or show a layer to place artwork.');
  // Only the first file has left anything: neither the refused files nor the one for the locked
  // layer may add an object or an asset.
  expect([images().length, editor.doc.assets.size]).toEqual([1, 1]);
});

test('stored files are placed together, each with a link to where it lies', async () => {
  const path = '/ann/Pictures/Plan.TIF';
  cloud.files.set(path, await tiffFile(''));
  cloud.files.set('/ann/Pictures/Gone', new Blob(['?']));
  const items = [path, '/ann/Pictures/Gone', path].map(each => ({ name: each.split('/')[3], path: each }));
  const showOpenFilePicker = vi.fn(async () => items);
  cloud.ui = { showOpenFilePicker, showSaveFilePicker: async () => undefined };
  // Not awaited yet, because the command goes on only after a choice in its dialog. The dialog
  // also takes a moment to appear, as the command's code is loaded on demand.
  const placing = app.commands.run('file.place');
  await vi.waitFor(() =>
    expect(topDialog()?.textContent).toContain('(PNG, JPEG, WebP, GIF, TIFF, BMP, PSD)'),
  );
  [...topDialog()!.querySelectorAll('button')].find(each => each.textContent === 'From Cirrane...')!.click();
  await placing;
  expect(showOpenFilePicker).toHaveBeenCalledWith({
    multiple: true,
    accept: expect.arrayContaining(['.tif']),
  });
  const [first, last] = images();
  // The file in the middle has no format that can be placed, but it still uses up its offset. The
  // third file is therefore 2 × 12 = 24 points from the first, and two objects are selected.
  expect([last.transform[4] - first.transform[4], editor.selection.size]).toEqual([24, 2]);
  expect(first.link).toMatchObject({ source: 'cirrane', path, name: 'Plan.TIF', size: expect.any(Number) });
});

test('files placed together are selected again by redo, and refused in one sentence', async () => {
  const files = [await tiffFile('A.tif'), await tiffFile('B.tif')];
  await placeFiles(app, editor, files, { x: 0, y: 0 }, 10);
  await app.commands.run('edit.undo');
  expect(editor.selection.size).toBe(0);
  await app.commands.run('edit.redo');
  // Redo restores the selection as well, since `placeFiles` makes selecting the objects part of
  // the same undo step.
  expect([...editor.selection]).toEqual(images().map(({ id }) => id));

  editor.doc.transact('Lock', () => editor.doc.update(editor.doc.layers[0].id, { locked: true }));
  await placeFiles(app, editor, files, { x: 0, y: 0 }, 10);
  // Splitting at the message gives two parts only if it appears exactly once, although two files
  // were refused.
  expect(app.toastHost.textContent.split('Unlock or show a layer').length).toBe(2);
});

test('pictures show how far placing them is, and those that had come before Cancel stay', async () => {
  const files = ['One.tif', 'Two.tif', 'Three.tif'].map(tiffFile);
  const [one, two, three] = await Promise.all(files);
  const bytes = await two.arrayBuffer();
  // Whether it is read before Cancel or only afterwards.
  let goOn = () => {};
  const isRead = new Promise<void>(resolve => (goOn = resolve));
  // Holds back the second file until `goOn` is called, so that Cancel is certain to come while it
  // is being placed.
  two.arrayBuffer = () => isRead.then(() => bytes);
  const placing = placeFiles(app, editor, [one, two, three], { x: 0, y: 0 }, 10);
  const bar = '[role=progressbar][aria-label="Placing images"]';
  // One of three files is done at this point, and the second is waiting for its bytes.
  await vi.waitFor(() => expect(document.querySelector(bar)?.textContent).toContain('33%'));
  document.querySelector<HTMLElement>(`${bar} button`)!.click();
  goOn();
  // Cancel must not reject the promise: it resolves with the ids of the files placed so far, and
  // these are selected.
  expect(await placing).toEqual([...editor.selection]);
  expect(images().map(({ name }) => name)).toEqual(['One']);
});

test('a picture opens as a document of its size', async () => {
  const opened = (await app.openFileBlob!(await tiffFile('Plan.tif'))) as Editor;
  expect(opened.doc.root).toMatchObject({ name: 'Plan', units: 'px', artboards: [{ w: 2, h: 1 }] });
  expect([opened.doc.dirty, opened.doc.leaves().length]).toEqual([false, 1]);
  for (const [name, message] of [
    ['Empty.tif', 'This image format is not supported.'],
    ['Plan.pdf', 'is not a PDF file.'],
  ]) {
    // Awaiting this here would block the test, since opening ends only after the message is closed
    // with OK.
    const opening = app.openFileBlob!(new File(['nothing of that kind'], name));
    await vi.waitFor(() => expect(topDialog()?.textContent).toContain(message));
    await pressInDialog('OK');
    expect(await opening).toBe(null);
  }
});

test('TIFF files hold the artwork at the resolution that was asked for', async () => {
  const doc = drawing(rectPath('a', 0, 0, 10, 10, { fill: { type: 'solid', color: '#ff0000' } }));
  const region = { rect: { x: 0, y: 0, w: 20, h: 10 } };
  const { render, defaults } = exportFormats.get('tiff')!;
  const file = async (options: object) => {
    const blob = await render(app, app.addDocument(doc), region, { ...defaults, ...options });
    return readTiff(new Uint8Array(await blob.arrayBuffer()));
  };
  const opaque = await file({ ppi: 144 });
  // At 144 ppi a point is two pixels, so the region of 20 by 10 points gives 40 by 20. The path
  // covers its left half: the first pixel is red, and the last one is the white background.
  expect([opaque.width, opaque.height, opaque.ppi]).toEqual([40, 20, 144]);
  expect([...opaque.data.slice(0, 4), ...opaque.data.slice(-4)]).toEqual([
    255, 0, 0, 255, 255, 255, 255, 255,
  ]);
  // With `alpha` on, the empty half stays transparent, so the last byte, which is the alpha of the
  // last pixel, is 0.
  expect((await file({ ppi: 72, alpha: true })).data.at(-1)).toBe(0);
});
