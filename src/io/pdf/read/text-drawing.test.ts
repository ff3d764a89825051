import { describe, expect, test } from 'vitest';
import { textNodes } from '../../../core/document/document-view';
import type { TextNode } from '../../../core/document/node';
import { fittedText } from './fit-text';
import { fontFamilyMatcher } from './font-families';
import { importPdfPages, type PdfReadOptions } from './import-pages';
import { pdfFile, pdfStream } from './test-file';

const FONTS =
  '/Font << /H 10 0 R /T 11 0 R /D 12 0 R /V 14 0 R /G 15 0 R >> /ExtGState << /Over << /OP true >> >>';
const objects = {
  10: '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
  11: '<< /Type /Font /Subtype /TrueType /BaseFont /ABCDEF+Times-BoldItalic >>',
  12: `<< /Type /Font /Subtype /Type3 /FontDescriptor << /FontName /ABCDEF+Plotted >> /FontMatrix [.1 0 0 .1 0 0] /FirstChar 97 /LastChar 97 /Widths [10]
       /Encoding << /Differences [97 /a] >> /CharProcs << /a 13 0 R >> >>`,
  14: `<< /Type /Font /Subtype /Type0 /BaseFont /Mincho /Encoding /Identity-V /ToUnicode /Identity-H
       /DescendantFonts [<< /Type /Font /Subtype /CIDFontType0 >>] >>`,
  15: `<< /Type /Font /Subtype /Type0 /BaseFont /Gothic /Encoding /Identity-H /ToUnicode /Identity-H
       /DescendantFonts [<< /Type /Font /Subtype /CIDFontType0 >>] >>`,
  13: pdfStream('', '10 0 0 0 10 10 d1 1 0 0 rg 0 0 5 5 re f'),
};

async function read(content: string, options: PdfReadOptions = {}) {
  const file = pdfFile(`BT ${content} ET`, { resources: FONTS, objects });
  const doc = await importPdfPages(file, { families: ['Times', 'Roboto'], ...options });
  return { doc, texts: [...textNodes(doc)] as TextNode[], warnings: doc.importWarnings!.slice(1) };
}

const words = async (content: string) => (await read(content)).texts.map(({ text }) => text);

describe('strings on a line', () => {
  test.each([
    // The letters AB are 1.334 em wide.
    ['beside each other are one text', '/H 10 Tf (AB) Tj (CD) Tj', ['ABCD']],
    ['with a small gap have a space between them', '/H 10 Tf (AB) Tj 18 0 Td (CD) Tj', ['AB CD']],
    [
      'go on in the empty half of a bracket',
      '/G 10 Tf [<4E00FF09> 500 <300D> 500 <30024E8C>] TJ',
      ['一）」。二'],
    ],
    ['with a large one are apart', '/H 10 Tf (AB) Tj 60 0 Td (CD) Tj', ['AB', 'CD']],
    [
      'are divided by large steps within them',
      '/H 10 Tf [(AB) -500 (CD) -4000 (E) 50 (F)] TJ',
      ['AB CD', 'EF'],
    ],
    ['stay one word however wide their letters are spaced', '/H 10 Tf 5 Tc (AB) Tj (CD) Tj', ['ABCD']],
    ['be it by steps between them', '/H 10 Tf [(A) -400 (B) -400 (C) -400 ( ) -400 (D)] TJ', ['ABC D']],
    ['of another size are apart', '/H 10 Tf (AB) Tj /H 12 Tf (CD) Tj', ['AB', 'CD']],
    ['below each other are apart', "/H 10 Tf 12 TL (AB) Tj (CD) ' T* (EF ) Tj", ['AB', 'CD', 'EF']],
    [
      'of another ink are apart, be it printed over others',
      '/H 10 Tf (AB) Tj /Over gs (CD) Tj',
      ['AB', 'CD'],
    ],
    ['that only mark a place are none', '/H 10 Tf 3 Tr (AB) Tj 0 Tr ( ) Tj', []],
  ])('%s', async (_, content, expected) => {
    expect(await words(content)).toEqual(expected);
  });
});

test('texts are set as in the file, or in what comes nearest', async () => {
  const { texts, warnings } = await read(
    '/T 5 Tf 2 0 0 2 10 20 Tm 50 Tz 1 Tc 3 Ts (fine\\254) Tj /H 10 Tf 0 1 -1 0 50 50 Tm (up) Tj',
  );
  expect(texts).toMatchObject([
    {
      transform: [1, 0, 0, 1, 10, 80],
      char: {
        fontFamily: 'Times',
        fontWeight: 700,
        fontStyle: 'italic',
        fontSize: 10,
        horizontalScale: 50,
        tracking: 100,
        baselineShift: 6,
      },
    },
    { transform: [0, -1, 1, 0, 50, 50], char: { fontFamily: 'Roboto' } },
  ]);
  expect(warnings).toEqual(['Fonts that are not available were substituted: Helvetica (using Roboto).']);
});

