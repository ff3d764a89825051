/*
 * Writes gallery documents as SVG, reads the SVG back and checks that both look nearly alike. The
 * expected pixels come from the first document, the others from a rendering of the one that was
 * read. Nodes are not compared, so a different structure passes as long as the picture is the
 * same.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { artworkSettled } from '../../src/core/live/settled-artwork';
import { svgToDocument } from '../../src/io/svg/reader/open-svg';
import { bakeForSvg, svgDocument } from '../../src/io/svg/writer/svg-document';
import { renderRegion } from '../../src/raster/render-region';
import type { App } from '../../src/shell/app/app';
import { canvasPixels, galleryDocument, SCALE } from '../documents/gallery';
import { HEIGHT, WIDTH } from '../documents/parts';
import { gallery } from '../documents/whole-gallery';
import { openApp } from '../fixtures/open-app';
import { unlikePixels } from '../fixtures/unlike-pixels';
import { installFeatures } from '../fixtures/whole-program';

/** SVG has no groups whose members hide each other: they are drawn apart, and overlap when they are read again. */
const WITH_KNOCKOUT = new Set(['clip-groups', 'opacity-and-knockout']);

let app: App;

beforeAll(async () => {
  app = await openApp(installFeatures);
});
afterAll(() => app.destroy());

test.each(gallery.filter(([name]) => !WITH_KNOCKOUT.has(name)))(
  '%s looks the same when its SVG file is opened again',
  async (_, nodes) => {
    const doc = await galleryDocument(nodes());
    await artworkSettled(doc);
    const expected = canvasPixels(doc);
    // One rectangle bounds both the written SVG and the rendering, so the two pictures cover the
    // same area.
    const rect = { x: 0, y: 0, w: WIDTH, h: HEIGHT };
    const again = await svgToDocument(svgDocument(bakeForSvg(doc), { rect }));
    const picture = await renderRegion(again, rect, { scale: SCALE, background: '#ffffff' });
    const pixels = picture.getContext('2d')!.getImageData(0, 0, picture.width, picture.height);
    // A limit instead of equality leaves room for small differences at the edges of shapes.
    expect(unlikePixels(expected, pixels)).toBeLessThan(0.005);
  },
);
