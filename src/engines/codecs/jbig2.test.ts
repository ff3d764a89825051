/*
 * Builds JBIG2 data segment by segment from literal bytes, decodes them and compares the page as
 * rows of text. `number` and `bits` make the bytes, `segment` puts a header before them, and
 * `draw` decodes the joined list. A page segment comes before the regions drawn on it, and a
 * dictionary before the segments that refer to it by number. The engine has to be loaded before
 * the first picture is decoded.
 */
import { beforeAll, describe, expect, test } from 'vitest';
import { loadCodecEngine } from './codec-engine';
import { decodeJBIG2 } from './jbig2';
import { Jbig2BitReader } from './jbig2/reader';

const DRAWING = `
........................
....######..............
...##....##.....####....
..##......##...##..##...
..##......##..##....##..
...##....##....##..##...
....######......####....
........................
###.###.###.###.###.###.
########################`
  .slice(1)
  .split('\n');

/**
 * The most significant byte comes first. -1 becomes four bytes of 255, which means an unknown
 * height in a page segment.
 */
const number = (value: number) => [value >>> 24, (value >> 16) & 255, (value >> 8) & 255, value & 255];
const bytesOf = (hex: string) => [...Buffer.from(hex, 'hex')];

/** Returns bits as bytes. The last byte is padded with zeros. */
const bits = (text: string) =>
  (text.replaceAll(' ', '').match(/.{1,8}/g) ?? []).map(byte => Number.parseInt(byte.padEnd(8, '0'), 2));

/**
 * The number of references fills the top three bits of its byte, and each reference takes one
 * byte, so this form suits only a few references to low segment numbers.
 */
const segment = (id: number, type: number, data: number[], references: number[] = []) => [
  ...number(id),
  type,
  references.length << 5,
  ...references,
  1,
  ...number(data.length),
  ...data,
];

const page = (width: number, height: number, isBlack = false) =>
  segment(0, 48, [...[width, height, 0, 0].flatMap(number), isBlack ? 4 : 0, 0, 0]);

const region = (width: number, height: number, x = 0, y = 0, operator = 0) => [
  ...[width, height, x, y].flatMap(number),
  operator,
];

/** Returns the page as text, with `#` for black pixels. */
function draw(segments: number[], globals?: number[]): string[] {
  const shared = globals && Uint8Array.from(globals);
  const { width, height, data } = decodeJBIG2(Uint8Array.from(segments), shared);
  const bytes = Math.ceil(width / 8);
  const pixel = (x: number, y: number) => (data[y * bytes + (x >> 3)] >> (7 - (x & 7))) & 1;
  // A cleared bit is black in this output, so index 0 has to give `#`.
  const row = (y: number) => Array.from({ length: width }, (_, x) => '#.'[pixel(x, y)]).join('');
  return Array.from({ length: height }, (_, y) => row(y));
}

/** The drawing in arithmetic codes, with the default template pixels. */
const CODED = bytesOf('9497fc1d7605ae9c304ecae48efe10916611a001ff78bcbfffac');
/**
 * After the flags come four template pixels as signed x and y offsets: 253, 255 stands for -3, -1.
 */
const GENERIC = [0, 3, 255, 253, 255, 2, 254, 254, 254, ...CODED];

beforeAll(loadCodecEngine);

