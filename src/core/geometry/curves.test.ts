/*
 * Tests the curve functions in two ways: random curves and paths must satisfy general rules, and
 * small hand-made shapes must give known numbers. The random rules often compare a result with
 * points sampled from the same curve, so their tolerances allow for the gaps between samples.
 * Hand-made cases cover what random input hardly hits, such as straight segments, handles on their
 * anchors, empty lists and lengths beyond the ends.
 */
import fc from 'fast-check';
import { expect, it } from 'vitest';
import {
  cubicPoint,
  effectiveSegmentLength,
  enclosesArea,
  flattenSegment,
  flattenSubpath,
  insertAnchorAt,
  isEffectivelyStraight,
  makeAnchor,
  nearestOnSegment,
  nearestOnSubpath,
  reverseAnchors,
  segmentBounds,
  segmentCount,
  segmentLength,
  signedArea,
  smoothAnchor,
  splitCubic,
  subpathBounds,
  subpathLength,
  subpathsBounds,
  tAtLength,
} from './curves';
import { ellipseAnchors, roundedRectAnchors } from './shapes';
import type { Anchor, Segment } from './types';

const coordinate = fc.double({ min: -500, max: 500, noNaN: true });
const parameter = fc.double({ min: 0, max: 1, noNaN: true });
/**
 * The order is start, first control point, second control point and end, each as x and y. The cast
 * is needed because spreading an array loses the tuple's length.
 */
const segments = fc.tuple(...Array.from({ length: 8 }, () => coordinate)) as unknown as fc.Arbitrary<Segment>;
const anchor: fc.Arbitrary<Anchor> = fc.record({
  x: coordinate,
  y: coordinate,
  ix: coordinate,
  iy: coordinate,
  ox: coordinate,
  oy: coordinate,
});
/**
 * Two anchors are the fewest that give a segment both in open and in closed paths. With none, the
 * remainder that selects a segment below would be NaN.
 */
const paths = fc.array(anchor, { minLength: 2, maxLength: 6 });
/** Some anchors lack one or both handles. The derivative of a curve is zero there. */
const drawnPaths = fc.array(
  fc.tuple(anchor, fc.boolean(), fc.boolean()).map(([each, into, out]) => ({
    ...each,
    ...(into && { ix: each.x, iy: each.y }),
    ...(out && { ox: each.x, oy: each.y }),
  })),
  { minLength: 2, maxLength: 6 },
);
const line: Segment = [0, 0, 0, 0, 10, 0, 10, 0];

function pieceCount(segment: Segment, tolerance: number): number {
  let pieces = 0;
  flattenSegment(segment, tolerance, () => pieces++);
  return pieces;
}

it('two halves of a curve run through the same points as the whole', () => {
  fc.assert(
    fc.property(segments, parameter, parameter, (segment, t, u) => {
      const [left, right] = splitCubic(segment, t);
      const inLeft = cubicPoint(left, u);
      const inRight = cubicPoint(right, u);
      // The left half covers 0 to `t` and the right half `t` to 1. For t = 0.25 and u = 0.5 these
      // are the places 0.125 and 0.625 of the whole.
      const whole = [cubicPoint(segment, u * t), cubicPoint(segment, t + u * (1 - t))];
      expect(Math.hypot(inLeft.x - whole[0].x, inLeft.y - whole[0].y)).toBeLessThan(1e-9);
      expect(Math.hypot(inRight.x - whole[1].x, inRight.y - whole[1].y)).toBeLessThan(1e-9);
    }),
  );
});

it('bounds hold the whole curve and no more', () => {
  fc.assert(
    fc.property(segments, segment => {
      const box = segmentBounds(segment);
      const xs: number[] = [];
      const ys: number[] = [];
      for (let k = 0; k <= 1000; k++) {
        const { x, y } = cubicPoint(segment, k / 1000);
        xs.push(x);
        ys.push(y);
      }
      const slack = [
        Math.min(...xs) - box.x,
        Math.min(...ys) - box.y,
        box.x + box.w - Math.max(...xs),
        box.y + box.h - Math.max(...ys),
      ];
      for (const gap of slack) {
        expect(gap).toBeGreaterThan(-1e-9);
        // An extreme may lie between two samples, at most 0.0005 away in `t`. With coordinates up
        // to 500 the second derivative is at most 12000, so the samples miss it by no more than
        // 0.0015.
        expect(gap).toBeLessThan(0.01);
      }
    }),
  );
  // An almost quadratic curve, whose derivative has one root far outside.
  expect(segmentBounds([0, 0, 10, 20, 20 + 1e-8, 20, 30, 0]).h).toBeCloseTo(15, 9);
});

