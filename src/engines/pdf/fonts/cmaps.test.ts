/*
 * Checks how CMaps cut strings into codes and what those codes map to, first with programs written
 * in the tests, then with CMap files from pdfjs-dist. The file reader has to be set before
 * `loadCMaps` runs, and `namedCMap` finds those CMaps only after that. The last table covers the
 * text that glyph names stand for.
 */
import { readFile } from 'node:fs/promises';
import { beforeAll, describe, expect, test } from 'vitest';
import { byteText, textBytes } from '../objects/lexer';
import { CMap } from './cmap';
import { glyphNameToUnicode } from './glyph-names';
import { cmapFiles, loadCMaps, namedCMap } from './named-cmaps';
import { parseCMap } from './parse-cmap';

const parse = (text: string, toUnicode = false) => parseCMap(textBytes(text), { toUnicode });
const codes = (cmap: CMap, bytes: number[]) => cmap.codes(byteText(bytes)).map(({ code }) => code);

describe('CMaps', () => {
  test('divide strings into codes of different lengths', () => {
    const mixed = parse('2 begincodespacerange <00> <80> <8140> <9FFC> endcodespacerange');
    // 0xff is in neither range, but still comes out as a code of one byte instead of getting lost.
    expect(codes(mixed, [0x41, 0x81, 0x40, 0xff])).toEqual([0x41, 0x8140, 0xff]);
    expect(codes(new CMap(), [1, 2])).toEqual([1, 2]);
    // Two bytes make a code here, so the odd last byte becomes a code of its own.
    expect(codes(CMap.identity(), [1, 2, 3])).toEqual([0x102, 3]);
  });

  test('map codes to text', () => {
    const cmap = parse(
      `1 begincidrange <0041> <0043> 7 endcidrange
       2 beginbfrange <0041> <0043> <0061> <0051> <0053> [<0078> <0079>] endbfrange
       1 beginbfchar <0001> <D835DC00> endbfchar`,
      true,
    );
    // 0x42 is the second of its range: 0x61 + 1 is "b". The list has no text for 0x53, its third
    // code, which gives an empty string, while a code without any entry gives undefined.
    expect([0x42, 0x52, 0x53, 1, 2].map(code => cmap.lookup(code))).toEqual(['b', 'y', '', '𝐀', undefined]);
  });

  test('map codes to glyphs, their own before those that they go on from', () => {
    const program = '/Identity-V usecmap 1 begincidchar <0005> 9 endcidchar /WMode 1 def';
    const cmap = parseCMap(textBytes(program), { resolveUse: namedCMap });
    expect([cmap.lookup(5), cmap.lookup(6), cmap.vertical]).toEqual([9, 6, true]);
  });
});

describe('CMaps that files only name', () => {
  beforeAll(() => {
    const folder = new URL('../../../../node_modules/pdfjs-dist/cmaps/', import.meta.url);
    cmapFiles.read = async name => new Uint8Array(await readFile(new URL(`${name}.bcmap`, folder)));
  });

  test.each([
    ['GBK-EUC-H', 'Adobe-GB1-UCS2', [0xd6, 0xd0, 0x41], '中A'],
    ['90ms-RKSJ-V', 'Adobe-Japan1-UCS2', [0x93, 0xfa, 0x96, 0x7b], '日本'],
    ['UniKS-UCS2-H', 'Adobe-Korea1-UCS2', [0xd5, 0x5c], '한'],
    ['ETen-B5-H', 'Adobe-CNS1-UCS2', [0xa4, 0xa4], '中'],
  ])('%s leads to text by way of %s', async (encoding, collection, bytes, text) => {
    await loadCMaps([encoding, collection]);
    // The encoding only leads from bytes to glyph numbers; the collection then turns these into
    // text.
    const cids = codes(namedCMap(encoding)!, bytes).map(code => namedCMap(encoding)!.lookup(code));
    expect(cids.map(cid => namedCMap(collection)!.lookup(cid as number)).join('')).toBe(text);
    expect(namedCMap(encoding)!.vertical).toBe(encoding.endsWith('V'));
  });
});

// "uni004" has too few digits, and 110000 is beyond the last code point, 10FFFF.
test.each([
  ['Omega', 'Ω'],
  ['Delta', '∆'],
  ['a.sc', 'a'],
  ['Asmall', 'A'],
  ['oneoldstyle', '1'],
  ['f_f_i', 'ffi'],
  ['uni20AC.alt', '€'],
  ['uni004', ''],
  ['u1F600', '😀'],
  ['u110000', ''],
  ['g123', ''],
])('the glyph %s stands for "%s"', (name, text) => {
  expect(glyphNameToUnicode(name)).toBe(text);
});
