/*
 * Checks how TIFF, BMP and PSD files are read and how TIFF and PNG files are written. Most inputs
 * are built byte by byte with `numbers`, which the builders `tiff`, `bmp` and `psd` share, so that
 * each case can damage or change a single field. The results are compared as RGBA values that
 * `pixel` takes from the decoded picture. Other TIFF cases write a picture and read it back, and
 * the PNG cases look at fixed offsets in the written file.
 */
import { describe, expect, test } from 'vitest';
import { joinBytes } from '../../base/bytes';
import { rgbaToPng } from '../../base/encode-png';
import type { RasterImage } from '../../base/raster-image';
import { decodeDib, readBmp } from './read-bmp';
import { decodePsd } from './read-psd';
import { readTiff } from './read-tiff';
import { type TiffOptions, writeTiff } from './write-tiff';

const pixel = ({ data, width }: RasterImage, x: number, y = 0) => [
  ...data.slice(4 * (y * width + x), 4 * (y * width + x) + 4),
];

function picture(width: number, height: number, color: (x: number, y: number) => number[]): RasterImage {
  const data = new Uint8ClampedArray(4 * width * height);
  // The array clamps its values: a color of 299 is stored as 255 and doesn't wrap around.
  for (let i = 0; i < width * height; i++) data.set(color(i % width, Math.floor(i / width)), 4 * i);
  return { width, height, data };
}

/** Returns the bytes of numbers with these sizes, little-endian unless `isBig`. */
function numbers(isBig: boolean, ...values: [size: number, value: number][]): Uint8Array {
  return Uint8Array.from(
    values.flatMap(([size, value]) => {
      // Divides instead of shifting, because shifts wrap at 32 bits and some fields have 8 bytes.
      // Rounding down also gives negative numbers their two's complement: -2 in four bytes is 254,
      // 255, 255, 255.
      const bytes = Array.from({ length: size }, (_, i) => Math.floor(value / 256 ** i) & 255);
      return isBig ? bytes.reverse() : bytes;
    }),
  );
}

/** Returns a TIFF file with one strip. All tags have long numbers; lists follow the pixels. */
function tiff(pixels: number[], tags: Record<number, number | number[]>, isBig = false): Uint8Array {
  // The pixels follow the header of 8 bytes. A case can replace both values, for example to
  // describe several planes.
  const all = { 273: 8, 279: pixels.length, ...tags };
  const lists: Uint8Array[] = [];
  let at = 8 + pixels.length;
  // Number keys are listed in ascending order, which is the order that TIFF requires for its tags.
  const entries = Object.entries(all).map(([tag, value]) => {
    const values = [value].flat();
    const list = numbers(isBig, ...values.map((each): [number, number] => [4, each]));
    // A single value stands in the entry itself. A list is stored elsewhere, and the entry has its
    // offset, which must be taken before `at` moves past the list.
    const inside = values.length === 1 ? values[0] : at;
    if (values.length > 1) {
      lists.push(list);
      at += list.length;
    }
    return numbers(isBig, [2, Number(tag)], [2, 4], [4, values.length], [4, inside]);
  });
  // `at` now points behind the pixels and all lists, which is where the directory begins.
  return joinBytes([
    Uint8Array.from(isBig ? [77, 77, 0, 42] : [73, 73, 42, 0]),
    numbers(isBig, [4, at]),
    Uint8Array.from(pixels),
    ...lists,
    numbers(isBig, [2, entries.length]),
    ...entries,
    numbers(isBig, [4, 0]),
  ]);
}