it('a new anchor leaves the path where it was', () => {
  fc.assert(
    fc.property(paths, fc.boolean(), fc.nat(), parameter, (path, closed, n, t) => {
      const index = n % segmentCount(path, closed);
      const longer = insertAnchorAt(path, closed, index, t);
      expect(longer).toHaveLength(path.length + 1);
      const before = subpathBounds(path, closed)!;
      const after = subpathBounds(longer, closed)!;
      for (const side of ['x', 'y', 'w', 'h'] as const) expect(after[side]).toBeCloseTo(before[side], 7);
      expect(Math.abs(subpathLength(longer, closed) - subpathLength(path, closed))).toBeLessThan(1);
    }),
  );
  const square = roundedRectAnchors(0, 0, 10, 10).map(a => ({ ...a, corner: { r: 2 } }));
  // Segment 3 closes the square from (0, 10) to (0, 0), so the new anchor goes to the end of the
  // list. It gets no live corner, while the others keep theirs.
  const split = insertAnchorAt(square, true, 3, 0.5);
  expect(split).toEqual([...square, makeAnchor(0, 5)]);
});

it('the nearest point is never farther than any other point of the path', () => {
  fc.assert(
    fc.property(drawnPaths, fc.boolean(), coordinate, coordinate, (path, closed, x, y) => {
      const found = nearestOnSubpath(path, closed, x, y)!;
      expect(Math.hypot(found.x - x, found.y - y)).toBeCloseTo(found.d, 9);
      const sampled = flattenSubpath(path, closed, 0.05).map(p => Math.hypot(p.x - x, p.y - y));
      // The sampled points lie on the path, so the true distance can't exceed the smallest of
      // theirs. The 0.1 leaves room for an inexact search.
      expect(found.d).toBeLessThan(Math.min(...sampled) + 0.1);
    }),
  );
  expect(nearestOnSegment(line, 5, 3)).toEqual({ t: 0.5, x: 5, y: 0, d: 3 });
  expect(nearestOnSegment([0, 0, 0, 0, 1000, 0, 1000, 0], 20, 2)).toMatchObject({ x: 20, d: 2 });
  expect(nearestOnSubpath([makeAnchor(1, 1)], true, 0, 0)).toBeNull();
  // The center of a circle has the same distance from all points, so the refinement must not diverge.
  expect(nearestOnSubpath(ellipseAnchors(-10, -10, 20, 20), true, 0, 0)!.d).toBeCloseTo(10, 1);
});

it('measures lengths and finds the place at a length', () => {
  fc.assert(
    fc.property(segments, parameter, (segment, share) => {
      const length = effectiveSegmentLength(segment);
      const [left] = splitCubic(segment, tAtLength(segment, length * share));
      expect(Math.abs(effectiveSegmentLength(left) - length * share)).toBeLessThan(0.01 * length + 0.1);
    }),
  );
  expect(subpathLength(ellipseAnchors(0, 0, 20, 20), true)).toBeCloseTo(20 * Math.PI, 0);
  const handled: Segment = [0, 0, 2, 0, 4, 0, 10, 0];
  expect(isEffectivelyStraight(handled)).toBe(true);
  // Handles on the line between the ends only change the speed. One at -2 makes the curve run
  // backwards first, so its length is no longer the distance between its ends.
  expect(isEffectivelyStraight([0, 0, -2, 0, 4, 0, 10, 0])).toBe(false);
  for (const segment of [line, handled]) {
    // `t` isn't the share of the length, even on a line: with the handles on the ends, t = 0.25
    // gives x = 10 * (3 * 0.0625 - 2 * 0.015625) = 1.5625, not 2.5.
    expect(cubicPoint(segment, tAtLength(segment, 2.5)).x).toBeCloseTo(2.5, 9);
    expect([tAtLength(segment, -1), tAtLength(segment, 11)]).toEqual([0, expect.closeTo(1, 6)]);
  }
});

