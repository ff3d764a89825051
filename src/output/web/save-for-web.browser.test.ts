/*
 * Tests the export of slices in a real browser, from the encoded pixels to the dialog and the
 * downloaded files. Each test gets a new app and a new map of caught downloads, and opens a small
 * banner with openSliced(). Dialog tests start the command without awaiting it, wait with
 * optimized() until encoding is done, use the controls, press a button and only then await the
 * command.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { catchDownloads } from '../../../test/fixtures/downloads';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import type { Editor } from '../../core/editor/editor';
import { installIO } from '../../io/install';
import { renderRegion } from '../../raster/render-region';
import type { App } from '../../shell/app/app';
import { closeOpenDialogs } from '../../shell/ui/dialogs';
import { indexedEncoder } from './encode-beside-page';
import { DEFAULT_SETTINGS, type SliceFormat } from './optimize-settings';
import { OptimizedArea } from './optimized-area';
import { installSlices } from './slices/install';
import { setSliceSelection } from './slices/slice-selection';
import { addSlices, docSlices, type NewSlice } from './slices/slices';

let app: App;
/**
 * The caught downloads by file name.
 */
let files: Map<string, Blob>;

beforeEach(async () => {
  app = await openApp(app => {
    installIO(app);
    installSlices(app);
  });
  files = catchDownloads();
});
afterEach(async () => {
  // Dialogs are closed while the app still exists, so that a test that fails halfway leaves none
  // open for the next.
  await closeOpenDialogs();
  vi.restoreAllMocks();
  app.destroy();
});

/**
 * The artboard is 101 × 61, larger than the blue rectangle of 80 × 60, so a strip at the right and
 * bottom stays empty. Setting up may add undo steps of its own, so tests compare with the count
 * taken afterwards.
 */
function openSliced(...slices: NewSlice[]): Editor {
  const blue = { fill: { type: 'solid', color: '#2040ff' } } as const;
  const doc = drawing(rectPath('a', 0, 0, 80, 60, blue), rectPath('b', 30, 20, 40, 40));
  doc.transact('Set up', () => {
    doc.updateRoot({ artboards: [{ id: 'a', name: '', x: 0, y: 0, w: 101, h: 61 }], name: 'Banner' });
    if (slices.length) addSlices(doc, slices);
  });
  return app.addDocument(doc);
}

/**
 * Looks up the top dialog on each call, as a test can open several in turn. The exact name keeps
 * "Slice" from matching longer labels.
 */
const control = (name: string) =>
  page.elementLocator(topDialog()!).getByRole('combobox', { name, exact: true });
/** Waits until all slices are encoded. The caption then contains their size. */
const optimized = (text: string | RegExp) =>
  vi.waitFor(() => {
    // A failed expectation makes waitFor() try again. The status must be empty first, or the
    // caption could still describe the previous settings.
    expect(topDialog()?.querySelector('.web-status')?.textContent).toBe('');
    expect(topDialog()?.querySelector('figure:not([hidden]) figcaption')?.textContent).toMatch(text);
  });

// The scales put slice edges between pixels: x = 13 becomes 19.5 at 150% and 4.29 at 33%. Rounding
// neighbours differently would show as a gap or an overlap.
test.each<[SliceFormat, number]>([
  ['png24', 150],
  ['png8', 33],
  ['svg', 150],
])('the files of slices as %s show the artwork without gaps', async (format, percent) => {
  const editor = openSliced({ x: 13, y: 7, w: 41, h: 30 });
  const encoder = indexedEncoder();
  // Without dithering and with 256 colors, png8 stays close enough to the artwork to be compared
  // by the same limit.
  const settings = { ...DEFAULT_SETTINGS, format, dither: 0, colors: 256 };
  const watcher = { onStatus() {}, onPicture() {} };
  const choices = { defaults: settings, percent, antialias: 'art' as const };
  const area = new OptimizedArea({ app, editor, encoder }, choices, watcher);
  area.choose(0, true);
  await area.update();
  // The encoder can end here because the results already hold the finished blobs.
  encoder.end();
  const { width, height } = area.size;
  const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!;
  const { sliceBox } = await import('./optimize-slice');
  for (const row of area.rows) {
    const image = new Image();
    image.src = URL.createObjectURL(area.results.get(row.id)!.blob!);
    await image.decode();
    const { x, y, w, h } = sliceBox(area.area, row.rect, area.scale);
    context.drawImage(image, x, y, w, h);
  }
  const whole = await renderRegion(editor.doc, area.area, { scale: percent / 100 });
  const [shown, expected] = [context, whole.getContext('2d')!].map(
    each => each.getImageData(0, 0, width, height).data,
  );
  // i | 3 is the index of the pixel's alpha: 4 to 7 all give 7. Pixels that aren't nearly opaque
  // in the expected image are skipped; in the others each channel may differ by up to 23.
  const isClose = (value: number, i: number) => Math.abs(value - expected[i]) < 24 || expected[i | 3] < 250;
  expect(shown.length).toBe(expected.length);
  // findIndex() gives -1 if all values are close, and otherwise names the first that isn't.
  expect(shown.findIndex((value, i) => !isClose(value, i))).toBe(-1);
});

