import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { words } from '../../../../test/documents/parts';
import { drawing } from '../../../../test/fixtures/drawing';
import { textNodes } from '../../../core/document/document-view';
import type { TextNode } from '../../../core/document/node';
import { subpathsBounds } from '../../../core/geometry/curves';
import { textOutlineItems, textShapes } from '../../../core/text/text-outlines';
import { readCff } from '../../../engines/pdf/fonts/cff';
import { textBytes } from '../../../engines/pdf/objects/lexer';
import { fontSource } from '../../../engines/type/fonts/load-fonts';
import { openOutlineFont } from '../../../engines/type/fonts/outline-font';
import { unpackWoff } from '../../../engines/type/fonts/unpack-woff';
import { writeCff } from '../../../engines/type/fonts/write-cff';
import { importEps } from '../../postscript/import-eps';
import { pdfToEps } from '../../postscript/write/pdf-to-eps';
import { shapesOfTexts } from '../../text-outlines';
import { importPdfPages } from '../read/import-pages';
import type { PdfWriterOptions } from './pdf-writer-options';
import { writePdfDocument } from './write-pdf-document';

const PAGE = { x: 0, y: 0, w: 400, h: 400 };

async function fontFile(url: string): Promise<ArrayBuffer> {
  const { buffer, byteOffset, byteLength } = await readFile(process.cwd() + url);
  return buffer.slice(byteOffset, byteOffset + byteLength);
}

/** Changes the font Lora so that it may not be embedded. */
fontSource.read = async url => {
  const file = await fontFile(url);
  if (!url.includes('lora')) return file;
  const font = await unpackWoff(file);
  const view = new DataView(font);
  let entry = 12;
  while (view.getUint32(entry) !== 0x4f532f32) entry += 16;
  view.setUint16(view.getUint32(entry + 8) + 8, 2);
  return font;
};

async function written(texts: TextNode[], options: PdfWriterOptions = {}) {
  const doc = drawing(...texts);
  const shapes = await shapesOfTexts(doc, textShapes, { ids: ['layer'] });
  return writePdfDocument(doc, [PAGE], { compress: false, texts: shapes, ...options });
}

const latin = (bytes: Uint8Array) => new TextDecoder('latin1').decode(bytes);
const fontsOf = (bytes: Uint8Array) =>
  [
    ...latin(bytes).matchAll(/\/Type \/Font \/Subtype \/(Type\w+).*?(?:BaseFont \/[A-Z]{6}\+|Name \/)(\S+)/g),
  ].map(([, kind, name]) => `${name}: ${kind}`);

test('embedded fonts draw what the text shows, also letters that several glyphs are put together for', async () => {
  const node = words('q̈ñ office Łódź', 20, 100, {}, { fontSize: 40 });
  const { bytes } = await written([node]);
  // A single code stands for both characters.
  expect(latin(bytes)).toContain('<00710308>');
  const again = await importPdfPages(bytes, { textMode: 'outlines' });
  const drawn = [...again.nodes.values()].flatMap(each =>
    each.type === 'path' ? [{ anchors: each.anchors, closed: each.closed }] : [],
  );
  const shown = (await textOutlineItems(node)).flatMap(({ contours }) => contours);
  expect(drawn.length).toBe(shown.length);
  const boxes = [drawn, shown].map(each =>
    each
      .map(subpath => subpathsBounds([subpath])!)
      .map(({ x, y, w, h }) => [x, y, w, h])
      .sort(([a, b], [c, d]) => Math.round(a - c) || b - d),
  );
  boxes[0].flat().forEach((value, i) => {
    expect(value).toBeCloseTo(boxes[1].flat()[i], 0.5);
  });
});

test('a font that may not be in files is drawn beside one that may, and the user is told', async () => {
  const mixed = words('May mayn’t', 10, 50);
  const runs = [{ len: 4 }, { len: 6, fontFamily: 'Lora' }];
  const { bytes, warnings } = await written([{ ...mixed, runs }]);
  expect(fontsOf(bytes)).toEqual(['Inter-Regular: Type0', 'Lora-Regular: Type3']);
  expect(warnings).toEqual([
    'Text in "Lora" was written as drawn letters, since its maker doesn’t allow files to hold it.',
  ]);
  const again = await importPdfPages(bytes, { families: ['Inter', 'Lora'] });
  expect([...textNodes(again)].map(({ text }) => text)).toEqual(['May mayn’t']);
});

test('EPS files hold fonts, also with more glyphs than a byte has codes', async () => {
  const signs = Array.from({ length: 300 }, (_, i) => String.fromCharCode(0x2190 + i));
  const lines = Array.from({ length: 15 }, (_, i) => signs.slice(20 * i, 20 * i + 20).join(''));
  const { bytes } = await written(
    lines.map((line, i) => words(line, 10, 20 + 25 * i)),
    { embeddedFonts: 'truetype' },
  );
  const { text } = await pdfToEps(bytes);
  expect(text.match(/\/FontType 42/g)).toHaveLength(2);
  expect(text.match(/\/sfnts /g)).toHaveLength(2);
  const { nodes } = await importEps(textBytes(text), { families: ['Inter', 'DejaVu Sans'] });
  expect([...nodes.values()].flatMap(node => (node.type === 'text' ? node.text : []))).toEqual(lines);
});

test('fonts without outlines of the one kind are written in the other one', async () => {
  const font = await openOutlineFont(
    await fontFile('/node_modules/@fontsource/inter/files/inter-latin-400-normal.woff'),
  );
  const [{ glyphs, advance }] = font.shape('q̈', { start: 0, end: 2, rtl: false, isSpaced: false });
  const cff = readCff(
    writeCff(font, 'ABCDEF+Inter', [
      { parts: [], advance: 0.25 },
      { parts: glyphs, advance },
    ]),
  );
  expect([cff.isCID, cff.nGlyphs, [...cff.cidToGid]]).toEqual([
    true,
    3,
    [
      [0, 0],
      [1, 1],
      [2, 2],
    ],
  ]);
  expect(cff.glyphPath(1)).toEqual([]);
  const ends = cff
    .glyphPath(2)
    .flatMap(command => (command[0] === 'Z' ? [] : (command.slice(-2) as number[])));
  const own = glyphs.flatMap(({ id, x, y }) =>
    font
      .outline(id)
      .flatMap(command => (command.type === 'Z' ? [] : [1000 * (command.x + x), -1000 * (command.y + y)])),
  );
  ends.forEach((value, i) => {
    expect(Math.abs(value - own[i])).toBeLessThanOrEqual(1 / 16);
  });
});
