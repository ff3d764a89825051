/*
 * Writes documents to PDF bytes, reads the bytes back as a document and compares the result with
 * what went in. `reopened` makes this round trip for both kinds of test: one looks at the text
 * that returns, the other renders both documents at the same scale and compares their pixels. The
 * app is opened with its features before the first test, and the tests share it until it is
 * destroyed at the end.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Document } from '../../src/core/document/document';
import { textNodes } from '../../src/core/document/document-view';
import { artworkSettled } from '../../src/core/live/settled-artwork';
import { textShapes } from '../../src/core/text/text-outlines';
import { fontList } from '../../src/engines/type/fonts/catalog';
import { importPdfPages } from '../../src/io/pdf/read/import-pages';
import { bakeForPdf } from '../../src/io/pdf/write/pdf-file-painter';
import { writePdfDocument } from '../../src/io/pdf/write/write-pdf-document';
import { shapesOfTexts } from '../../src/io/text-outlines';
import { renderRegion } from '../../src/raster/render-region';
import type { App } from '../../src/shell/app/app';
import { canvasPixels, galleryDocument, SCALE } from '../documents/gallery';
import { HEIGHT, WIDTH, words } from '../documents/parts';
import { gallery } from '../documents/whole-gallery';
import { drawing } from '../fixtures/drawing';
import { openApp } from '../fixtures/open-app';
import { unlikePixels } from '../fixtures/unlike-pixels';
import { installFeatures } from '../fixtures/whole-program';

const PAGE = { x: 0, y: 0, w: WIDTH, h: HEIGHT };

let app: App;

beforeAll(async () => {
  app = await openApp(installFeatures);
});
afterAll(() => app.destroy());

/**
 * The shapes of the texts are taken from the baked view and not from `doc`, because the view is
 * what gets written. The reader is given the family names of the font catalog.
 */
async function reopened(doc: Document): Promise<Document> {
  const view = bakeForPdf(doc);
  const texts = await shapesOfTexts(view, textShapes, { ids: view.root.children });
  const { bytes } = await writePdfDocument(view, [PAGE], { texts });
  return importPdfPages(bytes, { families: fontList().map(({ family }) => family) });
}

test('letters that no font has an outline for are pictures in a PDF file, and letters again here', async () => {
  const again = await reopened(drawing(words('Nihon 日本 😀', 10, 40)));
  // Matching against an array also checks its length, so the letters must come back as one text
  // node and not in pieces.
  expect([...textNodes(again)]).toMatchObject([{ text: 'Nihon 日本 😀' }]);
});

test.each(gallery)('%s looks the same when its PDF file is opened again', async (name, nodes) => {
  const doc = await galleryDocument(nodes());
  // This has to come before the pixels are taken, or they could show artwork that is still
  // unfinished.
  await artworkSettled(doc);
  const expected = canvasPixels(doc);
  const again = await reopened(doc);
  const picture = await renderRegion(again, PAGE, { scale: SCALE, background: '#ffffff' });
  const pixels = picture.getContext('2d')!.getImageData(0, 0, picture.width, picture.height);
  expect(unlikePixels(expected, pixels)).toBeLessThan(0.005);
  // Words are words again.
  if (name === 'text')
    expect([...textNodes(again)].map(({ text }) => text)).toContain('Plain, kerned AVATAR');
});