test('texts are printed over others where the file says so', async () => {
  const { texts } = await read('/Over gs /H 10 Tf (a) Tj 0 20 Td 1 Tr (b) Tj');
  expect(texts).toMatchObject([{ overprintFill: true }, { overprintStroke: true }]);
});

test('glyphs that are drawings take the color of their text, and it is said that they are none any more', async () => {
  const { doc, warnings } = await read('0 1 0 rg /D 10 Tf (aa) Tj');
  expect(warnings).toEqual(['Text in fonts that are not available was converted to outlines: Plotted.']);
  const [group] = doc.layers[0].children!.map(id => doc.get(id)!);
  expect(group).toMatchObject({ type: 'group', name: 'aa' });
  const glyphs = group.children!.map(id => doc.get(id)!);
  expect(glyphs).toMatchObject([{ fill: { color: '#00ff00' } }, { fill: { color: '#00ff00' } }]);
  expect(glyphs.map(node => node.type === 'path' && node.anchors[0].x)).toEqual([0, 10]);
});

test('notes and fields are drawn as their file shows them, in their present state', async () => {
  const look = (more: string) => `<< /Subtype /Widget /Rect [10 70 30 90] ${more} >>`;
  const file = pdfFile('', {
    page: '/Annots [20 0 R 21 0 R 22 0 R]',
    objects: {
      20: look('/AP << /N << /On 23 0 R >> >> /AS /On'),
      21: look('/AP << /N << /On 23 0 R >> >> /AS /Off'),
      22: look('/V (5)'),
      23: pdfStream('/Subtype /Form /BBox [0 0 9 9]', '1 1 0 rg 0 0 9 9 re f'),
    },
  });
  const doc = await importPdfPages(file);
  const signs = doc.layers[0].children!.map(id => doc.get(id)!);
  expect(signs.map(({ name }) => name)).toEqual(['Widget annotation']);
});

test('text in a font that the file only names is plain, and told of', async () => {
  const { texts, warnings } = await read('/Lost 10 Tf (Caf\\351) Tj');
  expect(texts).toMatchObject([{ text: 'Café', char: { fontFamily: 'Roboto' } }]);
  expect(warnings).toEqual(['Fonts that are not available were substituted: Helvetica (using Roboto).']);
});

test('columns run down, and their spacing, too', async () => {
  const { texts } = await read('/V 10 Tf 50 90 Td -1 Tc [<4E00 4E8C> 3000 <4E09>] TJ');
  expect(texts).toMatchObject([
    { text: '一二', vertical: true, transform: [1, 0, 0, 1, 50, 10], char: { tracking: 100 } },
    { text: '三', transform: [1, 0, 0, 1, 50, 62] },
  ]);
});

test('words become as wide as they are in the file, and the next one stands where it does', async () => {
  const [node] = (await read('/H 10 Tf (in to) Tj')).texts;
  const letters = (places: number[]) =>
    [...'in to'].map((text, i) => ({ text, from: places[i], to: places[i + 1] }));
  // At this size, the letters are 2.22, 5.56, 2.78, 2.78 and 5.56 wide.
  const fitted = (places: number[], isOwnFont = false) => {
    const { char, runs } = fittedText(node, letters(places), 1, isOwnFont);
    return { tracking: char.tracking, runs: runs ?? [] };
  };
  const own = fitted([0, 3.22, 9.78, 13.56, 17.34, 22.9], true);
  expect(own.runs.every(({ horizontalScale }) => horizontalScale === undefined)).toBe(true);
  const { runs } = fitted([0, 10, 20, 40, 41, 42]);
  expect(runs.map(({ len }) => len)).toEqual([2, 1, 2]);
  expect(runs[0].horizontalScale).toBeGreaterThan(120);
  expect(runs[1].tracking).toBeGreaterThan(1000);
  expect(runs[2].horizontalScale).toBeLessThan(50);
});

test('families are found by the names that fonts have', () => {
  const { exact, substitute } = fontFamilyMatcher(['Open Sans', 'Source Serif 4']);
  const info = { weight: 400, style: 'normal', category: 'serif', standard: false } as const;
  expect(exact({ ...info, family: 'OpenSans' }, '')).toBe('Open Sans');
  expect(exact({ ...info, family: '' }, 'ABCDEF+OpenSansMT-Bold')).toBe('Open Sans');
  expect(substitute({ ...info, family: 'Other' })).toBe('Source Serif 4');
});
