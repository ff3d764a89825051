import type { Point } from '../../../core/geometry/types';

/** A curved surface: four rows of four Bézier control points. */
export type Surface = readonly (readonly [Point, Point, Point, Point])[];

const combine = (...terms: [number, Point][]): Point => ({
  x: terms.reduce((sum, [share, { x }]) => sum + share * x, 0),
  y: terms.reduce((sum, [share, { y }]) => sum + share * y, 0),
});

const between = (a: Point, b: Point, t: number): Point => combine([1 - t, a], [t, b]);

/** Returns a flat surface between four corners, clockwise from the top left. */
export function straightSurface(a: Point, b: Point, c: Point, d: Point): Surface {
  return [0, 1, 2, 3].map(row => {
    const [left, right] = [between(a, d, row / 3), between(b, c, row / 3)];
    return [left, between(left, right, 1 / 3), between(left, right, 2 / 3), right];
  });
}

/**
 * Returns the surface of a patch. Its first 12 points run around the border, along the top first. If the 4
 * inner points are missing, they are computed from the border.
 */
export function coonsSurface(p: readonly Point[]): Surface {
  const inner = (
    corner: number,
    far: [number, number],
    near: [number, number],
    others: [number, number],
    last: number,
  ) =>
    combine(
      [-4 / 9, p[corner]],
      ...near.map((i): [number, Point] => [6 / 9, p[i]]),
      ...far.map((i): [number, Point] => [-2 / 9, p[i]]),
      ...others.map((i): [number, Point] => [3 / 9, p[i]]),
      [-1 / 9, p[last]],
    );
  const [p11, p12, p22, p21] =
    p.length >= 16
      ? p.slice(12)
      : [
          inner(0, [3, 9], [1, 11], [8, 4], 6),
          inner(3, [0, 6], [2, 4], [7, 11], 9),
          inner(6, [3, 9], [5, 7], [1, 10], 0),
          inner(9, [0, 6], [8, 10], [2, 5], 3),
        ];
  return [
    [p[0], p[1], p[2], p[3]],
    [p[11], p11, p12, p[4]],
    [p[10], p21, p22, p[5]],
    [p[9], p[8], p[7], p[6]],
  ];
}

type Curve = readonly [Point, Point, Point, Point];

/** Returns the curve across a surface at height `v`, from left to right. */
export function rowAt(surface: Surface, v: number): Curve {
  return [0, 1, 2, 3].map(i =>
    pointAt(
      surface.map(row => row[i]),
      v,
    ),
  ) as unknown as Curve;
}

/** Returns the curve down a surface at position `u`, from top to bottom. */
export function columnAt(surface: Surface, u: number): Curve {
  return surface.map(row => pointAt(row, u)) as unknown as Curve;
}

export function pointAt([a, b, c, d]: readonly Point[], t: number): Point {
  const s = 1 - t;
  return combine([s * s * s, a], [3 * s * s * t, b], [3 * s * t * t, c], [t * t * t, d]);
}

/**
 * Returns the length of the handles at position `t`, as a vector, for a curve that is split into `count`
 * pieces.
 */
export function handleAt([a, b, c, d]: Curve, t: number, count: number): Point {
  const s = 1 - t;
  // A third of the derivative, divided by the number of pieces.
  const share = 1 / count;
  return combine(
    [-share * s * s, a],
    [share * (s * s - 2 * s * t), b],
    [share * (2 * s * t - t * t), c],
    [share * t * t, d],
  );
}