describe('TIFF files', () => {
  const colorful = picture(300, 90, (x, y) => [x, (x * y) & 255, 255 - y, x % 7 ? 255 : 80]);

  test.each<TiffOptions>([
    { compression: 'lzw', alpha: true },
    { compression: 'deflate', alpha: true, byteOrder: 'MM' },
    { compression: 'none', alpha: true, ppi: 150 },
  ])('keep every pixel: %o', async options => {
    const read = readTiff(await writeTiff(colorful, options));
    // A file written without a resolution is expected to read as 72 ppi.
    expect(read).toMatchObject({ width: 300, height: 90, ppi: options.ppi ?? 72 });
    // Compares the whole buffers, so the data of the picture that was read must fill its buffer
    // exactly.
    expect(Buffer.from(read.data.buffer).equals(Buffer.from(colorful.data.buffer))).toBe(true);
  });

  test('without opacity show the picture on white, also in inks and grays', async () => {
    // On white, the empty channels become 255 - 128 = 127 while red stays 255. As a gray, this is
    // 0.299 × 255 + 0.701 × 127, about 165. With inks, the picture is flattened even though
    // `alpha` is set.
    const half = picture(1, 1, () => [255, 0, 0, 128]);
    const read = async (options: TiffOptions) => pixel(readTiff(await writeTiff(half, options)), 0);
    expect(await read({})).toEqual([255, 127, 127, 255]);
    expect(await read({ mode: 'cmyk', alpha: true })).toEqual([255, 127, 127, 255]);
    expect(await read({ mode: 'gray' })).toEqual([165, 165, 165, 255]);
  });

  // Three gray pixels in one row, with 8 bits each and 0 as black. The cases below override single
  // tags.
  const gray = { 256: 3, 257: 1, 258: 8, 262: 1 };
  // In the bit cases, the three pixels are the top bits 0, 1, 0 or, with the order reversed, the
  // lowest three. In the run lengths, 255 repeats 9 twice and 0 copies the single 7. The case with
  // opacity divides the colors by it: 64 × 255 / 128 is about 128. The planes hold the reds 1 and
  // 2, then the greens, then the blues.
  test.each<[name: string, pixels: number[], tags: Record<number, number | number[]>, first: number[][]]>([
    ['white is 0', [0b01000000], { ...gray, 258: 1, 262: 0 }, [[255], [0], [255]]],
    ['lowest bit first', [0b00000010], { ...gray, 258: 1, 266: 2 }, [[0], [255], [0]]],
    ['run lengths', [255, 9, 0, 7], { ...gray, 259: 32773 }, [[9], [9], [7]]],
    ['cut off', [50], gray, [[50], [0], [0]]],
    ['no rows in a strip', [1, 2, 3], { ...gray, 278: 0 }, [[1], [2], [3]]],
    ['damaged deflate data', [255, 255, 255], { ...gray, 259: 8 }, [[0], [0], [0]]],
    [
      'multiplied by opacity',
      [128, 64, 0, 128],
      { 256: 1, 257: 1, 258: 8, 262: 2, 277: 4, 338: 1 },
      [[255, 128, 0, 128]],
    ],
    [
      'one plane for each color',
      [1, 2, 3, 4, 5, 6],
      { 256: 2, 257: 1, 258: 8, 262: 2, 277: 3, 284: 2, 273: [8, 10, 12], 279: [2, 2, 2] },
      [
        [1, 3, 5, 255],
        [2, 4, 6, 255],
      ],
    ],
    ['turned', [1, 2, 3], { ...gray, 274: 8 }, [[3], [2], [1]]],
    ['Lab with signed tones', [136, 81, 70], { 256: 1, 257: 1, 258: 8, 262: 8, 277: 3 }, [[252, 0, 0]]],
    ['Lab as profiles have it', [136, 209, 198], { 256: 1, 257: 1, 258: 8, 262: 9, 277: 3 }, [[252, 0, 0]]],
  ])('are read: %s', (_, pixels, tags, colors) => {
    const read = readTiff(tiff(pixels, tags));
    // Counts along the rows. The turned picture is 1 wide and 3 high, so there the same formula
    // goes down the column.
    const shown = colors.map((_, i) => pixel(read, i % read.width, Math.floor(i / read.width)));
    // A single number stands for an opaque gray: `[9]` means 9, 9, 9, 255.
    expect(shown).toEqual(colors.map(([r, g = r, b = r, a = 255]) => [r, g, b, a]));
  });

  test('with differences of 16 bits wrap around', () => {
    // The high byte comes first, which matches the big-endian file below.
    const stored = [1000, 24, 65000].flatMap(value => [value >> 8, value & 255]);
    const read = readTiff(tiff(stored, { ...gray, 258: 16, 317: 2 }, true));
    // Each value is added to the one before: 1000 + 24 = 1024, and 1024 + 65000 = 66024, which
    // wraps to 488. Dividing by 257 maps 65535 to 255.
    expect([0, 1, 2].map(x => pixel(read, x)[0])).toEqual([1000, 1024, 488].map(v => Math.round(v / 257)));
  });

  test('that ask for too much are refused at once', () => {
    // These sizes have to be refused from the tags alone, since the file has a single byte of
    // pixels. The second and third cases name huge tiles for a small picture.
    expect(() => readTiff(tiff([0], { ...gray, 256: 60_000, 257: 60_000 }))).toThrow('too large');
    expect(() => readTiff(tiff([0], { ...gray, 322: 2 ** 31, 323: 2 ** 31 }))).toThrow('too large');
    expect(() => readTiff(tiff([0], { ...gray, 277: 65_535, 284: 2, 322: 9e4, 323: 9e4 }))).toThrow(
      'too large',
    );
    // 81 million pixels pass the limit on size, but one stored byte can't hold them, so the
    // message is a different one.
    expect(() => readTiff(tiff([0], { ...gray, 256: 9000, 257: 9000 }))).toThrow('This image is damaged');
    expect(() => readTiff(tiff([0], { ...gray, 259: 7 }))).toThrow('JPEG-compressed TIFF');
    expect(() => readTiff(tiff([0], { ...gray, 259: 5_000 }))).toThrow(
      'This TIFF compression is not supported.',
    );
  });
});

