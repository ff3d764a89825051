/*
 * Checks the outline builders against small shapes worked out by hand, and rectangles and ellipses
 * against random sizes. Positions are mostly rounded to three decimals by `places`, so noise from
 * the trigonometry doesn't disturb the expected lists. Handles are compared as multiples of
 * `KAPPA`, and bounds and signed areas stand in where a list of anchors would say little.
 */
import fc from 'fast-check';
import { expect, it } from 'vitest';
import { signedArea, subpathBounds } from './curves';
import {
  arcAnchors,
  defaultStarInnerRadius,
  ellipseAnchors,
  isPieShape,
  KAPPA,
  liveShapeOutline,
  liveShapeOutlineKeepingCorners,
  pieAnchors,
  polarGridLines,
  polygonAnchors,
  rectGridLines,
  roundedRectAnchors,
  spiralAnchors,
  starAnchors,
} from './shapes';
import type { Anchor, CornerType, EllipseShape, LiveShape } from './types';

/**
 * Adding 0 turns -0 into 0, which `toEqual` would treat as a different number.
 */
const round = (value: number) => Math.round(value * 1000) / 1000 + 0;
const places = (anchors: Anchor[]) => anchors.map(a => [round(a.x), round(a.y)]);

it('rectangles and ellipses fill their box and run clockwise, whichever way they were drawn', () => {
  const size = fc.integer({ min: -100, max: 100 }).filter(n => n !== 0);
  const radii = fc.array(fc.integer({ min: 0, max: 80 }), { minLength: 4, maxLength: 4 });
  const types = fc.array(fc.constantFrom<CornerType>('round', 'inverted', 'chamfer'), {
    minLength: 4,
    maxLength: 4,
  });
  fc.assert(
    fc.property(size, size, radii, types, (w, h, r, cornerTypes) => {
      // A negative size means the shape was drawn to the left or upward: with `w` = -30 the box
      // starts at x = -20 and is 30 wide.
      const box = { x: Math.min(10, 10 + w), y: Math.min(20, 20 + h), w: Math.abs(w), h: Math.abs(h) };
      for (const outline of [ellipseAnchors(10, 20, w, h), roundedRectAnchors(10, 20, w, h, r)]) {
        expect(subpathBounds(outline, true)).toEqual(box);
        expect(signedArea(outline)).toBeGreaterThan(0);
      }
      // Chamfered and inverted corners cut away more than round ones, so the round outline is the
      // upper bound. Radii up to 80 also exceed the limit of half the shorter side. Even a 20 by
      // 20 square with four inverted corners of radius 10 keeps about 400 - 314 = 86.
      const cut = signedArea(roundedRectAnchors(10, 20, w, h, r, cornerTypes));
      expect(cut).toBeLessThanOrEqual(signedArea(roundedRectAnchors(10, 20, w, h, r)) + 1e-9);
      expect(cut).toBeGreaterThanOrEqual(-1e-9);
    }),
  );
});

it('a corner with a radius is two anchors with the handles of its type', () => {
  expect(places(roundedRectAnchors(0, 0, 100, 40, [10, 0, 0, 0]))).toEqual([
    [0, 10],
    [10, 0],
    [100, 0],
    [100, 40],
    [0, 40],
  ]);
  const k = 10 * KAPPA;
  const handles = (type: CornerType) => {
    const [first, second] = roundedRectAnchors(0, 0, 100, 40, [10, 0, 0, 0], [type, type, type, type]);
    return [first.ox, first.oy, second.ix, second.iy].map(round);
  };
  // Round handles point at the sharp corner. Inverted ones swap the two directions, so the curve
  // bends into the rectangle, and a chamfer leaves the handles on their anchors.
  expect(handles('round')).toEqual([0, 10 - k, 10 - k, 0].map(round));
  expect(handles('inverted')).toEqual([k, 10, 10, k].map(round));
  expect(handles('chamfer')).toEqual([0, 10, 10, 0]);
  // The radius of 50 is limited to 20, half the height of 40.
  expect(places(roundedRectAnchors(0, 0, 100, 40, 50)).slice(0, 2)).toEqual([
    [0, 20],
    [20, 0],
  ]);
});

it('tells pies from whole ellipses', () => {
  const pie = (pieStart?: number, pieEnd?: number): EllipseShape => ({
    kind: 'ellipse',
    cx: 0,
    cy: 0,
    w: 20,
    h: 10,
    pieStart,
    pieEnd,
  });
  // The sweep is taken modulo 360, so 350 to 10 is a wedge of 20 degrees, while 0 to 360 and 10 to
  // 10 both give 0 and count as whole.
  expect([pie(0, 90), pie(350, 10), pie(0, 360), pie(10, 10), pie(5), pie()].map(isPieShape)).toEqual([
    true,
    true,
    false,
    false,
    false,
    false,
  ]);
  expect(places(liveShapeOutline(pie(0, 90))!)).toEqual([
    [10, 0],
    [0, -5],
    [0, 0],
  ]);
  // Equal angles are drawn as a full turn here: four pieces with five anchors, plus the center.
  expect(pieAnchors(0, 0, 10, 10, 30, 30)).toHaveLength(6);
  // The wedge runs counterclockwise, hence the absolute value. A precision of -1 accepts a
  // difference below 5.
  expect(Math.abs(signedArea(pieAnchors(0, 0, 10, 10, 15, 195)))).toBeCloseTo(50 * Math.PI, -1);
});

