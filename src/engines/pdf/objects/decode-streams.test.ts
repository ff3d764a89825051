/*
 * Feeds short pieces of PDF source through the lexer and parser, then checks the unpacked stream
 * data, the function results and the colors that come out. Streams are read through `decoded`,
 * other values go to `parsePdfFunction` or `parseColorSpace`. Both get null for the document, so
 * no case can rely on references or on an output profile. A failure can therefore also stem from
 * the lexer or parser.
 */
import { expect, test } from 'vitest';
import { colorConverter } from '../../paint/color';
import { DEVICE_SPACES, type PdfColorSpace, parseColorSpace } from './color-spaces';
import { parsePdfFunction } from './functions';
import { PdfLexer, textBytes } from './lexer';
import { PdfParser } from './parser';
import { ascii85Decode } from './stream-filters';
import type { PdfStream, PdfValue } from './values';

const parse = (text: string) => new PdfParser(new PdfLexer(textBytes(text))).getObj() as PdfValue;
const stream = (dict: string, data: string) => parse(`<< ${dict} >> stream\n${data}\nendstream`) as PdfStream;

// Unpacking stops at an image codec, so `/Unknown` behind `/DCT` doesn't throw. In the last case
// the rows use the filters Sub, Up, Paeth and Average. The final row starts with (0 + 71) / 2,
// rounded down to 35, plus 1, which gives 36 or `$`.
test.each([
  ['/Filter /AHx', '41 4 2 5>', 'ABP'],
  ['/Filter [/ASCIIHexDecode /RL]', '02 414243 FE 44 80 00>', 'ABCDDD'],
  ['/F /A85', '<~87cURDZ~>', 'Hello'],
  ['/Filter [/AHx /DCT /Unknown]', '41>', 'A'],
  ['/Filter /Crypt', 'A', 'A'],
  // Four rows of two bytes, each with another PNG filter, and an incomplete row.
  [
    '/Filter [/AHx /LZW] /DecodeParms [null << /Predictor 12 /Columns 2 >>]',
    // With 9 bits per code: 256, 1, 65, 1, 2, 2, 1, 4, 4, 1, 3, 1, 2, 3, 257.
    lzw([1, 65, 1, 2, 2, 1, 4, 4, 1, 3, 1, 2, 3]),
    'ABCCGH$8',
  ],
])('data behind the filters %s are unpacked', (dict, data, text) => {
  expect(stream(dict, data).decoded).toEqual(textBytes(text));
});

/** Returns 9-bit codes as hexadecimal digits. */
function lzw(bytes: number[]): string {
  // So few codes never fill the table far enough for 10-bit codes, so a fixed width of 9 is valid.
  const bits = [256, ...bytes, 257].map(code => code.toString(2).padStart(9, '0')).join('');
  // The 15 codes take 135 bits, so the last group has 7 bits and needs a zero on its right to keep
  // its value.
  return (bits.match(/.{1,8}/g) ?? [])
    .map(each => Number.parseInt(each.padEnd(8, '0'), 2).toString(16).padStart(2, '0'))
    .join('');
}

test('zeros are short in base 85, and unknown filters are told', () => {
  // Each `z` stands for four zero bytes and the incomplete group `!!` for one, which makes nine.
  expect(ascii85Decode(textBytes('zz!!~>'))).toEqual(new Uint8Array(9));
  expect(() => stream('/Filter /Own', 'A').decoded).toThrow('Unsupported stream filter Own');
});

const calculator = (program: string, inputs = '0 1') =>
  stream(`/FunctionType 4 /Domain [${inputs}] /Range [0 1]`, program);
const EXPONENTIAL = '/FunctionType 2 /Domain [-1 1] /N 2';

// At its bound, the stitched function already uses the second part, whose encoding turns 0.5 into
// 1. With two inputs, the samples are 0, 15, 0, 15 and the first input varies fastest, so the
// result is 0.25 whatever the second input is. The roll leaves 0 and 0.75, of which the single
// range keeps the top one.
test.each<[string, PdfValue, number[], number[]]>([
  ['an exponential one', parse(`<< ${EXPONENTIAL} /C0 [.25 0] /C1 [1 1] >>`), [-0.5], [0.25, 0]],
  [
    'a stitched one at its bound',
    parse(
      `<< /FunctionType 3 /Domain [0 1] /Bounds [.5] /Encode [0 1 1 0]
         /Functions [<< /FunctionType 2 /C0 [5] /C1 [6] >> << /FunctionType 2 /C0 [0] /C1 [1] >>] >>`,
    ),
    [0.5],
    [1],
  ],
  ['a sampled one', stream('/FunctionType 0 /Size [2] /Filter /AHx', '00FF>'), [0.5], [0.5]],
  [
    'a sampled one of two inputs',
    stream('/FunctionType 0 /Size [2 2] /Domain [0 1 0 1] /BitsPerSample 4 /Filter /AHx', '0F0F>'),
    [0.25, 0.7],
    [0.25],
  ],
  ['32 bits', stream('/FunctionType 0 /Size [1] /BitsPerSample 32 /Filter /AHx', 'FFFFFFFF>'), [0], [1]],
  ['a program', calculator('{ dup mul }'), [0.5], [0.25]],
  ['one with conditions', calculator('{ 2 copy gt { exch } if pop }', '0 1 0 1'), [0.75, 0.5], [0.5]],
  ['one that turns operands', calculator('{ 0 0 4 1 roll pop pop }', '0 1 0 1'), [0.75, 0.5], [0.75]],
  ['one that divides by zero', calculator('{ 0 div }'), [0.5], [0]],
  ['a list', parse(`[<< ${EXPONENTIAL} >> << ${EXPONENTIAL} /C0 [.5] >>]`), [0], [0, 0.5]],
])('%s is computed', (_, value, inputs, outputs) => {
  const found = parsePdfFunction(null, value)!(inputs);
  expect(found.length).toBe(outputs.length);
  for (const [i, output] of outputs.entries()) expect(found[i]).toBeCloseTo(output, 6);
});

