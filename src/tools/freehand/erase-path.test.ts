/*
 * Checks which pieces `erasePathPieces` leaves of a line, a square and a circle. The table
 * compares rounded coordinates for typical cuts, and the last test checks that the remains keep
 * their position, straightness and corner data.
 */
import { expect, test } from 'vitest';
import { makeAnchor, nearestOnSubpath, subpathLength } from '../../core/geometry/curves';
import { ellipseAnchors, roundedRectAnchors } from '../../core/geometry/shapes';
import type { Anchor, Subpath } from '../../core/geometry/types';
import { erasePathPieces } from './erase-path';

const line: Subpath = { closed: false, anchors: [makeAnchor(0, 0), makeAnchor(100, 0)] };
const square: Subpath = { closed: true, anchors: roundedRectAnchors(0, 0, 100, 100) };
const circle: Subpath = { closed: true, anchors: ellipseAnchors(0, 0, 100, 100) };

/** Erases with a radius of 6 on the way from one place to another. */
function erase(path: Subpath, [x, y]: number[], [toX, toY]: number[] = [x, y]): number[][] | undefined {
  // Without a second place, the eraser stays where it is. The optional chaining below turns null,
  // for an untouched path, into undefined.
  const pieces = erasePathPieces(path, { from: { x, y }, to: { x: toX, y: toY }, radius: 6 });
  return pieces?.map(piece => piece.flatMap(anchor => [Math.round(anchor.x), Math.round(anchor.y)]));
}

// Undefined means untouched, while an empty list means that nothing is left. A radius of 6 at 50
// cuts from 44 to 56, and a point 7 away misses.
test.each<[string, Subpath, number[], number[] | undefined, number[][] | undefined]>([
  ['beside the path', line, [50, 7], undefined, undefined],
  [
    'across its middle',
    line,
    [50, 20],
    [50, -20],
    [
      [0, 0, 44, 0],
      [56, 0, 100, 0],
    ],
  ],
  ['at its end', line, [100, 0], undefined, [[0, 0, 94, 0]]],
  ['all of it', line, [0, 0], [100, 0], []],
  ['the start of a closed path', square, [0, 0], undefined, [[6, 0, 100, 0, 100, 100, 0, 100, 0, 6]]],
  [
    'two sides of a closed path',
    square,
    [50, -20],
    [50, 120],
    [
      [56, 0, 100, 0, 100, 100, 56, 100],
      [44, 100, 0, 100, 0, 0, 44, 0],
    ],
  ],
])('erases %s', (_name, path, from, to, pieces) => {
  // The order of the pieces doesn't matter here, but the order of points within each piece does.
  const sorted = (all?: number[][]) => all?.map(String).sort();
  expect(sorted(erase(path, from, to))).toEqual(sorted(pieces));
});

test('what is left lies where it was, straight lines without handles and corners with their rounding', () => {
  const [arc] = erasePathPieces(circle, { from: { x: 50, y: 0 }, to: { x: 50, y: 0 }, radius: 6 })!;
  for (const { x, y } of arc) expect(nearestOnSubpath(circle.anchors, true, x, y)!.d).toBeLessThan(1e-6);
  // The eraser takes about 6 on each side. The curve makes it slightly more than 12, which the
  // coarse precision allows.
  expect(subpathLength(arc, false)).toBeCloseTo(subpathLength(circle.anchors, true) - 12, 0);

  const corner = { r: 8 };
  const rounded = square.anchors.map((anchor): Anchor => ({ ...anchor, corner }));
  const [piece] = erasePathPieces(
    { closed: true, anchors: rounded },
    { from: { x: 50, y: 0 }, to: { x: 50, y: 0 }, radius: 6 },
  )!;
  // The cut in the top side adds a plain anchor at each end, and the four original corners between
  // them keep their rounding.
  expect(piece.map(anchor => anchor.corner)).toEqual([undefined, corner, corner, corner, corner, undefined]);
  expect(piece.every(({ x, y, ix, iy, ox, oy }) => x === ix && y === iy && x === ox && y === oy)).toBe(true);
});
