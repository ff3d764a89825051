/*
 * Checks the outlines read from CFF, Type 1 and TrueType fonts, mostly with font data built byte
 * by byte in the tests. Small helpers encode numbers, operators and tables, the readers turn the
 * bytes into pen commands, and `draw` writes these as path data to compare. One CFF font comes
 * from opentype.js instead, so that the reader also meets data that these helpers did not shape.
 * Broken or endless input has to end in an error or in an empty result.
 */
import { describe, expect, test } from 'vitest';
import { textBytes } from '../objects/lexer';
import { PdfDict, PdfName, PdfStream } from '../objects/values';
import { type GlyphCommand, GlyphPen, GlyphWork } from './glyph-pen';
import { SimpleFont } from './simple-font';
import { SfntFont } from './truetype';
import { readType1 } from './type1';
import { drawType2 } from './type2-charstring';

/** Returns an outline as SVG path data. */
const draw = (path: readonly GlyphCommand[]) => path.map(command => command.join(' ')).join(' ');
/** Returns a charstring. Numbers have to be small; operators are strings. */
const program = (...items: (number | string)[]) =>
  Uint8Array.from(
    items.flatMap(item => (typeof item === 'number' ? [item + 139] : item.split(' ').map(Number))),
  );

/**
 * Operators are strings of decimal bytes, which `program` copies as they are, whereas it adds 139
 * to numbers.
 */
const [RMOVETO, HMOVETO, RLINETO, HLINETO, ENDCHAR] = ['21', '22', '5', '6', '14'];

describe('charstrings of CFF fonts', () => {
  // With so few subroutines, the number in a call is the index minus 107, so -107 calls this one.
  // It finds the 5 that the caller left on the stack and draws a line by 5 10.
  const locals = [program(10, RLINETO, '11')];

  test.each<[string, Uint8Array, string]>([
    [
      'lines',
      program(1, 2, RMOVETO, 3, 4, RLINETO, 5, 6, 7, HLINETO, ENDCHAR),
      'M 1 2 L 4 6 L 9 6 L 9 12 L 16 12 Z',
    ],
    ['a width before the first numbers', program(50, 9, HMOVETO, 1, 1, RLINETO, ENDCHAR), 'M 9 0 L 10 1 Z'],
    [
      'hints and their masks',
      program(50, 1, 2, '1', 3, 4, '19 14', 5, HMOVETO, 1, 1, RLINETO),
      'M 5 0 L 6 1 Z',
    ],
    ['leaning curves', program(0, HMOVETO, 9, 1, 2, 3, 4, '27'), 'M 0 0 C 1 9 3 12 7 12 Z'],
    ['turning curves', program(0, HMOVETO, 1, 2, 3, 4, 5, '31'), 'M 0 0 C 1 0 3 3 8 7 Z'],
    [
      'flat curves',
      program(0, HMOVETO, 1, 2, 3, 4, 5, 6, 7, '12 34'),
      'M 0 0 C 1 0 3 3 7 3 C 12 3 18 0 25 0 Z',
    ],
    ['subroutines', program(0, HMOVETO, 5, -107, '10', 1, 1, RLINETO), 'M 0 0 L 5 10 L 6 11 Z'],
    ['sums', program(6, 3, '12 12', 4, '12 10', HMOVETO, 1, 1, RLINETO), 'M 6 0 L 7 1 Z'],
    ['accents', program(7, 8, 65, 1, ENDCHAR), '65 at 0 0, 1 at 7 8'],
  ])('draw %s', (_, charstring, expected) => {
    const pen = new GlyphPen();
    const accents: string[] = [];
    const drawCode = (code: number, dx: number, dy: number) => accents.push(`${code} at ${dx} ${dy}`);
    drawType2(charstring, { pen, work: new GlyphWork(), globals: [], locals, drawCode });
    // The row with accents draws no path itself, so its empty outline makes way for the calls of
    // `drawCode`.
    expect(draw(pen.commands) || accents.join(', ')).toBe(expected);
  });

  test('end, however often subroutines call each other', () => {
    // -106 is index 1, which is this same program, so it calls itself without end.
    const twice = program(-106, '10', -106, '10');
    // Each subroutine calls the next one four times. The nesting stays shallow, but the last of
    // the ten would run 4 ** 9 = 262,144 times, so a limit on depth alone would not stop it.
    const calls = Array.from({ length: 10 }, (_, i) =>
      program(...[0, 1, 2, 3].flatMap(() => [i - 106, '10'])),
    );
    const context = { pen: new GlyphPen(), globals: [], drawCode() {} };
    expect(() => drawType2(twice, { ...context, work: new GlyphWork(), locals: [twice, twice] })).toThrow(
      'depth',
    );
    const work = new GlyphWork();
    expect(() => drawType2(program(-107, '10'), { ...context, work, locals: calls })).toThrow('too long');
  });
});