it('flattens to one piece for a line and to at most 512 for a curve', () => {
  expect(pieceCount(line, 0)).toBe(1);
  expect(pieceCount([0, 0, 0, 1e7, 1e7, 1e7, 1e7, 0], 0.01)).toBe(512);
  const curve: Segment = [0, 0, 0, 10, 10, 10, 10, 0];
  // A tolerance of 0 counts as 0.0001, which avoids a division by zero. This curve then needs 326
  // pieces, so the two counts aren't equal merely because of the limit of 512.
  expect(pieceCount(curve, 0)).toBe(pieceCount(curve, 0.0001));
  // The speed along this curve is 30 * (1 - 2t(1 - t)), which adds up to a length of exactly 20.
  expect(segmentLength(curve, 1e-4)).toBeCloseTo(20, 3);
  expect(flattenSubpath(roundedRectAnchors(0, 0, 1, 1), true)).toHaveLength(5);
  expect(flattenSubpath([], true)).toEqual([]);
});

it('a path run backwards turns the other way, however far away it lies', () => {
  const square = roundedRectAnchors(1e7, 1e7, 10, 10);
  expect(signedArea(square)).toBe(100);
  expect(signedArea(reverseAnchors(square))).toBe(-100);
  expect(signedArea(ellipseAnchors(0, 0, 20, 20))).toBeGreaterThan(300);
  // Two anchors can enclose an area if their handles bend the edges apart: one edge bulges towards
  // positive y, the way back towards negative y. With straight edges, the way back covers the same
  // line.
  const leaf = [makeAnchor(0, 0, 10, -10, 10, 10), makeAnchor(40, 0, 30, 10, 30, -10)];
  expect([leaf, [makeAnchor(0, 0), makeAnchor(40, 0)]].map(enclosesArea)).toEqual([true, false]);
});

it('short lists have no segments and small bounds', () => {
  const single = [makeAnchor(3, 4)];
  expect([segmentCount(single, true), segmentCount(single, false)]).toEqual([0, 0]);
  expect(subpathBounds(single, true)).toEqual({ x: 3, y: 4, w: 0, h: 0 });
  expect(subpathBounds([], false)).toBeNull();
  expect(subpathsBounds([{ anchors: [], closed: false }])).toBeNull();
  // The empty list must be skipped, not counted as a point at the origin, or the bounds would
  // start at y = 0 and be 10 high.
  const both = [single, [], [makeAnchor(0, 10)]].map(anchors => ({ anchors, closed: false }));
  expect(subpathsBounds(both)).toEqual({ x: 0, y: 4, w: 3, h: 6 });
});

it('smooth handles lie along the line between the neighbors, at the ends towards the only one', () => {
  const path = [makeAnchor(0, 0), { ...makeAnchor(3, 3), corner: { r: 1 } }, makeAnchor(6, 0)];
  // The neighbors (0, 0) and (6, 0) give a horizontal direction. Each handle is a third as long as
  // the distance to its neighbor: √18 / 3 = √2.
  expect(smoothAnchor(path, 1, false)).toEqual({
    x: 3,
    y: 3,
    ix: 3 - Math.SQRT2,
    iy: 3,
    ox: 3 + Math.SQRT2,
    oy: 3,
    corner: { r: 1 },
  });
  // The start of an open path has only the neighbor (3, 3), so its outgoing handle ends a third of
  // the way there, at (1, 1), and the incoming one stays on the anchor.
  expect(smoothAnchor(path, 0, false)).toMatchObject({
    ix: 0,
    iy: 0,
    ox: expect.closeTo(1),
    oy: expect.closeTo(1),
  });
  expect(smoothAnchor(path, 0, true).ix).not.toBe(0);
  expect(smoothAnchor([path[0]], 0, false)).toEqual(path[0]);
});
