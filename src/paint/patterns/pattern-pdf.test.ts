/*
 * Checks how patterns are written to PDF, from a single dictionary to whole files. `boxOf` calls
 * the writer with a stub painter and reads the box it asks for; the other tests write real files,
 * then import them again or count operators in their text. Those files are left uncompressed.
 */
import { expect, it } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import type { PathNode } from '../../core/document/node';
import { PATTERN_DEFAULTS, patternPaint } from '../../engines/paint/pattern-definitions';
import { textBytes } from '../../engines/pdf/objects/lexer';
import type { PdfContext, PdfPainter } from '../../engines/pdf/objects/pdf-painter';
import { importPdfPages } from '../../io/pdf/read/import-pages';
import { writePdfDocument } from '../../io/pdf/write/write-pdf-document';
import { importEps } from '../../io/postscript/import-eps';
import { pdfToEps } from '../../io/postscript/write/pdf-to-eps';
import { installPatternPaints } from './install';
import { writePatternPdf } from './pattern-pdf';

installPatternPaints({ own() {}, editor: null });
await import('./pattern-artwork');

/** The box that a file repeats every 20 points, for a tile that is filled by one square. */
async function boxOf(opacity: number): Promise<string | undefined> {
  const doc = drawing();
  const art = { roots: ['t'], nodes: [rectPath('t', 0, 0, 20, 20, { opacity })] };
  const pattern = { ...PATTERN_DEFAULTS, width: 20, height: 20, id: 'p', art };
  doc.nodes.set('root', { ...doc.root, patterns: [pattern] });
  let dictionary = '';
  // Holds just what `writePatternPdf` and its helpers use of a painter.
  const painter = {
    doc,
    f: String,
    colorKey: '',
    // Stands for an object number. It must not be 0 or null, which the writer takes for nothing to
    // paint.
    artwork: async () => 1,
    w: {
      addStream(text: string) {
        dictionary = text;
        return 2;
      },
    },
  } as unknown as PdfPainter;
  await writePatternPdf(
    painter,
    { patternBase: [1, 0, 0, 1, 0, 0] } as unknown as PdfContext,
    patternPaint('p'),
  );
  // The steps must be 20 whatever the box is; with other steps, or if nothing was written, the
  // result is undefined.
  return /BBox \[([^\]]+)\] \/XStep 20 \/YStep 20/.exec(dictionary)?.[1];
}

// Opaque tiles reach half a point beyond each edge. At opacity 0.5, a strip painted twice would
// have 1 - 0.5 * 0.5 = 0.75, a visible line, so that box is the bare cell.
it('no paper shows between the tiles of a pattern, and no darker line where they are translucent', async () => {
  expect([await boxOf(1), await boxOf(0.5)]).toEqual(['-0.5 -0.5 20.5 20.5', '0 0 20 20']);
});

it('what reaches beyond its tile is there once, however often a file is opened and written', async () => {
  // The line runs from -4 to 26 in a tile of 20, so the cell needs it at offsets of -20, 0 and 20.
  // Two of the three copies are marked as repeats, and a reader that missed the marks would find
  // three nodes.
  const line = rectPath('t', -4, 5, 30, 2, { fill: { type: 'solid', color: '#000000' } });
  const pattern = {
    ...PATTERN_DEFAULTS,
    width: 20,
    height: 20,
    id: 'p',
    art: { roots: ['t'], nodes: [line] },
  };
  let doc = drawing(rectPath('a', 0, 0, 100, 60, { fill: patternPaint('p') }));
  doc.nodes.set('root', { ...doc.root, patterns: [pattern] });
  // The second round writes what the first one read, so copies that were taken for artwork would
  // add up.
  for (let i = 0; i < 2; i++) {
    const { bytes } = await writePdfDocument(doc, [{ x: 0, y: 0, w: 100, h: 60 }], { compress: false });
    const { text } = await pdfToEps(bytes);
    const { patterns } = await importEps(textBytes(text));
    doc = await importPdfPages(bytes);
    for (const found of [doc.root.patterns, patterns])
      expect(found).toMatchObject([{ width: 20, height: 20, art: { nodes: { length: 1 } } }]);
  }
});

it('a pattern that overprints is written as copies of its tile, since printers knock patterns out', async () => {
  const tile = rectPath('t', 0, 0, 10, 20, { fill: { type: 'solid', color: '#000000' } });
  const pattern = { ...PATTERN_DEFAULTS, width: 20, height: 20, id: 'p' };
  const fill = { fill: patternPaint('p'), overprintFill: true };
  const stroke = { fill: null, stroke: patternPaint('p'), strokeWidth: 10, overprintStroke: true };
  // Returns `multiplied` for a file with a pattern that is blended by multiplying, false for a
  // pattern without that, and otherwise how many times a form is drawn.
  const written = async (
    side: number,
    overprint: 'preserve' | 'simulate',
    look: Partial<PathNode> = fill,
    pdfx?: 'x1a',
  ) => {
    const doc = drawing(rectPath('a', 0, 0, side, side, look));
    const patterns = [{ ...pattern, art: { roots: ['t'], nodes: [tile] } }];
    doc.nodes.set('root', { ...doc.root, patterns });
    const options = { compress: false, colorSpace: 'cmyk', overprint, pdfx } as const;
    const { bytes } = await writePdfDocument(doc, [{ x: 0, y: 0, w: 40, h: 40 }], options);
    const text = new TextDecoder('latin1').decode(bytes);
    if (text.includes('/PatternType')) return text.includes('/BM /Multiply') && 'multiplied';
    // Draws inside a block count as well as the placing of blocks. For x1a that is 256 tiles in
    // the block plus 256 blocks, together 512; each way they reach 16 * 16 * 20 = 5120 units,
    // enough for 5000.
    return text.match(/ cm\n\/Fm\d+ Do\nQ/g)?.length;
  };
  expect(await written(40, 'preserve')).toBe(4);
  expect(await written(40, 'simulate')).toBe('multiplied');
  // Of too many copies, nothing but a pattern can be made, which leaves the inks beneath it in this way alone.
  expect(await written(5000, 'preserve')).toBe('multiplied');
  // Without transparency, 16 by 16 blocks of as many tiles each stand for it.
  expect(await written(5000, 'preserve', fill, 'x1a')).toBe(2 * 16 ** 2);
  // With its stroke, the square reaches into three columns of four tiles.
  expect(await written(40, 'preserve', stroke)).toBe(12);
  // The stroke's look sets the fill to null, so the fill is spread once more after it. The count
  // is the sum of both cases: 4 + 12 = 16.
  expect(await written(40, 'preserve', { ...fill, ...stroke, ...fill })).toBe(16);
  expect(await written(5000, 'preserve', stroke)).toBe('multiplied');
});
