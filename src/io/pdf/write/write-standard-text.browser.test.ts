import { expect, test } from 'vitest';
import { gradient, words } from '../../../../test/documents/parts';
import { drawing, rectPath } from '../../../../test/fixtures/drawing';
import { createGroup } from '../../../core/document/create-node';
import { CHAR_DEFAULTS } from '../../../core/document/node-defaults';
import { writePdfDocument } from './write-pdf-document';

test('letters that became pictures are found in the order in which they are read', async () => {
  const doc = drawing(words('שלום', 10, 40));
  const { bytes } = await writePdfDocument(doc, [{ x: 0, y: 0, w: 200, h: 60 }], { compress: false });
  // Codes are assigned from left to right.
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

test('fonts that nobody has here are written as the standard ones of their kind', async () => {
  const fontsOf = async (fontFamily: string, fontWeight = 400) => {
    const doc = drawing(words('Hi', 10, 40, { char: { ...CHAR_DEFAULTS, fontFamily, fontWeight } }));
    const { bytes } = await writePdfDocument(doc, [{ x: 0, y: 0, w: 200, h: 60 }], { compress: false });
    return /BaseFont \/([\w-]+)/.exec(new TextDecoder('latin1').decode(bytes))?.[1];
  };
  expect(await fontsOf('Missing Garamond', 700)).toBe('Times-Bold');
  expect(await fontsOf('Missing Code')).toBe('Courier');
  expect(await fontsOf('Missing Sans')).toBe('Helvetica');
});

test('letters that no font has outlines for clip as on the canvas, not as a box', async () => {
  const clip = createGroup([], { id: 'g', clip: true });
  const letters = words('AA', 10, 40, { char: { ...CHAR_DEFAULTS, fontFamily: 'Missing' } });
  const doc = drawing([clip, rectPath('a', 0, 0, 200, 60), letters]);
  const { bytes } = await writePdfDocument(doc, [{ x: 0, y: 0, w: 200, h: 60 }], { compress: false });
  expect(new TextDecoder('latin1').decode(bytes)).toContain('/Subtype /Image');
});

test('a gradient runs over all letters of a text that no font has', async () => {
  const doc = drawing(words('שלום\nab', 10, 40, { fill: gradient('linear') }));
  const { bytes } = await writePdfDocument(doc, [{ x: 0, y: 0, w: 200, h: 60 }], { compress: false });
  const file = new TextDecoder('latin1').decode(bytes);
  // A picture with its mask, and invisible letters for searching.
  expect(file.match(/\/Subtype \/Image/g)).toHaveLength(2);
  expect(file).toContain('3 Tr');
  expect(file).not.toContain('/Helvetica');
});
