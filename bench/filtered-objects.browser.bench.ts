/*
 * Measures how smoothly the canvas pans over 50 objects with raster filters, at three zoom levels.
 * Each level mounts a fresh canvas, draws once and waits until the workers have delivered their
 * pictures. Only then do the timed steps begin, each of which moves the view and draws everything
 * again. One row gives the median step, the other the longest.
 */
import { it } from 'vitest';
import { createPath } from '../src/core/document/create-node';
import { Document } from '../src/core/document/document';
import { ellipseAnchors } from '../src/core/geometry/shapes';
import { makeEffect } from '../src/core/live/effect-types';
import { pictureHook } from '../src/core/render/node-pictures';
import '../src/filters/gallery-effect';
import { addNodes, mountCanvas } from '../test/fixtures/canvas';
import { medianTime, onThisMachine, type Ratio, report } from './measure';

/** Creates 50 objects that fill much of the canvas, each with a filter from the gallery. */
function filteredObjects(): Document {
  const doc = Document.create({ width: 1600, height: 1000 });
  doc.transact('Print', () => doc.updateRoot({ rasterResolution: 300 }));
  const filters = ['dryBrush', 'watercolor', 'crystallize', 'grain', 'neonGlow'];
  // Ten columns and five rows end at 1545 across and 940 down, just inside the canvas. The colors
  // run from 336699 to 366590 in hexadecimal, so they have six digits without padding.
  const nodes = Array.from({ length: 50 }, (_, i) =>
    createPath(ellipseAnchors((i % 10) * 155, Math.floor(i / 10) * 190, 150, 180), true, {
      fill: { type: 'solid', color: `#${(0x336699 + i * 4007).toString(16)}` },
      effects: [makeEffect('gallery', { stack: [{ filter: filters[i % 5] }], seed: i })!],
    }),
  );
  addNodes(doc, ...nodes);
  return doc;
}

it('panning 50 filtered objects', async () => {
  const rows: Ratio[] = [];
  for (const zoom of [1, 2.5, 0.4]) {
    const { editor, renderer, unmount } = mountCanvas(filteredObjects(), 1600, 1000);
    editor.view.set({ zoom });
    // Reading one pixel back makes the canvas finish its pending drawing, so that work is part of
    // the measured time too.
    const draw = () => {
      renderer.invalidateArt();
      renderer.renderNow();
      renderer.actx.getImageData(0, 0, 1, 1);
    };
    // Waits until workers have replaced all drafts. On a busy machine, seconds can pass between two of them.
    let finished = Infinity;
    const stop = pictureHook.on('done', () => {
      finished = performance.now();
    });
    draw();
    // As long as nothing is done, the difference is minus infinity and the loop goes on.
    // Afterwards it ends once five seconds have passed without another finished picture.
    while (performance.now() - finished < 5000) await new Promise(done => setTimeout(done, 100));
    let step = 0;
    let longest = 0;
    rows.push({
      name: `a step of panning 50 filtered objects at ${100 * zoom} %, against 16 ms`,
      ms: await medianTime(() => {
        const start = performance.now();
        // Otherwise, the canvas would move its last picture instead of drawing.
        renderer.lastRenderMs = 0;
        // The step is multiplied by the zoom, so the first one moves by 30 at 100 % and by 75 at
        // 250 %.
        editor.view.set({ panX: -(step += 30) * zoom });
        editor.viewChanged();
        draw();
        longest = Math.max(longest, performance.now() - start);
      }, 30),
      baseline: onThisMachine(16),
      bound: 1,
    });
    rows.push({
      name: 'the longest of these steps, in which objects come into sight, against 100 ms',
      ms: longest,
      baseline: onThisMachine(100),
      bound: 1,
    });
    // Ends the subscription before the next zoom level sets up its own.
    stop?.();
    unmount();
  }
  report('Filtered objects', rows);
});
