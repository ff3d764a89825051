/*
 * Writes documents as EPS, imports the text again and compares the outcome with the original. The
 * gallery test compares pixels, so it covers writer and importer together. The second test looks
 * at the file and at the imported paints, because a spot ink that was turned into an ordinary
 * color could look the same on the canvas.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { textNodes } from '../../src/core/document/document-view';
import { Editor } from '../../src/core/editor/editor';
import { artworkSettled } from '../../src/core/live/settled-artwork';
import { addSwatch } from '../../src/engines/paint/swatches';
import { textBytes } from '../../src/engines/pdf/objects/lexer';
import { fontList } from '../../src/engines/type/fonts/catalog';
import { documentFromImport } from '../../src/io/import-document';
import { importEps } from '../../src/io/postscript/import-eps';
import { writeEps } from '../../src/output/eps/write-eps';
import { renderRegion } from '../../src/raster/render-region';
import type { App } from '../../src/shell/app/app';
import { canvasPixels, galleryDocument, SCALE } from '../documents/gallery';
import { box, HEIGHT, WIDTH } from '../documents/parts';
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

test.each(gallery)('%s looks the same when its EPS file is opened again', async (name, nodes) => {
  const doc = await galleryDocument(nodes());
  // Both the reference pixels and the exported file are made from this document, so its live
  // artwork has to be finished before either.
  await artworkSettled(doc);
  const expected = canvasPixels(doc);
  const editor = new Editor(doc, app.prefs, null);
  const options = { rect: PAGE, textOutlines: false, flattener: 'Medium Resolution' };
  const { text, warnings } = await writeEps(app, editor, options);
  // A warning on either side fails the test, even where the pixels would agree.
  expect(warnings).toEqual([]);
  const families = fontList().map(({ family }) => family);
  const again = documentFromImport(await importEps(textBytes(text), { families }));
  expect(again.importWarnings).toEqual([]);
  const picture = await renderRegion(again, PAGE, { scale: SCALE, background: '#ffffff' });
  const pixels = picture.getContext('2d')!.getImageData(0, 0, picture.width, picture.height);
  expect(unlikePixels(expected, pixels)).toBeLessThan(0.005);
  // Words are words again.
  if (name === 'text') expect([...textNodes(again)].map(node => node.text)).toContain('Plain, kerned AVATAR');
});

test('EPS files of RGB documents keep spot inks on their plates', async () => {
  const gold = { type: 'solid', color: '#b8860b' } as const;
  const ink = { ...gold, swatchId: 'gold' };
  // The index serves as the offset, which puts the ink at 0 and white at 1.
  const stops = [ink, { color: '#ffffff' }].map((stop, offset) => ({ ...stop, offset }));
  const doc = drawing(
    box(0, 0, 20, 20, { fill: null, stroke: ink, strokeWidth: 2 }),
    box(40, 0, 20, 20, { fill: { ...ink, tint: 0.5 } }),
    box(80, 0, 20, 20, { fill: { type: 'linear', angle: 0, stops } }),
  );
  doc.transact('Ink', () => addSwatch(doc, { id: 'gold', name: 'Gold', paint: gold, spot: true }));
  const { text } = await writeEps(app, new Editor(doc, app.prefs, null), { rect: PAGE });
  // match gives null when nothing is found, so none of these plain color operators may occur in
  // the file, neither for the fills and strokes nor for the gradient.
  expect(text.match(/ (gr|rgb|cmyk) (fill|stroke)|Device\w+ setcolorspace/g)).toBeNull();
  const again = documentFromImport(await importEps(textBytes(text)));
  // Found by name and spot flag, as the import may give the swatch another id.
  const { id: swatchId } = again.root.swatches!.find(({ name, spot }) => spot && name === 'Gold')!;
  // The first box has no fill, so its stroke is taken. White at the end of the gradient comes back
  // as the same ink with a tint of 0, which keeps the whole gradient on one plate.
  expect(again.leaves().flatMap(({ fill, stroke }) => fill ?? stroke ?? [])).toMatchObject([
    { swatchId },
    { swatchId, tint: 0.5 },
    { stops: [{ swatchId }, { swatchId, tint: 0 }] },
  ]);
});
