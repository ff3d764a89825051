/*
 * Moves gallery artwork, undoes the move, and after each step compares the canvas with one drawn
 * after the caches of live objects were cleared. A cached result that was carried along wrongly
 * shows up as different pixels or as different bounds. Drawing and settling alternate, because
 * drawing can start work on live artwork that finishes later.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { visualBounds } from '../../src/core/bounds/node-bounds';
import { transformNodes } from '../../src/core/bounds/transform-nodes';
import type { Document } from '../../src/core/document/document';
import { translateMatrix } from '../../src/core/geometry/matrix';
import { makeEffect } from '../../src/core/live/effect-types';
import { generateLive } from '../../src/core/live/generate-live';
import { forgetLiveGenerators } from '../../src/core/live/live-kinds';
import { clearPathEffectCaches } from '../../src/core/live/path-effects';
import { artworkSettled } from '../../src/core/live/settled-artwork';
import type { CanvasRenderer } from '../../src/core/render/screen/canvas-renderer';
import type { App } from '../../src/shell/app/app';
import { galleryDocument } from '../documents/gallery';
import { disc, GREEN, group, HEIGHT, RED, WIDTH, YELLOW } from '../documents/parts';
import { gallery } from '../documents/whole-gallery';
import { mountCanvas } from '../fixtures/canvas';
import { openApp } from '../fixtures/open-app';
import { installFeatures } from '../fixtures/whole-program';

let app: App;

beforeAll(async () => {
  app = await openApp(installFeatures);
});
afterAll(() => app.destroy());

/**
 * Renders at once instead of waiting for a frame, so the pixels belong to the document as it is
 * now.
 */
function drawn(renderer: CanvasRenderer): Uint8ClampedArray {
  renderer.invalidate();
  renderer.renderNow();
  return renderer.actx.getImageData(0, 0, renderer.art.width, renderer.art.height).data;
}

/** Left, top, width and height of all that live objects consist of. */
function places(doc: Document): number[] {
  const found: number[] = [];
  doc.walk(node => {
    const { items, vdoc } = generateLive(doc, node);
    for (const item of items) {
      // An item without bounds still adds four zeros, which keeps the numbers of later items at
      // the same positions in both lists.
      const { x, y, w, h } = visualBounds(vdoc ?? doc, item) ?? { x: 0, y: 0, w: 0, h: 0 };
      found.push(x, y, w, h);
    }
  });
  return found;
}

/**
 * The lengths are compared first, since a shorter first list would otherwise pass while the rest
 * of the second went unseen.
 */
const isClose = (a: number[], b: number[]) =>
  a.length === b.length && a.every((value, i) => Math.abs(value - b[i]) < 1e-3);

const PIXELS = { useDocument: false, resolution: 18 };

/** The pixels of a rasterized object lie on a grid of the page, also where a live group draws it. */
const rasterized = () => [
  group(
    { effects: [makeEffect('twist', { angle: 10 })!] },
    disc(40, 40, 25, { fill: YELLOW, stroke: RED, effects: [makeEffect('rasterize', PIXELS)!] }),
    disc(110, 60, 25, { fill: GREEN, effects: [makeEffect('rasterize', PIXELS)!] }),
  ),
];

test.each([...gallery, ['rasterized-in-bent-group', rasterized] as const])(
  'what has moved looks as if it were made anew: %s',
  async (_, nodes) => {
    const doc = await galleryDocument(nodes());
    const { renderer, unmount } = mountCanvas(doc, WIDTH, HEIGHT);
    const wrong: number[] = [];
    const steps = [
      () => {
        const ids = doc.root.children.flatMap(layer => doc.get(layer)!.children ?? []);
        // The distances are fractions, so the artwork lands differently on the pixel grid, and a
        // raster that was merely slid along would not match.
        doc.transact('Move', () => transformNodes(doc, ids, translateMatrix(7.3, -4.6)));
      },
      () => doc.undo(),
    ];
    for (const step of steps) {
      // Fills the caches with the artwork as it is before the step. Without this there would be
      // nothing stale to find.
      drawn(renderer);
      await artworkSettled(doc);
      drawn(renderer);
      step();
      drawn(renderer);
      await artworkSettled(doc);
      const [moved, at] = [drawn(renderer), places(doc)];
      // Cleared only after the moved state was read, so that the next drawing has to generate the
      // live artwork again.
      forgetLiveGenerators();
      clearPathEffectCaches();
      drawn(renderer);
      await artworkSettled(doc);
      const [anew, made] = [drawn(renderer), places(doc)];
      expect(isClose(at, made)).toBe(true);
      let count = 0;
      // Counts color channels and not pixels, so one wrong pixel can add up to four.
      for (let i = 0; i < moved.length; i++) if (Math.abs(moved[i] - anew[i]) > 40) count++;
      wrong.push(count);
    }
    unmount();
    expect(Math.max(...wrong)).toBeLessThan(10);
  },
);