describe('bitmaps', () => {
  interface Header {
    size?: number;
    bits: number;
    compression?: number;
    colors?: number;
  }
  const bmp = (width: number, height: number, header: Header, ...rest: number[][]): Uint8Array => {
    const { bits, compression = 0, colors = 0 } = header;
    const tail = Uint8Array.from(rest.flat());
    // The last list is the pixels; those before it are a palette or masks. They follow headers of
    // 14 and 40 bytes, so a palette of 8 bytes puts the pixels at 62.
    const pixels = 54 + rest.slice(0, -1).flat().length;
    return joinBytes([
      Uint8Array.of(66, 77),
      numbers(false, [4, 54 + tail.length], [4, 0], [4, pixels]),
      numbers(false, [4, 40], [4, width], [4, height], [2, 1], [2, bits], [4, compression]),
      numbers(false, [4, 0], [4, 11811], [4, 11811], [4, colors], [4, 0]),
      tail,
    ]);
  };
  // Two colors, each as blue, green, red and an unused byte: 0 is red and 1 is green.
  const palette = [0, 0, 255, 0, 0, 255, 0, 0];

  test('begin with the last row, unless their height is negative', () => {
    // Three pixels take 9 bytes, and each row is padded to a multiple of 4, here 12.
    const rows = [[1, 2, 3, 0, 0, 0, 0, 0, 0, 0, 0, 0], new Array(12).fill(9)];
    expect(pixel(readBmp(bmp(3, 2, { bits: 24 }, rows.flat())), 0, 1)).toEqual([3, 2, 1, 255]);
    const down = readBmp(bmp(3, -2, { bits: 24 }, rows.flat()));
    // The header has 11811 pixels per meter, which is 299.9994 per inch.
    expect([pixel(down, 0), down.ppi?.toFixed(1)]).toEqual([[3, 2, 1, 255], '300.0']);
  });

  test('have an opacity only where some pixel has one', () => {
    // If the fourth byte is 0 everywhere, it counts as unused and the picture is opaque. A single
    // 9 makes the zeros real transparency.
    expect(pixel(readBmp(bmp(1, 1, { bits: 32 }, [1, 2, 3, 0])), 0)).toEqual([3, 2, 1, 255]);
    const mixed = readBmp(bmp(2, 1, { bits: 32 }, [1, 2, 3, 0, 1, 2, 3, 9]));
    expect([pixel(mixed, 0)[3], pixel(mixed, 1)[3]]).toEqual([0, 9]);
  });

  test('split pixels as their masks say', () => {
    // 0x7fff sets all 15 color bits. Without masks, each color has 5 bits, and 31 has to become
    // 255.
    expect(pixel(readBmp(bmp(1, 1, { bits: 16 }, [0xff, 0x7f])), 0)).toEqual([255, 255, 255, 255]);
    const masks = [...numbers(false, [4, 0xf800], [4, 0x07e0], [4, 0x001f])];
    // The pixel is 0x07e0 with its low byte first: all six bits of the green mask and no others.
    const green = readBmp(bmp(1, 1, { bits: 16, compression: 3 }, masks, [0xe0, 0x07]));
    expect(pixel(green, 0)).toEqual([0, 255, 0, 255]);
  });

  test('are unpacked from runs; what these leave out is transparent', () => {
    const options = { colors: 2, compression: 1, bits: 8 };
    // One pixel of color 1 starts the bottom row. Then 0, 2 moves one to the right and one row up,
    // to x = 2, where two pixels of color 0 follow; 0, 1 ends the picture. The places jumped over
    // are never painted.
    const long = readBmp(bmp(4, 2, options, palette, [1, 1, 0, 2, 1, 1, 2, 0, 0, 1]));
    expect([0, 1, 2, 3].map(x => pixel(long, x, 0)[3])).toEqual([0, 0, 255, 255]);
    expect([pixel(long, 0, 1), pixel(long, 1, 1)]).toEqual([
      [0, 255, 0, 255],
      [0, 0, 0, 0],
    ]);
    // With 4 bits, 0, 3 copies three pixels from the half bytes 0, 1, 1 and ignores the fourth.
    // Then one pixel takes the upper half of 0x10, which is 1.
    const short = bmp(4, 1, { ...options, compression: 2, bits: 4 }, palette, [0, 3, 0x01, 0x10, 1, 0x10]);
    expect([0, 1, 2, 3].map(x => pixel(readBmp(short), x)[1])).toEqual([0, 255, 255, 255]);
  });

  test('of impossible sizes or packed as other files are refused', () => {
    // The first has few pixels but is too wide; the second has 841 million pixels.
    expect(() => readBmp(bmp(40_000, 1, { bits: 24 }, []))).toThrow('The bitmap size is not valid.');
    expect(() => readBmp(bmp(29_000, 29_000, { bits: 24 }, []))).toThrow('The bitmap size is not valid.');
    expect(() => readBmp(bmp(1, 1, { bits: 0, compression: 5 }, []))).toThrow('compressed picture');
  });

  test('are found without a file around them', () => {
    const whole = bmp(2, 1, { bits: 1, colors: 2 }, palette, [0b01000000, 0, 0, 0]);
    // Cuts off the file header, which has the offset of the pixels. The reader has to derive it
    // from the remaining header and the two colors.
    expect(pixel(decodeDib(whole.subarray(14)), 1)).toEqual([0, 255, 0, 255]);
  });
});

