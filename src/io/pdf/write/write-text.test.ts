import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { solid, words } from '../../../../test/documents/parts';
import { drawing } from '../../../../test/fixtures/drawing';
import { textShapes } from '../../../core/text/text-outlines';
import { fontSource } from '../../../engines/type/fonts/load-fonts';
import { shapesOfTexts } from '../../text-outlines';
import type { PdfWriterOptions } from './pdf-writer-options';
import { writePdfDocument } from './write-pdf-document';

fontSource.read = async url => {
  const { buffer, byteOffset, byteLength } = await readFile(process.cwd() + url);
  return buffer.slice(byteOffset, byteOffset + byteLength);
};

async function written(nodes: Parameters<typeof drawing>, options: PdfWriterOptions = {}): Promise<string> {
  const doc = drawing(...nodes);
  const texts = await shapesOfTexts(doc, textShapes, { ids: ['layer'] });
  const page = { x: 0, y: 0, w: 200, h: 100 };
  const { bytes } = await writePdfDocument(doc, [page], { compress: false, texts, ...options });
  return new TextDecoder('latin1').decode(bytes);
}

const count = (text: string, pattern: RegExp) => text.match(pattern)?.length ?? 0;

test('text stays text in its own fonts, each glyph being there once', async () => {
  const text = await written([words('Łódź Łódź', 10, 30), words('dóŁ', 10, 60, {}, { fontSize: 50 })]);
  // Letters beyond those of Western Europe are in a separate font file.
  expect(text.match(/\/W \[1 \[[^\]]*/g)?.map(widths => widths.split(' ').length - 2)).toEqual([3, 2]);
  expect(count(text, /\/FontFile2/g)).toBe(2);
  expect(text).toMatch(/\/BaseFont \/[A-Z]{6}\+Inter-Regular/);
  for (const letter of ['0141', '00F3', '0064', '017A', '0020']) expect(text).toContain(`<${letter}>`);
  expect(text).toContain('/FontFamily (Inter) /FontWeight 400');
  expect(text).not.toContain('Helvetica');
});

test('outlined text has no fonts, and each shape once', async () => {
  const text = await written([words('noon', 10, 30), words('no', 10, 60)], { textMode: 'outlines' });
  expect(text).not.toContain('/Type /Font');
  expect(count(text, /\/Subtype \/Form/g)).toBe(2);
  expect(count(text, / Do\n/g)).toBe(6);
});

test('letters that are painted otherwise can still be found', async () => {
  const stroked = { stroke: solid('#000000'), strokeWidth: 1 };
  const text = await written([words('Hi', 10, 30, stroked)]);
  expect(text).toMatch(/B\nq\n3 Tr\nBT/);
  expect(text).toContain('<0048>');
  // Like its letter, the stroke is half as wide as it is high.
  const narrow = await written([words('Hi', 10, 30, stroked, { horizontalScale: 50 })]);
  expect(narrow).toMatch(/\n0?\.5 0 0 1 0 0 cm\n[^S]*\nS\n/);
  const faint = await written([words('Hi', 10, 30, { opacity: 0.5 })]);
  expect(count(faint, /\/I true/g)).toBe(1);
});