it('polygons and stars start straight up and have at least three corners', () => {
  // 2.4 rounds to 2 and is then raised to 3.
  expect(places(polygonAnchors(0, 0, 10, 2.4))).toHaveLength(3);
  expect(places(polygonAnchors(0, 0, 10, 4))).toEqual([
    [0, -10],
    [10, 0],
    [0, 10],
    [-10, 0],
  ]);
  const star = starAnchors(5, 5, 10, 4);
  expect([star.length, star[0].x, star[0].y]).toEqual([10, 5, -5]);
  expect(Math.hypot(star[1].x - 5, star[1].y - 5)).toBeCloseTo(4, 9);
  // Four points use the fixed half. Five give 10 · cos 72° / cos 36°, about 3.82.
  expect([defaultStarInnerRadius(10, 4), defaultStarInnerRadius(10, 5)]).toEqual([
    5,
    expect.closeTo(3.82, 2),
  ]);
});

it.each([
  ['a quarter ellipse', { slope: 50 }, [5.523, 0, 10, 10 - 5.523]],
  ['a straight line', { slope: 0 }, [0, 0, 10, 10]],
  ['the other side', { slope: -50 }, [0, 5.523, 10 - 5.523, 10]],
  ['leaving along y', { slope: 50, base: 'y' as const }, [0, 5.523, 10 - 5.523, 10]],
  ['a slope beyond the limit', { slope: 500 }, [11.046, 0, 10, 10 - 11.046]],
])('an arc: %s', (_name, options, handles) => {
  // A slope of 50 makes the handles `KAPPA` times the span, 5.523 of 10. 500 is clamped to 100,
  // which doubles that to 11.046. A negative slope swaps the axes, so it matches a positive one
  // with base `y`.
  const [start, end] = arcAnchors(0, 0, 10, 10, options);
  expect([start.ox, start.oy, end.ix, end.iy].map(round)).toEqual(handles.map(round));
});

it('a spiral winds inwards by quarter turns', () => {
  const spiral = spiralAnchors(0, 0, 100, 0.5, 3, true);
  expect(places(spiral)).toEqual([
    [0, -100],
    [50, 0],
    [0, 25],
    [-12.5, 0],
  ]);
  // Each handle is `KAPPA` times the mean of the radii at both ends of its segment, here (100 +
  // 50) / 2 = 75. The first anchor has no incoming handle.
  expect([spiral[0].ix, spiral[0].ox, spiral[1].iy].map(round)).toEqual(
    [0, 75 * KAPPA, -75 * KAPPA].map(round),
  );
  expect(places(spiralAnchors(0, 0, 100, 0.5, 1, false))[1]).toEqual([-50, 0]);
});

it('grids divide their frame', () => {
  expect(rectGridLines(0, 0, 10, 10, 1, 1).lines).toEqual([]);
  // Three rows and two columns need two horizontal lines and one vertical, which comes first.
  expect(rectGridLines(0, 0, 12, 12, 3, 2).lines.map(places)).toEqual([
    [
      [6, 0],
      [6, 12],
    ],
    [
      [0, 4],
      [12, 4],
    ],
    [
      [0, 8],
      [12, 8],
    ],
  ]);
  // A skew of 50 gives a power of 0.5, which moves the middle line from 8 to about 11.3.
  expect(rectGridLines(0, 0, 16, 16, 1, 2, { colSkew: 50 }).lines[0][0].x).toBeGreaterThan(8);
  const polar = polarGridLines(0, 0, 20, 20, 1, 4);
  expect(polar.circles.map(circle => subpathBounds(circle, true)!.w)).toEqual([20, 10]);
  expect(polar.lines.map(spoke => places(spoke)[1])).toEqual([
    [10, 0],
    [20, 10],
    [10, 20],
    [0, 10],
  ]);
  expect(polarGridLines(0, 0, 20, 20, 0, 0)).toMatchObject({ circles: { length: 1 }, lines: [] });
});

it('live shapes turn about their center, except for lines', () => {
  const line = { kind: 'line', x1: 0, y1: 0, x2: 10, y2: 0, angle: 90 } as LiveShape;
  expect(places(liveShapeOutline(line)!)).toEqual([
    [0, 0],
    [10, 0],
  ]);
  const rect: LiveShape = { kind: 'rect', cx: 10, cy: 10, w: 20, h: 10, angle: 90 };
  expect(places(liveShapeOutline(rect)!)).toEqual([
    [15, 0],
    [15, 20],
    [5, 20],
    [5, 0],
  ]);
  expect(liveShapeOutline({ kind: 'flower' } as unknown as LiveShape)).toBeNull();
});

it('a changed shape keeps the live corners that all its anchors shared', () => {
  const shape: LiveShape = { kind: 'polygon', cx: 0, cy: 0, r: 10, sides: 5 };
  const rounded = polygonAnchors(0, 0, 10, 3).map(a => ({ ...a, corner: { r: 2 } }));
  // The triangle's corner carries over to five anchors only because it is the same everywhere; one
  // differing radius drops them all.
  expect(liveShapeOutlineKeepingCorners(shape, rounded)!.map(a => a.corner?.r)).toEqual([2, 2, 2, 2, 2]);
  rounded[1].corner.r = 3;
  expect(liveShapeOutlineKeepingCorners(shape, rounded)![0].corner).toBeUndefined();
});
