/*
 * Exports documents as PDF, draws the files again with a PDF renderer and compares the pixels with
 * the canvas. The gallery goes through several ways of writing; smaller tests look at text
 * clipping, letters that fonts lack, photos and passwords, partly by searching the bytes of the
 * result. The tests share one app, opened before the first and destroyed after the last.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createImage } from '../../src/core/document/create-node';
import type { Asset } from '../../src/core/document/node';
import { artworkSettled } from '../../src/core/live/settled-artwork';
import { textShapes } from '../../src/core/text/text-outlines';
import { profileBytes } from '../../src/engines/color/profiles/profile-registry';
import { preflightPdfx } from '../../src/io/pdf/preflight/preflight-pdfx';
import { exportPdf } from '../../src/io/pdf/write/export-pdf';
import { bakeForPdf } from '../../src/io/pdf/write/pdf-file-painter';
import type { PdfWriterOptions } from '../../src/io/pdf/write/pdf-writer-options';
import { writePdfDocument } from '../../src/io/pdf/write/write-pdf-document';
import { shapesOfTexts } from '../../src/io/text-outlines';
import type { App } from '../../src/shell/app/app';
import { canvasPicture, canvasPixels, galleryDocument, SCALE } from '../documents/gallery';
import { box, disc, HEIGHT, solid, WIDTH, words } from '../documents/parts';
import { gallery } from '../documents/whole-gallery';
import { openApp } from '../fixtures/open-app';
import { drawPdf } from '../fixtures/pdf-renderer';
import { unlikePixels } from '../fixtures/unlike-pixels';
import { installFeatures } from '../fixtures/whole-program';

const PAGE = { x: 0, y: 0, w: WIDTH, h: HEIGHT };

let app: App;

beforeAll(async () => {
  app = await openApp(installFeatures);
});
afterAll(() => app.destroy());

const press = { name: 'Press', bytes: profileBytes('coatedWeb')! };
/**
 * 'x1a' asks for CMYK colours, while 'x4' sets no colour space and brings an RGB profile along.
 * Both name the same press profile as output intent.
 */
const standards: Record<string, PdfWriterOptions & { pdfx: 'x1a' | 'x4' }> = {
  x1a: { pdfx: 'x1a', version: '1.3', colorSpace: 'cmyk', outputIntent: press },
  x4: { pdfx: 'x4', version: '1.6', outputIntent: press, iccRGB: { bytes: profileBytes('srgb')! } },
};

/** Every document of the gallery, with all that PDF can say, and without any transparency. */
test.each(gallery)('%s looks the same as PDF', async (_, nodes) => {
  const doc = await galleryDocument(nodes());
  // Live artwork has to be finished before the canvas is read, or the expected picture and the
  // file could show different states.
  await artworkSettled(doc);
  const expected = canvasPixels(doc);
  const view = bakeForPdf(doc);
  // Outlines are computed once and passed to every export below, including the one with plain
  // options.
  const texts = await shapesOfTexts(view, textShapes, { ids: view.root.children });
  const kinds: Record<string, PdfWriterOptions> = {
    plain: {},
    outlined: { textMode: 'outlines' },
    flattened: { flatten: { balance: 75, ppi: 72 * SCALE } },
  };
  for (const [kind, options] of Object.entries(kinds)) {
    const { bytes, warnings } = await writePdfDocument(view, [PAGE], { texts, ...options });
    expect(warnings, kind).toEqual([]);
    expect(unlikePixels(expected, await drawPdf(bytes, SCALE)), kind).toBeLessThan(0.005);
  }
  for (const [kind, options] of Object.entries(standards)) {
    // The files of this loop aren't drawn: they have to come without warnings and pass the
    // preflight of their standard.
    const flatten = { balance: 75, ppi: 72 };
    const { bytes, warnings } = await writePdfDocument(view, [PAGE], { texts, flatten, ...options });
    expect([...warnings, ...(await preflightPdfx(bytes, options.pdfx))], kind).toEqual([]);
  }
});