test('CFF fonts that another program has written have its glyphs under their names', async () => {
  const library = (await import('opentype.js')) as unknown as Record<
    'Path' | 'Glyph' | 'Font',
    new (
      options?: object,
    ) => { commands: object[]; toArrayBuffer(): ArrayBuffer }
  >;
  const path = new library.Path();
  path.commands.push({ type: 'M', x: 10, y: 20 }, { type: 'L', x: 300, y: 20 });
  path.commands.push({ type: 'C', x1: 310, y1: 30, x2: 320, y2: 400, x: 10, y: 500 }, { type: 'Z' });
  const names = ['.notdef', 'A', 'Adieresis', 'myGlyph'];
  // Only .notdef stays empty. The code points start at 64, which gives "A" its usual 65.
  const glyphs = names.map(
    (name, i) =>
      new library.Glyph({ name, unicode: 64 + i, advanceWidth: 500, path: i ? path : new library.Path() }),
  );
  const metrics = { unitsPerEm: 1000, ascender: 800, descender: -200 };
  const font = new library.Font({ familyName: 'Test', styleName: 'Regular', ...metrics, glyphs });
  const { cff, cmaps } = new SfntFont(new Uint8Array(font.toArrayBuffer()));
  expect(names.map(name => cff!.nameToGid.get(name))).toEqual([0, 1, 2, 3]);
  expect([cff!.glyphName(3), cff!.matrix[0], cff!.isCID, cmaps.get('3,1')!(65)]).toEqual([
    'myGlyph',
    0.001,
    false,
    1,
  ]);
  expect(draw(cff!.glyphPath(2))).toBe('M 10 20 L 300 20 C 310 30 320 400 10 500 Z');
  // The font has four glyphs; a number beyond them gives an empty outline, not an error.
  expect(cff!.glyphPath(9)).toEqual([]);
});