describe('layered bitmaps', () => {
  interface Psd {
    mode: number;
    channels: number[][];
    isLarge?: boolean;
    layers?: number;
    compression?: number;
    count?: number;
  }
  /** Returns a file with a single row of pixels. */
  const psd = ({ mode, channels, isLarge = false, layers = 0, compression = 0, count }: Psd): Uint8Array => {
    const long = isLarge ? 8 : 4;
    // A resource with 16 bytes of data, which begin with the resolution: 1, 44 is 256 + 44 = 300.
    const resolution = [56, 66, 73, 77, 3, 237, 0, 0, 0, 0, 0, 16, 1, 44, 0, 0, ...new Array(12).fill(0)];
    // Stores each row as one run of unlike bytes, whose head is the length minus 1: `[1]` becomes
    // 0, 1.
    const packed = channels.map(row => [row.length - 1, ...row]);
    // The packed length of each row takes 2 bytes, or 4 in large files. All lengths come before
    // the first row.
    const sizes = packed.flatMap(row => [...numbers(true, [isLarge ? 4 : 2, row.length])]);
    // A layer count of -1 is stored as 65535. If it is negative, the first channel after the
    // colors is the opacity of the whole picture. `count` can make the header claim more channels
    // than there are.
    return joinBytes([
      new TextEncoder().encode('8BPS'),
      numbers(
        true,
        [2, isLarge ? 2 : 1],
        [6, 0],
        [2, count ?? channels.length],
        [4, 1],
        [4, channels[0].length],
      ),
      numbers(true, [2, 8], [2, mode], [4, 0], [4, resolution.length]),
      Uint8Array.from(resolution),
      numbers(true, [long, long + 4], [long, 4], [2, layers & 65535], [2, 0]),
      numbers(true, [2, compression]),
      Uint8Array.from(compression === 1 ? [...sizes, ...packed.flat()] : channels.flat()),
    ]);
  };

  // Inks of 255 mean no ink, so they give white. In the case with opacity, the white that was
  // mixed in is removed again: (200 - 127) × 255 / 128 is about 145. With a positive layer count,
  // the fourth channel is ignored and the pixel is opaque.
  test.each<[name: string, file: Psd, color: number[]]>([
    ['colors', { mode: 3, channels: [[1], [2], [3]] }, [1, 2, 3, 255]],
    [
      'inks are stored the other way round',
      { mode: 4, channels: [[255], [255], [255], [255]] },
      [255, 255, 255, 255],
    ],
    ['Lab white', { mode: 9, channels: [[255], [128], [128]] }, [255, 255, 255, 255]],
    [
      'opacity on white',
      { mode: 3, layers: -1, channels: [[200], [200], [200], [128]] },
      [145, 145, 145, 128],
    ],
    ['a channel that is no opacity', { mode: 3, layers: 1, channels: [[1], [2], [3], [9]] }, [1, 2, 3, 255]],
    [
      'large files in runs',
      { mode: 3, isLarge: true, compression: 1, channels: [[1], [2], [3]] },
      [1, 2, 3, 255],
    ],
  ])('show their whole picture: %s', (_, file, color) => {
    const read = decodePsd(psd(file));
    expect([pixel(read, 0), read.ppi]).toEqual([color, 300]);
  });

  test('with packed pictures or no size are refused, and nobody asks for channels that none has', () => {
    expect(() => decodePsd(psd({ mode: 3, channels: [[1]], compression: 2 }))).toThrow(
      'Maximize Compatibility',
    );
    expect(() => decodePsd(psd({ mode: 3, channels: [[]] }))).toThrow('The PSD image size is not valid.');
    // The header claims 65,535 channels but the file has two. The picture has to be read all the
    // same.
    expect(pixel(decodePsd(psd({ mode: 7, channels: [[255], [128]], count: 65_535 })), 0)[0]).toBe(0);
  });
});

