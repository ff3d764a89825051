/*
 * Measures three steps of work on a photo of 12 megapixels: removing its background, finding a
 * surface in it for a mockup, and dragging a corner of the art on that surface. The steps share
 * one document and editor and run in this order, since the mockup needs the photo restored and the
 * drag needs the mockup. Their rows are collected and reported together at the end.
 */
import { it } from 'vitest';
import { blobToDataUrl } from '../src/base/image-bytes';
import { createImage } from '../src/core/document/create-node';
import { picturePreviews } from '../src/core/render/picture-previews';
import { removeImageBackground } from '../src/generative/photos/remove-background';
import { installEnvelopes } from '../src/live/envelope/install';
import { installMockups } from '../src/live/mockup/install';
import { mockupQuad } from '../src/live/mockup/mockup-records';
import { detectSurface } from '../src/live/mockup/surface/detect-surface';
import { loadImagePixels } from '../src/raster/image-pixels';
import { drawing, rectPath } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { onThisMachine, report } from './measure';
import { scriptTime } from './script-time';

/** Creates a photo of a box on a table, with 12 megapixels. */
async function photo(): Promise<string> {
  const context = new OffscreenCanvas(4000, 3000).getContext('2d')!;
  context.fillStyle = '#f8f9fa';
  context.fillRect(0, 0, 4000, 3000);
  const light = context.createLinearGradient(1000, 0, 3000, 0);
  light.addColorStop(0, '#e8d8c0');
  light.addColorStop(1, '#b8a890');
  context.fillStyle = light;
  context.beginPath();
  // No `moveTo` is needed: on an empty path, the first `lineTo` only sets the starting point.
  // `fill` closes the outline by itself.
  for (const [x, y] of [
    [1000, 700],
    [3000, 900],
    [2900, 2300],
    [1100, 2500],
  ])
    context.lineTo(x, y);
  context.fill();
  return blobToDataUrl(await context.canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 }));
}

it('photos', async () => {
  // The matrix scales the photo by 0.2, so 4000 × 3000 pixels cover 800 × 600 units, and the art
  // lies inside them.
  const doc = drawing(
    createImage('photo', 4000, 3000, [0.2, 0, 0, 0.2, 0, 0], { id: 'photo' }),
    rectPath('art', 300, 200, 200, 150, { fill: { type: 'solid', color: '#1c7ed6' } }),
  );
  doc.assets.set('photo', { data: await photo(), mime: 'image/jpeg' });
  const hand = await startHand(doc, app => {
    installEnvelopes(app);
    installMockups(app);
  });
  // Awaited before the clock starts, so that this first loading of the pixels is not part of the
  // measured time.
  await loadImagePixels(doc, 'photo', { width: 8, height: 6 });
  const { app, editor } = hand;
  const rows = [];

  const start = performance.now();
  let shown = 0;
  // `bind` keeps the map as `this` when the original method is called from the wrapper.
  const set = picturePreviews.set.bind(picturePreviews);
  // Notes when a preview is stored, which can be earlier than the end of the whole operation. With
  // several previews, the last one before the row is added counts.
  picturePreviews.set = (...preview) => {
    shown = performance.now() - start;
    return set(...preview);
  };
  const options = { mode: 'alpha', tolerance: 30, enclosed: true, smooth: true } as const;
  await removeImageBackground(editor, 'photo', options);
  const name = 'the background of twelve million pixels is gone on the canvas, against 2 s';
  rows.push({ name, ms: shown, baseline: onThisMachine(2000), bound: 1 });
  // Brings the background back, so that the surface is searched in the full photo.
  doc.undo();

  editor.select(['photo', 'art']);
  await app.commands.run('mockup.make');
  const mockup = editor.selectedNodes()[0];
  const before = performance.now();
  await detectSurface(app);
  const found = performance.now() - before;
  rows.push({
    name: 'a surface is found, against 500 ms',
    ms: found,
    baseline: onThisMachine(500),
    bound: 1,
  });

  app.setTool('selection');
  // The node is fetched again by its id, because the object taken from the selection dates from
  // before the surface was found.
  const { x, y } = mockupQuad(doc, doc.get(mockup.id)!)![2];
  hand.press([x, y]);
  // Every step goes to another place near the corner: for `n` = 35, it is 35 units to the left and
  // 5 up.
  const move = (n: number) => hand.move([x - (n % 50), y - (n % 30)]);
  await scriptTime(5, move);
  rows.push({
    name: 'scripts of a frame while a corner of lit art of 400 × 330 pixels is dragged, against 33 ms',
    ms: await scriptTime(40, move),
    baseline: onThisMachine(33),
    bound: 1,
  });
  hand.release([x, y]);
  report('Photos', rows);
  hand.close();
});
