/*
 * Compares the canvas picture of gallery documents with what several SVG renderers draw from the
 * exported markup. One app, opened before the tests and destroyed after them, installs the
 * features. In each test the live artwork settles first, because the reference pixels and the
 * baked view are both taken from the document as it stands then.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { artworkSettled } from '../../src/core/live/settled-artwork';
import { textOutlineItems } from '../../src/core/text/text-outlines';
import { bakeForSvg, svgDocument } from '../../src/io/svg/writer/svg-document';
import { textOutlinesForIds } from '../../src/io/text-outlines';
import { parseSafely } from '../../src/output/print/safe-markup';
import type { App } from '../../src/shell/app/app';
import { canvasPixels, galleryDocument, SCALE } from '../documents/gallery';
import { HEIGHT, WIDTH } from '../documents/parts';
import { gallery } from '../documents/whole-gallery';
import { openApp } from '../fixtures/open-app';
import { SVG_RENDERERS } from '../fixtures/svg-renderers';
import { unlikePixels } from '../fixtures/unlike-pixels';
import { installFeatures } from '../fixtures/whole-program';

let app: App;

beforeAll(async () => {
  app = await openApp(installFeatures);
});
afterAll(() => app.destroy());

/** Every document of the gallery, written for people, as small as possible, and with its text as outlines. */
test.each(gallery)('%s looks the same in other programs', async (_, nodes) => {
  const doc = await galleryDocument(nodes());
  await artworkSettled(doc);
  const expected = canvasPixels(doc);
  const rect = { x: 0, y: 0, w: WIDTH, h: HEIGHT };
  // Outlines and markup both come from this one baked view, so the ids under which outlines are
  // collected are those of the nodes that get written.
  const view = bakeForSvg(doc);
  const outlines = await textOutlinesForIds({ textOutlines: textOutlineItems }, view, {
    ids: view.root.children,
  });
  // A document that yields no outlines is compared in the first two variants alone.
  const files = {
    plain: svgDocument(view, { rect }),
    small: svgDocument(view, { rect, minify: true }),
    ...(outlines?.size ? { outlined: svgDocument(view, { rect, textMode: 'outlines', outlines }) } : {}),
  };
  // Prints show the same markup, of which nothing may be taken for a danger.
  const { documentElement } = new DOMParser().parseFromString(files.small, 'image/svg+xml');
  // Whole trees are compared, so a single element or attribute that parseSafely dropped would fail
  // here.
  expect(parseSafely(files.small).isEqualNode(documentElement)).toBe(true);
  for (const [kind, svg] of Object.entries(files))
    for (const [renderer, draw] of Object.entries(SVG_RENDERERS)) {
      const unlike = unlikePixels(expected, await draw(svg, WIDTH * SCALE));
      expect(unlike, `${kind} in ${renderer}`).toBeLessThan(0.005);
    }
});
