/*
 * These tests pin down how anchors are removed from a path while its outline is refitted. Each one
 * calls the short wrapper below with the indexes to drop and then compares shape, area, handles or
 * array identity with the path before.
 */
import { expect, test } from 'vitest';
import { insertAnchorAt, makeAnchor, nearestOnSubpath, signedArea } from '../../core/geometry/curves';
import { fitSegmentHandles } from '../../core/geometry/fit-cubic';
import { removeAnchorsAndRefit, sampleSpan } from '../../core/geometry/refit-anchors';
import { ellipseAnchors, roundedRectAnchors } from '../../core/geometry/shapes';
import type { Anchor } from '../../core/geometry/types';

const circle = ellipseAnchors(0, 0, 100, 100);
const square = roundedRectAnchors(0, 0, 90, 90);
const remove = (anchors: readonly Anchor[], closed: boolean, ...indexes: number[]) =>
  removeAnchorsAndRefit(anchors, closed, new Set(indexes));

test('an anchor that only lay on a curve leaves no trace', () => {
  // The new anchor lands at index 4, on the segment that closes the circle, so its removal also
  // tests the wrap from the last anchor to the first.
  const before = insertAnchorAt(circle, true, 3, 0.3);
  const after = remove(before, true, 4)!;
  expect(after).toHaveLength(4);
  for (const { x, y } of sampleSpan(before, 0, 0, true)) {
    expect(nearestOnSubpath(after, true, x, y)!.d).toBeLessThan(0.01);
  }
  const edge = insertAnchorAt(square, true, 0, 0.3);
  expect(remove(edge, true, 1)).toEqual(square);
});

test('half a circle stays nearly round with a single segment', () => {
  const after = remove(circle, true, 1)!;
  expect(signedArea(after) / signedArea(circle)).toBeCloseTo(1, 2);
  expect([after[0].ix, after[0].iy]).toEqual([circle[0].ix, circle[0].iy]);
});

test('what may go', () => {
  const line = [0, 10, 20].map(x => makeAnchor(x, 0));
  // `toBe` demands the same array: with both ends and a nonexistent index there is nothing to
  // remove.
  expect(remove(line, false, 0, 2, 7)).toBe(line);
  expect(remove(line, false, 0, 1)).toEqual([line[0], line[2]]);
  expect(remove(line, true, 0, 1)).toBeNull();
  const rounded = { ...square[0], corner: { r: 5 } };
  expect(remove([rounded, ...square.slice(1)], true, 2)![0].corner).toEqual({ r: 5 });
});

test('points on a line are no riddle', () => {
  const along = [0, 3, 9].map(x => ({ x, y: 0 }));
  // Both tangents are perpendicular to the line, so each handle gets a third of the span: 9 / 3 =
  // 3.
  const [, , ...handles] = fitSegmentHandles(along, { x: 0, y: 1 }, { x: 0, y: 1 });
  expect(handles).toEqual([0, 3, 9, 3, 9, 0]);
});