test('PNG files lose neither color nor resolution', async () => {
  const fileOf = async (image: RasterImage) => new DataView((await rgbaToPng(image)).buffer);
  const opaque = await fileOf({ ...picture(2, 2, x => [x, 2, 3, 255]), ppi: 300 });
  // Byte 25 is the color type in the first chunk: 2 is RGB and 6, below, is RGBA. That chunk ends
  // at 33, so the resolution is at 41 only if its chunk comes next. 300 ppi are 11811 pixels per
  // meter.
  expect([opaque.getUint8(25), opaque.getUint32(41)]).toEqual([2, 11811]);
  expect((await fileOf(picture(2, 2, x => [x, 2, 3, x]))).getUint8(25)).toBe(6);
});

test('TIFF files hand on a profile that gives colors another meaning', async () => {
  // Puts `RGB ` at 16 and `acsp` at 36, where a profile has its color space and signature. The
  // padded name makes it longer than the header of 128 bytes.
  const profile = (name: string) =>
    Uint8Array.from(`${''.padEnd(16)}RGB ${''.padEnd(16)}acsp${name.padEnd(200)}`, letter =>
      letter.charCodeAt(0),
    );
  const image = { width: 1, height: 1, data: Uint8ClampedArray.of(1, 2, 3, 255) };
  const readBack = async (name: string) =>
    readTiff(await writeTiff(image, { profile: profile(name) })).profile;
  expect(await readBack('Wide')).toEqual(profile('Wide'));
  // A profile that names sRGB changes nothing about the colors, so none is returned.
  expect(await readBack('sRGB IEC')).toBeUndefined();
});
