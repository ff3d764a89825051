/*
 * Checks that text survives a trip through a file: nodes are written to PDF, read back directly or
 * by way of EPS, and compared with the originals. Further tests cover the parts this relies on,
 * namely the letter patterns that rebuild a text from the letters on the page, the notes about its
 * layout, and the room that a frame gets. Fonts come from disk, through a reader that is replaced
 * before the tests run.
 */
import { readFile } from 'node:fs/promises';
import { describe, expect, test } from 'vitest';
import { words } from '../../../test/documents/parts';
import { drawing } from '../../../test/fixtures/drawing';
import { textNodes } from '../../core/document/document-view';
import type { TextNode } from '../../core/document/node';
import { TEXT_PARA_DEFAULTS } from '../../core/document/node-defaults';
import { lineAnchors } from '../../core/geometry/shapes';
import { textShapes } from '../../core/text/text-outlines';
import { textBytes } from '../../engines/pdf/objects/lexer';
import { fontSource } from '../../engines/type/fonts/load-fonts';
import { layoutText } from '../../engines/type/layout/layout';
import { importEps } from '../postscript/import-eps';
import { pdfToEps } from '../postscript/write/pdf-to-eps';
import { textNote } from '../text-notes';
import { shapesOfTexts } from '../text-outlines';
import { letterPattern, textOfPattern } from './letter-pattern';
import { importPdfPages } from './read/import-pages';
import { withRoomForAll } from './read/noted-texts';
import { bakeForPdf } from './write/pdf-file-painter';
import { writePdfDocument } from './write/write-pdf-document';

/**
 * The page starts at x = 50, so whatever is read back lies 50 further left than in the drawing.
 */
const PAGE = { x: 50, y: 0, w: 400, h: 400 };
const FAMILIES = ['Inter'];

// A Node buffer can be a view into a larger, shared `ArrayBuffer`, so the font's own range is cut
// out of it.
fontSource.read = async url => {
  const { buffer, byteOffset, byteLength } = await readFile(process.cwd() + url);
  return buffer.slice(byteOffset, byteOffset + byteLength);
};

/**
 * Compression is off because a later test searches and edits the file as plain text.
 */
async function written(...texts: TextNode[]): Promise<Uint8Array<ArrayBuffer>> {
  const doc = bakeForPdf(drawing(...texts));
  const shapes = await shapesOfTexts(doc, textShapes, { ids: doc.root.children });
  return (await writePdfDocument(doc, [PAGE], { compress: false, embeddedFonts: 'truetype', texts: shapes }))
    .bytes;
}

const reopened = async (bytes: Uint8Array<ArrayBuffer>) => [
  ...textNodes(await importPdfPages(bytes, { families: FAMILIES })),
];

const gold = { type: 'solid', color: '#ffaa00' } as const;
const TEXTS: Record<string, TextNode> = {
  'along a path': words('Waves & Tides', 0, 0, { kind: 'path', pathAnchors: lineAnchors(60, 60, 200, 160) }),
  'in a centered line': words('High Street', 100, 40, { para: { ...TEXT_PARA_DEFAULTS, align: 'center' } }),
  'in a column': words('Tea 12', 100, 40, { vertical: true }),
  'in a frame': words('Words fill a frame line by line', 60, 20, { kind: 'area', width: 80, height: 190 }),
  'with several strokes': words('Halo', 60, 60, {
    appearance: [{ type: 'stroke', stroke: gold, strokeWidth: 6 }, { type: 'contents' }],
  }),
  'of several colors': words('Red and gold', 60, 60, { runs: [{ len: 8 }, { len: 4, fill: gold }] }),
};

