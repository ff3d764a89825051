/*
 * Turns the decoded bits of a small drawing into text and compares them with the expected rows,
 * for three kinds of fax codes. The same data are then damaged, cut or extended to check how far
 * an error spreads, what fills missing rows and how many bytes count as read. The engine has to be
 * loaded first, since `decodeCCITT` throws without it.
 */
import { beforeAll, describe, expect, test } from 'vitest';
import { loadCodecEngine } from './codec-engine';
import { decodeCCITT, type FaxOptions } from './fax';

/**
 * `#` stands for a set bit, which is white unless `blackIs1` is given.
 */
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
########################`.slice(1);

const GROUP_3 =
  '0013502e0026af81c004d676e76c004d77279f78004d7727ddbe0026b3b76fbc0026af8ad8009a817001850a142850800540';
const GROUP_3_2D =
  '0019a8170014be800cd676e76c00549b408ef0019aee4fbb7c0056d26d2800cd5f15b001446003850a142850800422222c';
const GROUP_4 = '26a05e5f68bb64ef49b408effa4deda4da5b14c5623065415054150544444458008008';

const bytesOf = (hex: string) => new Uint8Array(Buffer.from(hex, 'hex'));

/** Returns the picture as text, with `#` for each bit that is set. */
function draw(hex: string, options: FaxOptions): string {
  const { data, rows, columns } = decodeCCITT(bytesOf(hex), { columns: 24, ...options });
  const bytes = Math.ceil(columns / 8);
  // The leftmost pixel is the highest bit: x = 10 is read from byte 1 of the row, shifted by 5.
  const pixel = (x: number, y: number) => (data[y * bytes + (x >> 3)] >> (7 - (x & 7))) & 1;
  const row = (y: number) => Array.from({ length: columns }, (_, x) => '.#'[pixel(x, y)]).join('');
  return Array.from({ length: rows }, (_, y) => row(y)).join('\n');
}

beforeAll(loadCodecEngine);

describe('fax codes', () => {
  test.each([
    ['of group 3', GROUP_3, 0],
    ['of group 3 that look at the row above', GROUP_3_2D, 1],
    ['of group 4', GROUP_4, -1],
  ])('%s are read, also where nobody counted the rows', (_, hex, K) => {
    expect(draw(hex, { K, rows: 10 })).toBe(DRAWING);
    expect(draw(hex, { K })).toBe(DRAWING);
    const [first] = DRAWING.split('\n');
    // The first row has only dots, and `blackIs1` leaves out the final inversion, so its bits come
    // out set.
    expect(draw(hex, { K, rows: 1, blackIs1: true })).toBe(first.replaceAll('.', '#'));
  });

  test('one wrong bit costs no more than two rows of group 3', () => {
    const rows = DRAWING.split('\n');
    // The first three and the last two bytes stay intact. Bit 26, for example, is flipped in byte
    // 3 with the mask 0x20.
    for (let bit = 24; bit < 8 * (GROUP_3.length / 2) - 16; bit++) {
      const bytes = bytesOf(GROUP_3);
      bytes[bit >> 3] ^= 0x80 >> (bit & 7);
      const read = draw(Buffer.from(bytes).toString('hex'), { K: 0, rows: 10 }).split('\n');
      expect(read.filter((row, y) => row !== rows[y]).length, `bit ${bit}`).toBeLessThan(3);
    }
  });

  test('data that were cut off give the rows before the cut, and white ones', () => {
    const rows = draw(GROUP_4.slice(0, 30), { K: -1, rows: 10 }).split('\n');
    expect(rows.slice(0, 4)).toEqual(DRAWING.split('\n').slice(0, 4));
    // Rows that were not read are zeros in the result, and the inversion turns them into set bits.
    expect(rows[9]).toBe('#'.repeat(24));
  });

  test('the code at the end belongs to the picture, so that another one may follow', () => {
    // The added byte must not be counted as read.
    const { consumed } = decodeCCITT(bytesOf(`${GROUP_4}ff`), { K: -1, columns: 24, rows: 10 });
    expect(consumed).toBe(GROUP_4.length / 2);
    const white = decodeCCITT(bytesOf('c0'), { K: -1, columns: 8 });
    expect(white).toMatchObject({ data: new Uint8Array([255, 255]), rows: 2, consumed: 1 });
  });

  test('sizes beyond all reason are refused', () => {
    // Without a row count, the width alone has to be refused. The second size would need 2 ** 37
    // bytes.
    expect(() => decodeCCITT(bytesOf(GROUP_4), { columns: 2 ** 30 })).toThrow('too large');
    expect(() => decodeCCITT(bytesOf(GROUP_4), { columns: 2 ** 20, rows: 2 ** 20 })).toThrow('too large');
  });
});