test('functions that would take hours are none', () => {
  // Thirty inputs with two samples each would need 2 ** 30 grid points.
  const many = stream(`/FunctionType 0 /Size [${'2 '.repeat(30)}]`, 'x');
  const itself: PdfValue[] = [];
  // Following 50 references to itself at each level would grow exponentially even with a depth
  // limit.
  for (let i = 0; i < 50; i++) itself.push(itself);
  for (const value of [many, itself, calculator('no program')])
    expect(parsePdfFunction(null, value)).toBeNull();
  // Each `copy` doubles the stack, so 40 of them would ask for 2 ** 40 operands.
  const doubling = parsePdfFunction(
    null,
    calculator(`{ ${Array.from({ length: 40 }, (_, i) => `${2 ** i} copy`).join(' ')} }`),
  );
  expect(doubling!([1])).toEqual([1]);
});

const space = (text: string): PdfColorSpace => parseColorSpace(null, parse(text));
const TINT = '<< /FunctionType 2 /C0 [0 0 0 0] /C1 [0 .2 1 0] >>';

test('colors keep the inks that they stand for', () => {
  // The escapes `#C3#BC` are the UTF-8 bytes of one letter, so the name must be decoded as a
  // whole.
  const gold = space(`[/Separation /Gold#20Gr#C3#BCn /DeviceCMYK ${TINT}]`);
  const { r, g, b } = colorConverter.toRgb({ c: 0, m: 20, y: 100, k: 0 });
  const ink = {
    name: 'Gold Grün',
    cmyk: { c: 0, m: 20, y: 100, k: 0 },
    rgb: [r, g, b].map(channel => channel / 255),
  };
  expect(gold.toSpot!([0.5])).toEqual({ ink, tint: 0.5 });
  // A tint of a spot ink has no process inks of its own, although `ink.cmyk` holds a replacement
  // for the full ink.
  expect(gold.toCmyk!([0.5])).toBeNull();
  expect(space('[/Separation /Black /DeviceGray null]').toCmyk!([0.4])).toEqual({ c: 0, m: 0, y: 0, k: 40 });
  // The number of names decides the kind, not the family in the file.
  const one = space(`[/DeviceN [/Gold] /DeviceCMYK ${TINT}]`);
  expect(one).toMatchObject({ kind: 'separation', spotNames: ['Gold'] });
  const mixed = space('[/DeviceN [/Cyan /Gold] /DeviceCMYK null]');
  expect(mixed.toCmyk!([0.5, 0])).toEqual({ c: 50, m: 0, y: 0, k: 0 });
  expect(mixed.toSpot!([0, 0.3])).toMatchObject({ ink: { name: 'Gold' }, tint: 0.3 });
  // Gold at 0.1 rules out plain process inks, and two inks in use rule out a single spot ink.
  expect([mixed.toCmyk!([0.5, 0.1]), mixed.toSpot!([0.5, 0.1])]).toEqual([null, null]);
  const palette = space('[/Indexed /DeviceCMYK 1 <00000000 FF000000>]');
  expect(palette.toCmyk!([1])).toEqual({ c: 100, m: 0, y: 0, k: 0 });
  expect(space('/DeviceCMYK').toCmyk!([0, 0, 0, 1])).toEqual({ c: 0, m: 0, y: 0, k: 100 });
});

test('damaged spaces are plain ones', () => {
  // Index 1.6 rounds to 2 and is then limited to the last index, 1, as is 7.
  const palette = space('[/Indexed /DeviceRGB 1 <FF00000000FF>]');
  expect([0, 1.6, 7].map(index => palette.toRGB([index]))).toEqual([
    [1, 0, 0],
    [0, 0, 1],
    [0, 0, 1],
  ]);
  // The last index is limited to 255, and index 0 counts too.
  expect(space('[/Indexed /DeviceGray 300 ()]').table!.length).toBe(256);
  expect(space('[/Separation /All /DeviceGray null]').toRGB([0.25])).toEqual([0.75, 0.75, 0.75]);
  // A dictionary without a stream holds no profile, so `N` alone selects the device space.
  expect(space('[/ICCBased << /N 4 >>]')).toBe(DEVICE_SPACES.cmyk);
  expect(space('[/Unknown]')).toBe(DEVICE_SPACES.gray);
  // The base of this palette is the palette itself. Parsing ends when the nesting exceeds its
  // maximum and gray becomes the innermost base.
  const itself: PdfValue[] = [parse('/Indexed')];
  itself.push(itself, 1, 'x');
  expect(parseColorSpace(null, itself).kind).toBe('indexed');
});
