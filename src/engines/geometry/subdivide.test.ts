/*
 * Checks that outlines can be cut into short segments and merged again without changing shape. The
 * first group covers the number of pieces, their handles and the closing segment; the second feeds
 * cut outlines to `mergeAnchorsAfterStroke` and then tries anchors that have to stay. `toBe` is
 * used where the same array must come back, not just an equal one.
 */
import { describe, expect, test } from 'vitest';
import { flattenSubpath, makeAnchor, nearestOnSubpath, segmentAt } from '../../core/geometry/curves';
import { ellipseAnchors } from '../../core/geometry/shapes';
import type { Anchor } from '../../core/geometry/types';
import { mergeAnchorsAfterStroke } from './merge-anchors';
import { densifyInBrush, subdivideForWarp } from './subdivide';

const line = [makeAnchor(0, 0), makeAnchor(100, 0)];
const square = [makeAnchor(0, 0), makeAnchor(10, 0), makeAnchor(10, 10), makeAnchor(0, 10)];
const everywhere = { x: -2500, y: -5, w: 5000, h: 10 };

/** How far the outline of one list strays from that of the other. */
function strays(a: Anchor[], b: Anchor[], closed: boolean): number {
  // Measures one way only: parts of `b` that `a` leaves out go unnoticed.
  return Math.max(...flattenSubpath(a, closed, 0.01).map(({ x, y }) => nearestOnSubpath(b, closed, x, y)!.d));
}

describe('cutting segments', () => {
  test('a line becomes equal pieces with handles at their thirds', () => {
    // 100 / 11.11 is just above 9 and rounds up to 10 pieces of length 10, so anchor 4 lies at 40.
    const cut = densifyInBrush(line, false, everywhere, 11.11);
    expect(cut).toHaveLength(11);
    expect(cut.every(({ y, iy, oy }) => y === 0 && iy === 0 && oy === 0)).toBe(true);
    expect(cut[4].x).toBeCloseTo(40);
    expect([cut[4].ix, cut[4].ox]).toEqual([expect.closeTo(40 - 10 / 3), expect.closeTo(40 + 10 / 3)]);
    expect(cut[0].ox).toBeCloseTo(10 / 3);
  });

  test('only segments near the brush are cut, and never into too many pieces', () => {
    const away = densifyInBrush(line, false, { x: 20, y: 1, w: 60, h: 30 }, 10);
    expect(away).toEqual(line);
    // A box that merely touches the line counts as near, and the whole segment is cut, not just
    // the part from 20 to 80.
    expect(densifyInBrush(line, false, { x: 20, y: 0, w: 60, h: 30 }, 10)).toHaveLength(11);
    // 1000 pieces would be needed, but a segment gets at most 64 here and 32 for a warp.
    expect(densifyInBrush(line, false, everywhere, 0.1)).toHaveLength(65);
    // The first side takes 9 of the 15 extra anchors, the second the remaining 6, and the others
    // stay whole: 4 + 15 = 19.
    expect(densifyInBrush(square, true, everywhere, 1, 15)).toHaveLength(19);
    expect(subdivideForWarp(line, false, 0.1)).toHaveLength(33);
    expect(densifyInBrush(line, false, everywhere, 0)).toBe(line);
  });

  test('a closed list keeps its outline, also along the closing segment', () => {
    const circle = ellipseAnchors(0, 0, 100, 100);
    const cut = subdivideForWarp(circle, true, 20);
    expect(cut.length).toBeGreaterThan(16);
    expect(strays(cut, circle, true)).toBeLessThan(0.01);
    const around = subdivideForWarp(square, true, 5);
    // The closing side runs from (0, 10) up to (0, 0), so its last handle has a positive y. It
    // belongs to the first anchor, which is patched after all others are done; the input anchor
    // must not change.
    expect(segmentAt(around, around.length - 1)[5]).toBeGreaterThan(0);
    expect(around[0].iy).toBeGreaterThan(0);
    expect(square[0]).toEqual(makeAnchor(0, 0));
  });
});

describe('merging anchors', () => {
  test('what was cut without being bent comes together again', () => {
    const circle = ellipseAnchors(0, 0, 100, 100);
    const merged = mergeAnchorsAfterStroke(subdivideForWarp(circle, true, 20), true, 0.1);
    expect(merged.length).toBeLessThanOrEqual(8);
    expect(strays(merged, circle, true)).toBeLessThan(0.2);
    expect(mergeAnchorsAfterStroke(subdivideForWarp(line, false, 10), false, 0.1)).toHaveLength(2);
  });

  test('corners, cusps and the last few anchors stay', () => {
    expect(mergeAnchorsAfterStroke(square, true, 0.1)).toBe(square);
    const bent = [makeAnchor(0, 0), makeAnchor(10, 0), makeAnchor(20, 5, 15, 0)];
    expect(mergeAnchorsAfterStroke(bent, false, 5)).toBe(bent);
    // Both handles lie at (6, 0), so the curve overshoots the anchor and turns back there.
    const cusp = [makeAnchor(0, 0), makeAnchor(5, 0, 6, 0, 6, 0), makeAnchor(10, 0)];
    expect(mergeAnchorsAfterStroke(cusp, false, 5)).toBe(cusp);
    const collinear = [makeAnchor(0, 0), makeAnchor(5, 0), makeAnchor(10, 0), makeAnchor(10, 10)];
    expect(mergeAnchorsAfterStroke(collinear, true, 0.1)).toHaveLength(3);
    // The middle anchor is just as redundant here, but a closed outline isn't reduced below three
    // anchors, whereas the open line above came down to two.
    expect(mergeAnchorsAfterStroke(collinear.slice(0, 3), true, 0.1)).toHaveLength(3);
  });
});
