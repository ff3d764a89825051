import { expect, test } from 'vitest';
import { gradient, words } from '../../../../test/documents/parts';
import { drawing } from '../../../../test/fixtures/drawing';
import { writePdfDocument } from './write-pdf-document';

test('letters that became pictures are found in the order in which they are read', async () => {
  const doc = drawing(words('שלום', 10, 40));
  const { bytes } = await writePdfDocument(doc, [{ x: 0, y: 0, w: 200, h: 60 }], { compress: false });
  // Codes are given from left to right.
  const codes = new TextDecoder('latin1').decode(bytes).matchAll(/<(\w{4})> <(05\w\w)>/g);
  const letters = Array.from(codes, ([, code, unicode]) => [
    code,
    String.fromCharCode(parseInt(unicode, 16)),
  ]);
  expect(letters).toEqual([
    ['0001', 'ם'],
    ['0002', 'ו'],
    ['0003', 'ל'],
    ['0004', 'ש'],
  ]);
});

test('a gradient runs over all letters of a text that no font has', async () => {
  const doc = drawing(words('שלום\nab', 10, 40, { fill: gradient('linear') }));
  const { bytes } = await writePdfDocument(doc, [{ x: 0, y: 0, w: 200, h: 60 }], { compress: false });
  const file = new TextDecoder('latin1').decode(bytes);
  // One picture and its mask, over letters that are only there to be found.
  expect(file.match(/\/Subtype \/Image/g)).toHaveLength(2);
  expect(file).toContain('3 Tr');
  expect(file).not.toContain('/Helvetica');
});