test('each slice is set up for itself and keeps it, as one step', async () => {
  const editor = openSliced({ x: 0, y: 0, w: 50, h: 61 }, { x: 50, y: 0, w: 51, h: 61, name: 'Right' });
  const steps = editor.doc.undoStack.length;
  // Not awaited yet: the command ends only after the dialog is closed, so waiting here would block
  // the test.
  let run = app.commands.run('file.saveForWeb');
  await optimized(/^PNG-24/);
  await userEvent.selectOptions(control('Slice'), '02 Right');
  await userEvent.selectOptions(control('Preset'), 'GIF, 32 colors, no dither');
  await optimized(/^GIF.* colors {2}·.*1 of 2 slices/);
  // The GIF preset went to slice 02 alone, so all slices together still show PNG-24.
  await userEvent.selectOptions(control('Slice'), 'All slices');
  // The preset can be selected again for other slices.
  expect(control('Format')).toHaveValue('png24');
  expect(control('Preset')).toHaveValue('');
  await pressInDialog('Cancel');
  await run;
  expect(editor.doc.undoStack).toHaveLength(steps);

  run = app.commands.run('file.saveForWeb');
  // The canceled GIF settings must not come back when the dialog opens again.
  await optimized(/^PNG-24/);
  await userEvent.selectOptions(control('Slice'), '02 Right');
  await userEvent.selectOptions(control('Format'), 'JPEG');
  await userEvent.click(page.elementLocator(topDialog()!).getByLabelText('Clip to Artboard'));
  await pressInDialog('Done');
  await run;
  // The format of the slice and the clipping are changed together, yet add a single undo step.
  expect(editor.doc.undoStack).toHaveLength(steps + 1);
  // The untouched slice gets no export settings of its own.
  expect(docSlices(editor.doc).map(slice => slice.export?.format)).toEqual([undefined, 'jpeg']);
  expect([editor.doc.root.sliceClip, files.size]).toEqual([false, 0]);
});

test('a drawing without slices is saved as one image, of the size that was typed', async () => {
  openSliced();
  const run = app.commands.run('file.saveForWeb');
  await optimized(/101 × 61 px/);
  const width = page.elementLocator(topDialog()!).getByLabelText('Width (px)');
  // Text that isn't a number is dropped when the field loses focus, and the old width returns.
  await userEvent.fill(width, 'x');
  await userEvent.tab();
  expect(width).toHaveValue('101');
  await userEvent.fill(width, '202');
  await userEvent.tab();
  // The height follows the width: 202 is twice 101, so 61 becomes 122.
  await optimized(/202 × 122 px/);
  await pressInDialog('Save');
  await run;
  expect([...files.keys()]).toEqual(['Banner.png']);
  expect((await createImageBitmap(files.get('Banner.png')!)).width).toBe(202);
});

test('the preview page runs no scripts, and shows what was chosen', async () => {
  openSliced({ x: 0, y: 0, w: 50, h: 61 });
  const pages: string[] = [];
  // Returning null is what a browser does when it blocks the window. The address is recorded, so
  // the page can still be fetched and read.
  vi.spyOn(window, 'open').mockImplementation(address => {
    pages.push(String(address));
    return null;
  });
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const run = app.commands.run('file.saveForWeb');
  await optimized(/^PNG-24/);
  await pressInDialog('Preview in Browser');
  await run;
  const text = await (await fetch(pages[0])).text();
  expect(text).toContain(`content="default-src 'none'; img-src blob:`);
  // One image is the slice of 50 pixels, the other the automatic slice that fills the remaining
  // 51.
  expect(text.match(/<img src="blob:/g)).toHaveLength(2);
  expect(warn).toHaveBeenCalledWith('The preview of Banner was blocked by the browser.');
});

test('selected slices are saved as they were set up, without a question', async () => {
  const left = { x: 0, y: 0, w: 50, h: 61, name: 'Left', export: { format: 'gif' as const } };
  const editor = openSliced(left, { x: 50, y: 0, w: 51, h: 61, type: 'noImage' });
  const notify = vi.spyOn(app, 'notify');
  const save = async (...ids: string[]) => {
    setSliceSelection(editor, ids);
    await app.commands.run('file.saveSlices');
  };
  const [image, text] = docSlices(editor.doc).map(({ id }) => id);
  // A selection of only "noImage" slices gets its own message, different from the one for an id
  // that matches no slice.
  await save(text);
  expect(notify.mock.lastCall?.[0]).toContain('have no images');
  await save('gone');
  expect(notify.mock.lastCall?.[0]).toContain('Select slices');
  // In a mixed selection the slice without an image is left out silently, and the other is saved
  // in its stored format, GIF.
  await save(image, text);
  expect([...files.keys()]).toEqual(['Left.gif']);
  expect((await createImageBitmap(files.get('Left.gif')!)).width).toBe(50);
});