describe('JBIG2', () => {
  test('regions are put on the page and cut by its borders', () => {
    const drawing = [...region(24, 10), ...GENERIC];
    expect(draw([...page(24, 10), ...segment(1, 38, drawing)])).toEqual(DRAWING);
    // Only the first four columns of the first two rows fall on the page. They are white, so
    // combining them by exclusive or (operator 2) leaves it black.
    const moved = [...region(24, 10, 20, 8, 2), ...GENERIC];
    const corner = draw([...page(24, 10, true), ...segment(1, 38, moved)]).slice(8);
    expect(corner).toEqual(['########################', '########################']);
    const growing = draw([...page(24, -1), ...segment(1, 38, drawing)]);
    expect(growing).toEqual(DRAWING);
  });

  test('text is set with the symbols of a dictionary that several pages share', () => {
    // Two symbols with a height of three pixels, stored side by side: a ring and a cross.
    const heights = '110 1110000 0 111111 00000';
    // The three bytes between the codes are rows of six pixels: 0xe8 starts with 111010, the top
    // of the ring (111) and of the cross (010).
    const dictionary = [
      0,
      1,
      ...number(2),
      ...number(2),
      ...bits(heights),
      0xe8,
      0xbc,
      0xe8,
      ...bits('00000 00010'),
    ];
    // Gives the second of 35 run codes a length of 1 and then uses it twice, so both symbols get
    // codes of one bit.
    const lengths = `0000 0001 ${'0000 '.repeat(33)} 0 0`;
    // The ring starts at column 1 and ends at column 3. A distance of 2 from there puts the cross
    // at column 5.
    const text = '0 0 000000001 0 11010 1 01';
    const flags = [0, 0x11, 0, 0, ...number(2)];
    const segments = [
      ...page(9, 4),
      ...segment(2, 6, [...region(9, 4), ...flags, ...bits(lengths), ...bits(text)], [1]),
    ];
    expect(draw(segments, segment(1, 0, dictionary))).toEqual([
      '.###..#..',
      '.#.#.###.',
      '.###..#..',
      '.........',
    ]);
  });

  test('symbols in arithmetic codes are refined, combined and set as text', () => {
    const pixels = bytesOf('03fffdff02fefefe');
    const dictionary = (flags: number, corners: number[], codes: string) => [
      0,
      flags,
      ...pixels,
      ...corners,
      ...number(2),
      ...number(2),
      ...bytesOf(codes),
    ];
    const ringAndBar = dictionary(0, [], '55528a333a621fffac');
    const discAndBoth = dictionary(2, [255, 255, 255, 255], '5554a7f598ad11c7a9305b7fffac');
    const text = [...region(12, 5), 0, 0x10, ...number(2), ...bytesOf('a5d41fffac')];
    // The text refers only to the second dictionary, which in turn refers to the ring and bar of
    // the first.
    const symbols = [...segment(1, 0, ringAndBar), ...segment(2, 0, discAndBoth, [1])];
    expect(draw([...page(12, 5), ...symbols, ...segment(3, 6, text, [2])])).toEqual([
      '............',
      '..##..#..##.',
      '.####.#.#..#',
      '.####.#.#..#',
      '..##..#..##.',
    ]);
  });

  test('halftones are drawn with the pattern of each gray', () => {
    const patterns = [0, 2, 2, ...number(2), ...bytesOf('3a8fffac')];
    // Offsets are in 1/256 of a pixel, so 256 starts the grid at pixel 1 and leaves the first row
    // and column white. The bytes 2, 0 after the grid make 512, a step of two pixels, which equals
    // the width of a pattern.
    const grid = [4, 2, 256, 256].flatMap(number);
    const halftone = [...region(9, 5), 0, ...grid, 2, 0, 0, 0, ...bytesOf('3b814fffac')];
    expect(draw([...page(9, 5), ...segment(1, 16, patterns), ...segment(2, 22, halftone, [1])])).toEqual([
      '.........',
      '...#.###.',
      '....###.#',
      '.###...##',
      '.##.#..##',
    ]);
  });

  test('pages of unknown height take as many strips as there are', () => {
    // Each strip gives the number of its last row, from 15 to 12,799, so the page gets 800 * 16
    // rows.
    const strips = Array.from({ length: 800 }, (_, i) => segment(i + 1, 50, number(16 * i + 15)));
    const { height, data } = decodeJBIG2(Uint8Array.from([page(20_000, -1), ...strips].flat()));
    expect([height, data.length]).toEqual([12_800, 12_800 * 2500]);
  });

  test('what is damaged is left out, and cut data give the rows before the cut', () => {
    const broken = segment(1, 6, region(24, 10));
    const cut = [...region(24, 10), ...GENERIC.slice(0, 20)];
    const rows = draw([...page(24, 10), ...broken, ...segment(2, 38, cut)]);
    expect(rows.slice(0, 2)).toEqual(DRAWING.slice(0, 2));
    const huge = segment(1, 38, [...region(2 ** 30, 2 ** 30), ...GENERIC]);
    expect(draw([...page(4, 1, true), ...huge])).toEqual(['####']);
    expect(() => draw(broken)).toThrow('No page information');
  });

  test('lengths below zero end a segment, which would be read forever', () => {
    const reader = new Jbig2BitReader({ bytes: new Uint8Array(9), at: 0 }, 4, 9);
    expect(() => reader.skip(-1)).toThrow('Negative length');
  });
});
