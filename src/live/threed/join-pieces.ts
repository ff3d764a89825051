import { inflateRect, pointsBounds, rectsIntersect } from '../../core/bounds/rects';
import type { Rect } from '../../core/geometry/types';
import type { SpaceFace } from './face-order';
import type { Projection } from './projection';
import type { Point2, Ring } from './rings';

/**
 * Replaces the pieces of cut faces with the whole face, at the position of the last piece. Pieces stay where
 * another face lies between them in the order and covers an earlier one.
 */
export function joinPieces(ordered: readonly SpaceFace[], { project }: Projection): SpaceFace[] {
  const piecesOf = new Map<SpaceFace, number[]>();
  ordered.forEach(({ whole }, i) => {
    if (!whole) return;
    const pieces = piecesOf.get(whole);
    if (pieces) pieces.push(i);
    else piecesOf.set(whole, [i]);
  });
  if (!piecesOf.size) return [...ordered];
  const shapes = ordered.map(({ points }): Shape => {
    const ring = points.map(project);
    return { ring, box: inflateRect(pointsBounds(ring.map(([x, y]) => ({ x, y }))), -TOUCHING) };
  });
  const isCovered = (piece: number, last: number): boolean => {
    for (let i = piece + 1; i < last; i++)
      if (ordered[i].whole !== ordered[piece].whole && overlap(shapes[i], shapes[piece])) return true;
    return false;
  };
  const joined: (SpaceFace | null)[] = [...ordered];
  for (const [whole, pieces] of piecesOf) {
    const last = pieces.at(-1)!;
    if (pieces.some(piece => isCovered(piece, last))) continue;
    for (const piece of pieces) joined[piece] = null;
    joined[last] = whole;
  }
  return joined.filter(face => face !== null);
}

interface Shape {
  ring: Ring;
  box: Rect;
}

/** Shapes that overlap by less than this, in points, only touch. */
const TOUCHING = 1e-3;

/** Returns whether two convex shapes overlap. */
const overlap = (a: Shape, b: Shape): boolean =>
  rectsIntersect(a.box, b.box) && !isBeside(a.ring, b.ring) && !isBeside(b.ring, a.ring);

/** Returns whether a line along an edge of `one` separates the shapes. */
function isBeside(one: Ring, other: Ring): boolean {
  return one.some(([x, y], i) => {
    const [toX, toY] = one[(i + 1) % one.length];
    const length = Math.hypot(toX - x, toY - y);
    if (length < TOUCHING) return false;
    const [nx, ny] = [(y - toY) / length, (toX - x) / length];
    const [least, most] = extent(one, nx, ny);
    const [from, to] = extent(other, nx, ny);
    return from > most - TOUCHING || to < least + TOUCHING;
  });
}

/** Returns the range that a shape covers in a direction. */
function extent(ring: Ring, nx: number, ny: number): Point2 {
  let [least, most] = [Infinity, -Infinity];
  for (const [x, y] of ring) {
    const along = x * nx + y * ny;
    if (along < least) least = along;
    if (along > most) most = along;
  }
  return [least, most];
}