describe('Type 1 fonts', () => {
  // The cipher of Type 1 fonts: each encrypted byte changes the key for the next one, and the mask
  // keeps the key at 16 bits.
  const encrypt = (clear: Uint8Array, key: number) => {
    let r = key;
    return clear.map(byte => {
      const cipher = byte ^ (r >> 8);
      r = ((cipher + r) * 52_845 + 22_719) & 0xffff;
      return cipher;
    });
  };
  // One character per byte, so that the length of such a string is also the number of bytes.
  const text = (bytes: Uint8Array) => String.fromCharCode(...bytes);
  const entry = (name: string, code: Uint8Array) => {
    // Four bytes of padding come first, which the reader has to drop. The stated length includes
    // them.
    const secret = text(encrypt(Uint8Array.of(0, 0, 0, 0, ...code), 4330));
    return `${name} ${secret.length} RD ${secret} ND\n`;
  };
  const clear =
    '%!PS\n/FontMatrix [0.002 0 0 0.002 0 0] def\n/Encoding 256 array\ndup 7 /A put\ncurrentfile eexec\n';
  /** A letter, an accent, both combined, and two flat curves that may be a line. */
  const secret = [
    '/Subrs 2 array\n',
    entry('dup 0', program(3, 0, '12 16', '12 17', '12 17', '12 33', '11')),
    entry('dup 1', program(0, 1, '12 16', '11')),
    '/CharStrings 4 dict dup begin\n',
    entry('/A', program(2, 60, '13', 1, HMOVETO, 3, 4, RLINETO, '9', ENDCHAR)),
    entry('/acute', program(1, 60, '13', 5, '4', 6, HLINETO, '9', ENDCHAR)),
    entry('/Aacute', program(1, 60, '13', 1, 10, 20, 65, '247 86', '12 6')),
    entry(
      '/flex',
      program(
        0,
        60,
        '13',
        0,
        RMOVETO,
        1,
        '10',
        5,
        0,
        RMOVETO,
        -4,
        1,
        RMOVETO,
        2,
        1,
        RMOVETO,
        2,
        0,
        RMOVETO,
        2,
        0,
        RMOVETO,
        2,
        -1,
        RMOVETO,
        1,
        -1,
        RMOVETO,
        50,
        10,
        0,
        0,
        '10',
        1,
        1,
        RLINETO,
        ENDCHAR,
      ),
    ),
  ].join('');
  // The whole part is encrypted again with a different key, after another four bytes of padding,
  // so charstrings have to be decrypted twice.
  const hidden = encrypt(Uint8Array.of(1, 2, 3, 4, ...textBytes(secret)), 55_665);

  // The hexadecimal form has a line break after every 60 digits, which must not count as data.
  test.each<[string, Uint8Array]>([
    ['binary', hidden],
    ['hexadecimal', textBytes(Buffer.from(hidden).toString('hex').replace(/.{60}/g, '$&\n'))],
  ])('are read in %s form', (_, data) => {
    const font = readType1(Uint8Array.of(...textBytes(clear), ...data));
    expect([font.matrix[0], font.encoding.get(7), font.has('A')]).toEqual([0.002, 'A', true]);
    // The outline starts at the side bearing of 2 plus the move by 1.
    expect(draw(font.glyphPath('A'))).toBe('M 3 0 L 6 4 Z');
    // The bytes 247 86 encode 194, the accent's code in the standard encoding. Its outline starts
    // at 1 5 and is moved by 10 20.
    expect(draw(font.glyphPath('Aacute'))).toBe('M 3 0 L 6 4 Z M 11 25 L 17 25 Z');
    // The first move inside the flex only leads to a reference point, 5 0. The next one, by -4 1,
    // starts from there and gives the first control point, 1 1.
    expect(draw(font.glyphPath('flex'))).toBe('M 0 0 C 1 1 3 2 5 2 C 7 2 9 1 10 0 L 11 1 Z');
    expect(font.glyphPath('nothing')).toEqual([]);
    // This length ends just after the "d" of "dup 7 /A put", so the encoding is only complete if
    // the reader looks further than the file says.
    const misled = readType1(Uint8Array.of(...textBytes(clear), ...data), { length1: clear.length - 30 });
    expect([misled.encoding.get(7), draw(misled.glyphPath('A'))]).toEqual(['A', 'M 3 0 L 6 4 Z']);
  });
});

