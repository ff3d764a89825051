import { expect, test } from 'vitest';
import { words } from '../../../../test/documents/parts';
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