describe('texts come back as they were', () => {
  test.each(Object.entries(TEXTS))('%s', async (_, text) => {
    const bytes = await written(text);
    const { nodes } = await importEps(textBytes((await pdfToEps(bytes)).text), { families: FAMILIES });
    const fromEps = [...nodes.values()].filter(node => node.type === 'text');
    for (const again of [await reopened(bytes), fromEps]) {
      expect(again).toHaveLength(1);
      // Position fields are left out here, since the page's offset changes them. The JSON round
      // trip drops keys that are undefined, which `toMatchObject` would otherwise compare as well.
      const { id, x, pathAnchors, transform, ...fields } = text;
      expect(again[0]).toMatchObject(JSON.parse(JSON.stringify(fields)));
      // A position may be held by the anchors or `x`, or by the transform, so their sum is
      // compared. The text on a path starts at 60 and must come back at 10.
      const start = ({ kind: own, pathAnchors, x, transform }: TextNode) =>
        (own === 'path' ? pathAnchors![0].x : x) + transform[4];
      expect(start(again[0])).toBeCloseTo(start(text) - PAGE.x, 2);
    }
  });
});

test('letters are put in order, and what only the page has is left out', () => {
  const pattern = letterPattern('אב (ג) 12', [
    { text: '12', index: 7 },
    { text: 'ג', index: 4 },
    { text: 'ב', index: 0 },
    { text: 'א', index: 0 },
    { text: '3', index: 0 },
  ])!;
  // `order` has an entry for each letter in the file, giving its place among the `x` marks. `12`
  // comes first and fills places 3 and 4, while the added `3` belongs nowhere and gets -1.
  expect(pattern).toEqual({ pattern: 'xx (x) xx', order: [3, 4, 2, 1, 0, -1] });
  // The parenthesis read along with `ג` isn't doubled, because the pattern already has it.
  expect(textOfPattern(pattern, ['12', ')ג', 'ב', 'א', '3'])).toBe('אב (ג) 12');
  // The outline of all letters comes first, and other runs are in another order.
  const outlined = letterPattern('אב', [
    { text: 'ב', index: 1, isUnseen: true },
    { text: 'א', index: 0, isUnseen: true },
    { text: 'א', index: 0 },
    { text: 'ב', index: 1 },
  ])!;
  // The unseen pair gets -1, and the seen letters take places 0 and 1.
  expect(outlined.order).toEqual([-1, -1, 0, 1]);
  expect(textOfPattern(outlined, ['א', 'ב'])).toBe('אב');
});

test('a text with more words than are seen is noted by its lines alone', () => {
  expect(textNote({ ...TEXTS['in a frame'], height: 60 })).toBeNull();
});

test('a frame grows where another version of its font needs more room', () => {
  const text = TEXTS['in a frame'];
  // `toBe` demands the same object, so a frame with enough room must not even be copied.
  expect(withRoomForAll(text)).toBe(text);
  expect(layoutText(withRoomForAll({ ...text, height: 60 })).overflow).toBe(false);
});

test('what other programs have done to the letters counts', async () => {
  const file = new TextDecoder('latin1').decode(await written(TEXTS['in a frame']));
  expect(file).not.toMatch(/Words|frame/);
  // Without the `g` flag, one match changes: the last two digits of its x operand rise by 9, for
  // example from 10 to 19. That shifts the average position of the letters, so the note is ignored
  // and no text comes back as a frame.
  const moved = file.replace(/(\d\d)( \S+ Tm)/, (_, x, end) => `${Number(x) + 9}${end}`);
  expect((await reopened(textBytes(moved))).map(({ kind }) => kind)).not.toContain('area');
  const pattern = letterPattern('Teh tea', [
    { text: 'Teh', index: 0 },
    { text: 'TEA', index: 4 },
  ])!;
  // `l` marks letters that the page shows as capitals but the text has in lower case. `TEA`
  // therefore becomes `tea` again, while the corrected `The` is taken as it is.
  expect(pattern).toEqual({ pattern: 'xxx lll' });
  expect(textOfPattern(pattern, ['The', 'TEA'])).toBe('The tea');
  // Three letters can't fill six places, so there is no result.
  expect(textOfPattern(pattern, ['The'])).toBeNull();
  const price = letterPattern('Tea\n9.99', [{ text: 'Tea9.99', index: 0 }])!;
  // The line break comes from the pattern, but the changed decimal comma comes from the file.
  expect(textOfPattern(price, ['Tea9,99'])).toBe('Tea\n9,99');
});
