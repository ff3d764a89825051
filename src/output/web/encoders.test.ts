/*
 * Checks the palette encoders in three ways: exact bytes of tiny files, a GIF round trip through a
 * small decoder, and the palettes and indices chosen for given pixels. The decoder, readGif,
 * shares no code with encodeGif, so a mistake in the encoder isn't mirrored by the check.
 */
import { expect, test, vi } from 'vitest';
import { encodePng8 } from '../../base/encode-png';
import type { PaletteColor } from '../../base/raster-image';
import { choosePalette } from './choose-palette';
import { encodeGif, interlaceRows } from './encode-gif';
import { medianCut } from './median-cut';
import { flattenPixels, indicesToRgba, type ReductionOptions, reducePixels } from './reduce-colors';

const black: PaletteColor = [0, 0, 0];
const white: PaletteColor = [255, 255, 255];
const red: PaletteColor = [255, 0, 0];
const blue: PaletteColor = [0, 0, 255];

const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString('hex');
const pixels = (...colors: (readonly number[])[]) =>
  Uint8ClampedArray.from(colors.flatMap(([r, g, b, a = 255]) => [r, g, b, a]));

test('small pictures are known files', async () => {
  const dot = { palette: [black, white], indices: Uint8Array.of(0), transparent: -1 };
  expect(hex(encodeGif(1, 1, dot))).toBe(
    '47494638396101000100800000000000ffffff2c00000000010001000002024401003b',
  );
  const line = { palette: [black, white, red], indices: Uint8Array.of(0, 1), transparent: 2 };
  expect(hex(encodeGif(2, 1, line))).toBe(
    '47494638396102000100910000000000ffffffff000000000021f90401000002002c00000000020001000002' + '02440a003b',
  );
  // Takes the compressor away while the PNG is encoded, so the expected bytes can't depend on how
  // a platform compresses.
  vi.stubGlobal('CompressionStream', undefined);
  expect(hex(await encodePng8(1, 1, dot))).toBe(
    '89504e470d0a1a0a0000000d494844520000000100000001080300000028cb34bb' +
      '00000006504c5445000000ffffffa5d99fdd0000000d494441547801010200fdff000000020001' +
      '7e050dd20000000049454e44ae426082',
  );
  vi.unstubAllGlobals();
  const clear = { palette: Array(5).fill(red), indices: Uint8Array.of(2), transparent: 2 };
  expect(hex(await encodePng8(1, 1, clear))).toContain('0000000374524e53ffff00');
});

test('long pictures are read back from their GIF file', () => {
  const indices = Uint8Array.from(
    { length: 300 * 200 },
    (_, i) => (Math.imul(i + 1, 0x9e3779b1) >>> 20) & 255,
  );
  const palette = Array.from({ length: 256 }, (_, i): PaletteColor => [i, 0, 0]);
  expect(readGif(encodeGif(300, 200, { palette, indices, transparent: -1 }))).toEqual(indices);
  // GIF stores every 8th row from 0, every 8th from 4, every 4th from 2, then the odd rows. Five
  // rows give 0, 4, 2, then 1 and 3.
  expect(interlaceRows(5)).toEqual([0, 4, 2, 1, 3]);
});

test.each<[string, Parameters<typeof choosePalette>[1], (readonly number[])[], PaletteColor[]]>([
  ['few colors as they are', { colors: 128 }, [white, red, white, blue], [white, red, blue]],
  ['black and white', { colors: 256, method: 'bw' }, [red], [black, white]],
  ['grays', { colors: 1, method: 'grayscale' }, [red], [black, white]],
  ['those that old screens show', { colors: 32, method: 'web' }, [[250, 10, 0], red, blue], [red, blue]],
  ['nothing for nothing', {}, [[0, 0, 0, 0]], []],
])('a palette has %s', (_, options, colors, palette) => {
  expect(choosePalette(flattenPixels(pixels(...colors)), options)).toEqual(palette);
});