test('texts clip with their letters, also in a file that keeps its texts', async () => {
  const doc = await galleryDocument(Object.fromEntries(gallery)['clip-groups']());
  const expected = canvasPixels(doc);
  const { bytes } = await exportPdf(app, app.addDocument(doc), { rect: PAGE, textOutlines: false });
  expect(unlikePixels(expected, await drawPdf(bytes, SCALE))).toBeLessThan(0.005);
});

test('letters that the fonts lack keep their shapes and their ink, and marks that show nothing print nothing', async () => {
  const doc = await galleryDocument([
    words('שלום, Inter 12', 10, 25, { fill: solid('#1c3d8f') }, { fontSize: 18 }),
    words('Tea شاي', 10, 52, { overprintFill: true }, { fontSize: 18, tracking: 50 }),
    words('A\u200e\u200bV\u2060 \u215c 1\u20442', 10, 80, { fill: solid('#e03131') }, { fontSize: 18 }),
    words('יין', 130, 100, { fill: solid('#2f9e44'), opacity: 0.5 }, { fontSize: 40 }),
    words('א ⟨1⟩', 10, 112, {}, { fontSize: 30 }),
  ]);
  const texts = await shapesOfTexts(doc, textShapes, { ids: ['layer'] });
  for (const textMode of ['text', 'outlines'] as const) {
    // Without compression the dictionaries stand in the bytes as plain text, where the search
    // below can find them.
    const { bytes } = await writePdfDocument(doc, [PAGE], { texts, textMode, compress: false });
    const file = new TextDecoder('latin1').decode(bytes);
    // Four image masks are expected in either text mode, and no soft mask, even though one word is
    // half transparent. Without a match, `?.length` gives `undefined` and the check fails instead
    // of throwing.
    expect([file.match(/\/ImageMask true/g)?.length, file.includes('/SMask')]).toEqual([4, false]);
    expect(unlikePixels(canvasPixels(doc), await drawPdf(bytes, SCALE)), textMode).toBeLessThan(0.005);
  }
});

test.each(['rgb', 'cmyk'] as const)(
  'a photo stays a JPEG in %s, and looks as without loss',
  async colorSpace => {
    // Twice as many pixels as the page has units, shrunk by half to fill it. At 72 units to the
    // inch that makes 144 ppi, above the limit of 110 set below, so the image is due for
    // downsampling to 100.
    const doc = await galleryDocument([createImage('jpeg', 2 * WIDTH, 2 * HEIGHT, [0.5, 0, 0, 0.5, 0, 0])]);
    const colors = await galleryDocument(Object.fromEntries(gallery).gradients());
    doc.assets.set('jpeg', { data: canvasPicture(colors).toDataURL('image/jpeg', 0.95) } as Asset);
    const draw = async (compression: 'auto' | 'zip') => {
      const images = { downsample: 'average', ppi: 100, above: 110, compression, quality: 0.95 } as const;
      const { bytes } = await writePdfDocument(doc, [PAGE], { colorSpace, images });
      // `/DCTDecode` names the JPEG filter of PDF. It must be there with 'auto' and absent with
      // 'zip', which serves as the lossless picture.
      expect(new TextDecoder('latin1').decode(bytes).includes('/DCTDecode')).toBe(compression === 'auto');
      return drawPdf(bytes, SCALE);
    };
    expect(unlikePixels(await draw('zip'), await draw('auto'))).toBeLessThan(0.01);
  },
);

test.each(['open', 'Żółw'])('a protected file opens with its password alone: %s', async password => {
  const doc = await galleryDocument([box(20, 20, 60, 60, { fill: solid('#e03131') }), disc(120, 60, 30)]);
  const { bytes } = await writePdfDocument(doc, [PAGE], { security: { userPassword: password } });
  // Opening without a password has to fail first; otherwise the picture below would prove nothing.
  await expect(drawPdf(bytes, 1)).rejects.toThrow('password');
  const { data } = await drawPdf(bytes, 1, password);
  // At scale 1 a row has `WIDTH` pixels of four bytes, so this reads red, green and blue at (40,
  // 40), inside the box. Its fill #e03131 is 224, 49, 49.
  expect([...data.slice(4 * (40 * WIDTH + 40)).slice(0, 3)]).toEqual([224, 49, 49]);
});
