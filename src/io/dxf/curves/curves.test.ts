/*
 * Tests the conversion of bulges, elliptical arcs and splines to lines and cubic curves. Some
 * tests compare pieces and end points directly; others sample the finished path and compare the
 * distance from a known center, so they don't depend on how the curve was divided.
 */
import { expect, test } from 'vitest';
import { bulgePolyline, type DxfPathBuilder, type DxfPoint, ellipticalArcCubics } from './path-builder';
import { type DxfSpline, splinePath } from './splines';

const spline = (controlPoints: DxfPoint[], more: Partial<DxfSpline> = {}) =>
  splinePath({ degree: 3, closed: false, knots: [], weights: [], fitPoints: [], controlPoints, ...more })!;
const ends = (path: DxfPathBuilder) => path.items.map(({ p }) => p);

/** Points of a path at eighths of its pieces. */
function sampled({ items }: DxfPathBuilder): DxfPoint[] {
  // Without the first item, index `i` refers to the item before each piece, whose `p` is where the
  // piece starts.
  return items.slice(1).flatMap(({ c1, c2, p }, i) =>
    Array.from({ length: 8 }, (_, k): DxfPoint => {
      const [t, from] = [(k + 1) / 8, items[i].p];
      // A line gets its own ends as control points, which keeps the samples on it.
      const [a, b] = [c1 ?? from, c2 ?? p];
      const at = (axis: 0 | 1) =>
        (1 - t) ** 3 * from[axis] +
        3 * (1 - t) ** 2 * t * a[axis] +
        3 * (1 - t) * t * t * b[axis] +
        t ** 3 * p[axis];
      return [at(0), at(1)];
    }),
  );
}

test('bulges are arcs to the left of the line, also from the last vertex back to the first', () => {
  const half = (bulge: number) =>
    bulgePolyline(
      [
        { x: 0, y: 0, bulge },
        { x: 2, y: 0, bulge: 0 },
      ],
      false,
    )!;
  // A bulge of 1 is a half circle in four pieces, so item 2 is its midpoint. Turning left from (0,
  // 0) to (2, 0) leads through (1, -1).
  expect(ends(half(1))[2]).toEqual([expect.closeTo(1), expect.closeTo(-1)]);
  expect(ends(half(-1))[2]).toEqual([expect.closeTo(1), expect.closeTo(1)]);
  for (const bulge of [0.2, 1, 3, -5]) {
    // Follows from the chord of length 2. For a bulge of 3, the radius is 10/6 and the center is
    // at y = -4/3.
    const radius = (1 + bulge ** 2) / (2 * Math.abs(bulge));
    const center = (1 / bulge - bulge) / 2;
    for (const [x, y] of sampled(half(bulge))) expect(Math.hypot(x - 1, y - center)).toBeCloseTo(radius, 4);
  }
  // The bulge of 1e-10 is small enough to count as a line. The last one is an arc of four curves
  // back to the start.
  const corners = [
    { x: 0, y: 0, bulge: 0 },
    { x: 1, y: 0, bulge: 1e-10 },
    { x: 1, y: 1, bulge: 1 },
  ];
  const closed = bulgePolyline(corners, true)!;
  expect(closed.items.map(({ c1 }) => !!c1)).toEqual([false, false, false, true, true, true, true]);
  expect(ends(closed).at(-1)).toEqual([0, 0]);
});

test('a full turn ends where it began', () => {
  const { start, segments } = ellipticalArcCubics(1e6, 5, 30, 20, 0.3, 0.7, 0.7 + 2 * Math.PI);
  expect(segments).toHaveLength(4);
  // Compared without tolerance: computing the point again from the end angle could differ by
  // rounding.
  expect(segments[3].p).toEqual(start);
});

test('splines become the cubic pieces that they are made of', () => {
  const wave: DxfPoint[] = [0, 1, 2, 3, 4, 5, 6].map(x => [x, x % 2]);
  // Seven points of degree 3 need 11 knots. These have four spans that aren't empty, hence four
  // curves after the start.
  const clamped = spline(wave, { knots: [0, 0, 0, 0, 1, 2, 3, 4, 4, 4, 4] });
  expect(clamped.items).toHaveLength(5);
  expect(clamped.items).toEqual(spline(wave).items);
  // The sum of the basis functions at the second knot: 1/6, 4/6, 1/6.
  expect(ends(clamped)[2]).toEqual([expect.closeTo(3), expect.closeTo(2 / 3)]);
  const raised = spline(
    [
      [0, 0],
      [3, 3],
      [6, 0],
    ],
    { degree: 2 },
  );
  // Raising the degree moves each control point two thirds of the way from an end to the middle
  // point (3, 3).
  expect(raised.items).toEqual([{ p: [0, 0] }, { c1: [2, 2], c2: [4, 2], p: [6, 0] }]);
  // Three points allow at most degree 2, so a single curve remains.
  expect(
    ends(
      spline(
        [
          [0, 0],
          [1, 1],
          [2, 0],
        ],
        { degree: 99 },
      ),
    ),
  ).toEqual([
    [0, 0],
    [2, 0],
  ]);
});

test('what is no cubic is followed closely in any unit', () => {
  for (const size of [1e-4, 1, 1e5]) {
    const corner = Math.SQRT1_2;
    // With these weights, the quadratic spline is an exact quarter circle around the origin.
    const arc = spline(
      [
        [size, 0],
        [size, size],
        [0, size],
      ],
      { degree: 2, weights: [1, corner, 1] },
    );
    for (const [x, y] of sampled(arc)) expect(Math.hypot(x, y) / size).toBeCloseTo(1, 4);
  }
});

test('a curve through points meets each, and bends evenly', () => {
  const fitPoints: DxfPoint[] = Array.from({ length: 9 }, (_, i) => [Math.cos(i / 2), Math.sin(i / 2)]);
  const path = spline([], { fitPoints });
  expect(ends(path).at(-1)).toEqual(fitPoints.at(-1)!.map(value => expect.closeTo(value, 9)));
  // Leaves out 16 samples at both ends, where no directions are given to the fit.
  const middle = sampled(path).slice(16, -16);
  for (const [x, y] of middle) expect(Math.hypot(x, y)).toBeCloseTo(1, 2);
});
