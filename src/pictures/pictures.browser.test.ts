/*
 * Runs cropping, embedding and mosaics through the real commands, in a browser, on a small
 * two-colored picture. Before each test a new document gets one image with its own data and two
 * that share a linked asset, and the first of them is selected. The tests then run commands, drag
 * or fill in dialogs, and compare nodes, pixels, notices and the list of undo steps. Since the
 * steps are compared as a whole list, a command that records too much fails as surely as one that
 * records nothing.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing } from '../../test/fixtures/drawing';
import { type Hand, startHand } from '../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../test/fixtures/open-app';
import { createImage } from '../core/document/create-node';
import type { ImageNode } from '../core/document/node';
import { installImageTrace } from '../live/trace/install';
import { loadImagePixels } from '../raster/image-pixels';
import { installPictures } from './install';

/** The left half red, the right half blue. */
function flag(): string {
  // Two fills of 40 by 40 pixels make an 80 by 40 picture with a sharp edge at x = 40, so one
  // pixel is enough to tell which half was kept.
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = [80, 40];
  const context = canvas.getContext('2d')!;
  for (const [i, color] of ['#ff0000', '#0000ff'].entries()) {
    context.fillStyle = color;
    context.fillRect(40 * i, 0, 40, 40);
  }
  return canvas.toDataURL();
}

const LINKED = 'https://pictures.example/flag.png';
let hand: Hand;
const image = (id = 'i') => hand.editor.doc.get(id) as ImageNode;
const run = (command: string) => hand.app.commands.run(command);
const notices = () => document.querySelector('.toasts')?.textContent ?? '';

beforeEach(async () => {
  // The first image is scaled by 2 and covers x from 100 to 260 and y from 100 to 180. A drag of
  // 80 in the document is therefore 40 in the image's own units.
  const doc = drawing(
    createImage('photo', 80, 40, [2, 0, 0, 2, 100, 100], { id: 'i' }),
    createImage('linked', 80, 40, [1, 0, 0, 1, 300, 100], { id: 'far' }),
    createImage('linked', 80, 40, [1, 0, 0, 1, 300, 200], { id: 'far2' }),
  );
  doc.assets.set('photo', { data: flag(), mime: 'image/png' });
  // Both linked images refer to this one asset, which is what lets the embedding test count
  // downloads.
  doc.assets.set('linked', { data: LINKED, external: true, mime: 'image/png', name: 'Flag' });
  hand = await startHand(doc, app => {
    installImageTrace(app);
    installPictures(app);
  });
  hand.editor.select(['i']);
});
afterEach(() => {
  // Puts the real `fetch` back, which would otherwise stay replaced for later tests.
  vi.restoreAllMocks();
  hand.close();
});

test('what is cropped stays in its place, with the pixels that were there', async () => {
  await run('object.cropImage');
  // The drag starts at the middle of the image's left edge and ends at its center, so it moves the
  // left side of the crop box inward.
  hand.drag([
    [100, 140],
    [180, 140],
  ]);
  hand.tapMod();
  // The left side moved by (180 - 100) / 2 = 40 units, and the right side stayed at 80. Tapping
  // the modifier key alone must not change the box.
  expect(hand.app.cropSession?.rect).toEqual({ x: 40, y: 0, w: 40, h: 40 });
  hand.key('Escape');
  // Escape drops the crop without an undo step.
  expect([hand.app.toolId, hand.steps()]).toEqual(['selection', []]);

  await run('object.cropImage');
  hand.drag([
    [100, 140],
    [180, 140],
  ]);
  // Running the command again while the crop is open applies it.
  await run('object.cropImage');
  // The origin moves by 40 units at scale 2, from 100 to 180, so the remaining half doesn't shift
  // on the page.
  expect(image()).toMatchObject({ width: 40, height: 40, transform: [2, 0, 0, 2, 180, 100] });
  const { data, width } = await loadImagePixels(hand.editor.doc, image().asset);
  // The first pixel is blue: the stored pixels were really cut, not just hidden by a smaller
  // frame.
  expect([width, ...data.subarray(0, 4)]).toEqual([40, 0, 0, 255, 255]);
  expect([hand.app.toolId, hand.steps()]).toEqual(['selection', ['Crop Image']]);
});

test('only pictures are embedded, each once', async () => {
  const { editor } = hand;
  editor.select(['far', 'far2']);
  // A sign-in page arrives with a successful status, so the status alone can't show that the
  // answer is no picture.
  const page = new Response('<h1>Please sign in</h1>', { headers: { 'content-type': 'text/html' } });
  const fetching = vi.spyOn(window, 'fetch').mockResolvedValue(page);
  await run('image.embed');
  expect(notices()).toContain('The image could not be embedded.');
  fetching.mockResolvedValue(new Response('', { status: 404 }));
  await run('image.embed');
  expect(notices()).toContain('The linked image could not be downloaded (404).');
  // After both failures the image still has its link, and nothing was recorded that would need
  // undoing.
  expect([image('far').asset, hand.steps()]).toEqual(['linked', []]);

  // Forgets the calls of the failed attempts, so that the count below covers just this run.
  fetching.mockClear();
  const bytes = Uint8Array.from(atob(flag().split(',')[1]), char => char.charCodeAt(0));
  // Made from bare bytes, this response has no content type, so the expected type can't come from
  // its header.
  fetching.mockResolvedValue(new Response(bytes));
  await run('image.embed');
  expect(fetching).toHaveBeenCalledOnce();
  // Both images must end with the same new asset, not with two copies of the data.
  expect(image('far').asset).toBe(image('far2').asset);
  expect(editor.doc.assets.get(image('far').asset)).toMatchObject({ mime: 'image/png', data: flag() });
  expect(hand.steps()).toEqual(['Embed Image']);
});

test('a mosaic is seen while its dialog is open, and is one step', async () => {
  const { doc } = hand.editor;
  const fill = (label: string, value: string) => {
    const field = [...topDialog()!.querySelectorAll('label')].find(each => each.textContent === label)!;
    // Setting the value in code fires no event, so the dialog has to be told by hand.
    (field.control as HTMLInputElement).value = value;
    field.control!.dispatchEvent(new Event('input', { bubbles: true }));
  };
  // Not awaited here, because the command finishes when the dialog closes, and the dialog must be
  // operated first.
  const closed = run('object.mosaic');
  // The preview lives in an open transaction. It becomes a single step on OK.
  await vi.waitFor(() => expect(doc.tx).toBeTruthy());
  fill('Across', '900');
  fill('Down', '900');
  await pressInDialog('OK');
  // 900 × 900 = 810,000 tiles are over the limit, so OK must leave the dialog open with a message.
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('the most is 40,000'));
  fill('Across', '4');
  await pressInDialog('Square Tiles');
  // Four columns on a width of 80 give tiles 20 wide, and a height of 40 then has room for 2 rows.
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('4 × 2 = 8 tiles'));
  await pressInDialog('OK');
  await closed;
  const [mosaic] = hand.editor.selectedNodes();
  const colors = mosaic.children!.map(id => (doc.get(id)!.fill as { color: string }).color);
  // Colors go row by row, so the first four are the top row: two tiles on the red half, two on the
  // blue.
  expect(colors.slice(0, 4)).toEqual(['#ff0000', '#ff0000', '#0000ff', '#0000ff']);
  expect([doc.tx, hand.steps()]).toEqual([null, ['Create Object Mosaic']]);
});