test('many colors are parted where they differ most', () => {
  // Channels are cut to five bits and restored to the middle of their step: 255 becomes 31, then 8
  // * 31 + 4 = 252, and 0 becomes 4. Red and blue differ equally, so the first channel decides the
  // order and blue, with less red, comes first.
  expect(medianCut(flattenPixels(pixels(red, blue)), 2)).toEqual([
    [4, 4, 252],
    [252, 4, 4],
  ]);
});

test('opacity becomes a hole or the matte', () => {
  const rgba = pixels([0, 0, 0, 127], [0, 0, 0, 128]);
  const flat = (options: Parameters<typeof flattenPixels>[1]) => {
    const { rgb, clear } = flattenPixels(rgba, options);
    // Lists the clear flags of both pixels, then their red values. An opacity of 127 is clear and
    // 128 is not. Black at 128 over white gives 255 - 128 = 127.
    return [...clear, rgb[0], rgb[3]];
  };
  expect(flat({ transparency: true })).toEqual([1, 0, 0, 127]);
  expect(flat({ transparency: true, matte: null })).toEqual([1, 0, 0, 0]);
  expect(flat({ transparency: false, matte: null })).toEqual([0, 0, 128, 127]);
});

test('a picture keeps its clear pixels, its brightness and the limit of 256 colors', () => {
  const options: ReductionOptions = {
    colors: 256,
    method: 'adaptive',
    dither: 0,
    transparency: true,
    matte: null,
  };
  const many = pixels(
    [0, 0, 0, 0],
    ...Array.from({ length: 999 }, (_, i) => [i % 250, i >> 2, (7 * i) % 256]),
  );
  const reduced = reducePixels(many, 100, 10, options);
  // The clear pixel takes the last of the 256 entries, so 255 remain for the other colors.
  expect([reduced.palette.length, reduced.transparent, reduced.indices[0]]).toEqual([256, 255, 255]);
  expect(indicesToRgba(reduced)[3]).toBe(0);
  const gray = pixels(...Array.from({ length: 1024 }, () => [64, 64, 64]));
  const dithered = reducePixels(gray, 32, 32, { ...options, method: 'bw', dither: 1 });
  // White has index 1, so the sum counts white pixels: 1024 * 64 / 255 is about 257. A precision
  // of -1 accepts a difference below 5.
  expect(dithered.indices.reduce((sum, index) => sum + index, 0)).toBeCloseTo(256, -1);
});

/** Decodes a GIF file without interlacing. */
function readGif(bytes: Uint8Array): Uint8Array {
  // Skips the 13-byte header, the color table and the 10-byte image descriptor: 13 + 768 + 10 =
  // 791 for 256 colors. This requires that no extension block precedes the image, hence a picture
  // without transparency.
  let at = 13 + 3 * (2 << (bytes[10] & 7)) + 10;
  const codeSize = bytes[at++];
  const data: number[] = [];
  for (; bytes[at]; at += bytes[at] + 1) data.push(...bytes.subarray(at + 1, at + 1 + bytes[at]));
  const clear = 1 << codeSize;
  const result: number[] = [];
  let table: number[][] = [];
  let [width, position, last] = [codeSize + 1, 0, [] as number[]];
  for (;;) {
    let code = 0;
    for (let bit = 0; bit < width; bit++, position++)
      code |= ((data[position >> 3] >> (position & 7)) & 1) << bit;
    if (code === clear + 1) return Uint8Array.from(result);
    if (code === clear) {
      table = Array.from({ length: clear + 2 }, (_, i) => [i]);
      [width, last] = [codeSize + 1, []];
      continue;
    }
    // The decoder's table lags one entry behind the encoder's, so a code can refer to the entry
    // about to be added. That entry is the last one followed by its own first value.
    const entry = table[code] ?? [...last, last[0]];
    if (last.length && table.length < 4096) table.push([...last, entry[0]]);
    // Codes grow to 10 bits once the table has 512 entries, and stay at 12 bits when it is full.
    if (table.length === 1 << width && width < 12) width++;
    result.push(...entry);
    last = entry;
  }
}
