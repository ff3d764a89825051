/*
 * Checks the sizes of repeating hatch tiles, the dashes drawn in them and the clipping of lines to
 * polygons. A helper builds the line families from an angle and a spacing, so the expected sizes
 * follow from trigonometry.
 */
import { expect, test } from 'vitest';
import type { DxfPoint } from '../curves/path-builder';
import type { HatchLine } from './pattern';
import { clipLineToPolygons } from './segments';
import { hatchTile } from './tile';

/** A family with a distance across and a shift along its lines. */
function family(angle: number, spacing: number, { shift = 0, dashes = [] as number[] } = {}): HatchLine {
  const turn = (angle * Math.PI) / 180;
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
  // The shift runs along the lines and the spacing along their normal (-sin, cos), so
  // `hatchLineFrame` gets the same two values back as `s` and `p`.
  return { angle, base: [0, 0], offset: [shift * cos - spacing * sin, shift * sin + spacing * cos], dashes };
}

test('patterns have the smallest tile that repeats them', () => {
  // Lines at 45° and 0.125 apart meet each axis every 0.125 / sin 45° = 0.176777. With a shift of
  // 0.5 and a period of 2, the dashes line up again after four lines, hence a height of 4.
  const cases: [HatchLine[], [w: number, h: number, angle?: number] | null][] = [
    [[family(45, 0.125)], [0.176777, 0.176777]],
    [[family(0, 2)], [2, 2]],
    [[family(0, -2)], [2, 2]],
    [
      [family(0, 1), family(90, 3)],
      [3, 1],
    ],
    [[family(30, 1)], [2, 1.154701]],
    [[family(0, 1, { shift: 0.5, dashes: [1, -1] })], [2, 4]],
    // Bricks of a plan that is turned.
    [
      [family(17, 1), family(107, 2, { shift: 1, dashes: [1, -1] })],
      [4, 2, 17],
    ],
    [[family(0, 1), family(45, 1)], null],
    [[family(0, 0)], null],
  ];
  for (const [lines, size] of cases) {
    const tile = hatchTile(lines);
    const [w, h, angle = 0] = size ?? [];
    expect(tile && [tile.w, tile.h, tile.angle]).toEqual(
      size && [expect.closeTo(w!, 5), expect.closeTo(h!, 5), angle],
    );
  }
});

test('a line from corner to corner of its tile leaves no dots at the other two', () => {
  // Rounded as in files.
  const line = { ...family(45, 1), offset: [-2.2450640303, 2.2450640303] as const };
  // The neighboring lines only touch the other two corners, and clipping drops parts that short.
  expect(hatchTile([line])!.segments).toHaveLength(1);
});

test('a family is drawn as fully to either side, in any unit', () => {
  for (const scale of [1e-5, 1, 1e5]) {
    const drawn = (spacing: number) => {
      const line = family(60, spacing * scale, { dashes: [scale, -scale] });
      // Lines on the edge of a tile would be there twice.
      const { w, h, segments } = hatchTile([{ ...line, base: [0.1 * scale, 0.2 * scale] }])!;
      const length = segments.reduce((sum, [x0, y0, x1, y1]) => sum + Math.hypot(x1 - x0, y1 - y0), 0);
      // Unbroken lines draw 1 / `scale` of length per area, so this product would be 1 for them.
      return (length * scale) / (w * h);
    };
    // Half of what unbroken lines would draw.
    expect(drawn(1)).toBeCloseTo(0.5, 5);
    expect(drawn(-1)).toBeCloseTo(0.5, 5);
  }
});

test('lines end at the edge of an area and at its holes', () => {
  const box = (from: number, to: number): DxfPoint[] => [
    [from, from],
    [to, from],
    [to, to],
    [from, to],
  ];
  // The results are distances from x = 1, not coordinates: the box is crossed at -1 and 9, the
  // hole at 3 and 5.
  expect(clipLineToPolygons([1, 5], [1, 0], [box(0, 10), box(4, 6)])).toEqual([
    [-1, 3],
    [5, 9],
  ]);
  expect(clipLineToPolygons([1, 11], [1, 0], [box(0, 10)])).toEqual([]);
});