describe('TrueType fonts', () => {
  const u16 = (...values: number[]) => values.flatMap(value => [(value >> 8) & 255, value & 255]);
  const u32 = (value: number) => u16(value >>> 16, value & 0xffff);
  /**
   * A triangle, a drop without a point on its outline, a glyph with two triangles, and one whose contours are
   * out of order.
   */
  const triangle = [...u16(1, 0, 0, 0, 0, 2, 0), 0x37, 0x37, 0x37, 0, 10, 0, 0, 0, 10];
  // No flag has bit 1, which marks points on the outline, so the starting point has to be derived
  // from its neighbours.
  const round = [...u16(1, 0, 0, 0, 0, 3, 0), 0x36, 0x36, 0x26, 0x36, 0, 8, 8, 0, 0, 0, 8, 0];
  // The second part is moved by 100 5 and scaled by 0x2000, which is 0.5 with 14 fractional bits:
  // the side of 10 becomes 5.
  const both = [...u16(-1, 0, 0, 0, 0), ...u16(0x20 | 3, 0, 0, 0), ...u16(8 | 3, 0, 100, 5, 0x2000)];
  const back = [...u16(3, 0, 0, 0, 0, 2, 0, 2, 0), ...triangle.slice(14)];
  // The short form of `loca` stores half of each offset, so glyphs need an even length.
  const glyphs = [triangle, round, both, back].map(glyph => (glyph.length % 2 ? [...glyph, 0] : glyph));
  const offsets = [0];
  for (const glyph of glyphs) offsets.push(offsets.at(-1)! + glyph.length / 2);
  // Codes 65 to 67 have a delta of -65 and lead to glyphs 0 to 2. The segment for 0xffff ends the
  // list.
  const segments = [...u16(4, 0, 0, 4, 0, 0, 0), ...u16(67, 0xffff, 0, 65, 0xffff), ...u16(-65, 1, 0, 0)];
  const tables = {
    cmap: [...u16(0, 1, 0, 3), ...u32(12), ...segments],
    glyf: glyphs.flat(),
    head: [...Array(18).fill(0), ...u16(2000), ...Array(34).fill(0)],
    loca: u16(...offsets),
    maxp: u16(0, 0, 4),
  };
  // The data follows the header of 12 bytes and five records of 16 bytes each.
  let at = 12 + 16 * 5;
  const records = Object.entries(tables).flatMap(([tag, data]) => {
    at += data.length;
    return [...textBytes(tag), ...u32(0), ...u32(at - data.length), ...u32(data.length)];
  });
  const bytes = Uint8Array.of(
    ...u32(0x10000),
    ...u16(5, 0, 0, 0),
    ...records,
    ...Object.values(tables).flat(),
  );

  test('have outlines, some of them made of others', () => {
    const font = new SfntFont(bytes);
    expect([font.unitsPerEm, font.numGlyphs]).toEqual([2000, 4]);
    // 65 leads to glyph 0, which counts as missing just like a code outside the segments.
    expect([64, 65, 67, 0xffff].map(code => font.cmap(0, 3)!(code))).toEqual([
      undefined,
      undefined,
      2,
      undefined,
    ]);
    expect(draw(font.glyphPath(0))).toBe('M 0 0 L 10 0 L 10 10 Z');
    expect(draw(font.glyphPath(2))).toBe('M 0 0 L 10 0 L 10 10 Z M 100 5 L 105 5 L 105 10 Z');
    expect(
      font
        .glyphPath(1)
        .map(([kind]) => kind)
        .join(''),
    ).toBe('MCCCCZ');
  });

  // The name "g9" tells no letter, but ToUnicode gives "C", code 67, which the font's own table
  // maps to glyph 2 with its two triangles.
  test('are asked for the text of a letter whose name says nothing', () => {
    const dict = new PdfDict();
    const descriptor = new PdfDict();
    descriptor.set('FontFile2', new PdfStream(new PdfDict(), bytes));
    const encoding = new PdfDict();
    encoding.set('Differences', [1, PdfName.get('g9')]);
    dict.set('FontDescriptor', descriptor);
    dict.set('Encoding', encoding);
    dict.set('ToUnicode', new PdfStream(new PdfDict(), textBytes('1 beginbfchar <01> <0043> endbfchar')));
    const font = new SimpleFont(dict);
    expect(
      font
        .glyphOutline(font.decode('\x01')[0])!
        .map(([kind]) => kind)
        .join(''),
    ).toBe('MLLZMLLZ');
  });

  test('that were cut off have what is left', () => {
    // This removes all six bytes of `maxp`, which hold the glyph count, and the last offset of
    // `loca`.
    const font = new SfntFont(bytes.subarray(0, bytes.length - 8));
    expect(font.numGlyphs).toBe(0);
    expect(() => new SfntFont(bytes.subarray(0, 3))).toThrow();
  });
});
