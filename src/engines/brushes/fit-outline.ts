import { makeAnchor } from '../../core/geometry/curves';
import { fitCurves } from '../../core/geometry/fit-curves';
import type { Anchor, Point } from '../../core/geometry/types';
import type { OutlinePoint } from './stroke-outline';

/** Fits a closed path to an outline. It is smooth everywhere except at corners. */
export function fitOutlinePolygon(points: readonly OutlinePoint[], tolerance = 0.05): Anchor[] {
  const count = points.length;
  if (count < 3) return points.map(({ x, y }) => makeAnchor(x, y));
  const first = points.findIndex(({ corner }) => corner);
  if (first < 0) {
    const across = directionOf(points[count - 1], points[1]);
    const ends = { start: across, end: { x: -across.x, y: -across.y } };
    return closeRing(fitCurves([...points, points[0]], tolerance * tolerance, ends));
  }
  const pieces: OutlinePoint[][] = [[points[first]]];
  for (let i = 1; i <= count; i++) {
    const point = points[(first + i) % count];
    pieces[pieces.length - 1].push(point);
    if (point.corner && i < count) pieces.push([point]);
  }
  const anchors: Anchor[] = [makeAnchor(points[first].x, points[first].y)];
  pieces.forEach((piece, i) => {
    const fitted = fitPiece(piece, pieces.at(i - 1)!, pieces[(i + 1) % pieces.length], tolerance);
    const last = anchors[anchors.length - 1];
    last.ox = fitted[0].ox;
    last.oy = fitted[0].oy;
    for (let k = 1; k < fitted.length; k++) anchors.push(fitted[k]);
  });
  return closeRing(anchors);
}

function fitPiece(
  piece: readonly OutlinePoint[],
  before: readonly OutlinePoint[],
  after: readonly OutlinePoint[],
  tolerance: number,
): Anchor[] {
  if (piece.length === 2 || isStraight(piece)) {
    const [a, b] = [piece[0], piece[piece.length - 1]];
    return [makeAnchor(a.x, a.y), makeAnchor(b.x, b.y)];
  }
  const start = smoothDirection(endDirection(piece[0], piece[1], piece[2]), before.at(-1)!, before.at(-2)!);
  const end = smoothDirection(endDirection(piece.at(-1)!, piece.at(-2)!, piece.at(-3)!), after[0], after[1]);
  return fitCurves(piece, tolerance * tolerance, { start, end });
}

/**
 * Returns the direction of the line from `near` to `far` if it is almost equal to the given one, or else the
 * given one.
 */
function smoothDirection(direction: Point, near: Point, far: Point): Point {
  const straight = directionOf(far, near);
  return straight.x * direction.x + straight.y * direction.y > 0.998 ? straight : direction;
}

/** Merges the last anchor with the first one, which is at the same position. */
function closeRing(anchors: Anchor[]): Anchor[] {
  if (anchors.length < 2) return anchors;
  const { ix, iy } = anchors.pop()!;
  anchors[0] = { ...anchors[0], ix, iy };
  return anchors;
}

function isStraight(piece: readonly Point[]): boolean {
  const [a, b] = [piece[0], piece[piece.length - 1]];
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  const length = Math.sqrt(dx * dx + dy * dy);
  if (length < 1e-9) return false;
  return piece.every(({ x, y }) => {
    const along = ((x - a.x) * dx + (y - a.y) * dy) / length;
    return (
      Math.abs((x - a.x) * dy - (y - a.y) * dx) < 1e-6 * length && along > -1e-6 && along < length + 1e-6
    );
  });
}

/** Returns the direction at the first of three points, on the circle through them. */
function endDirection(a: Point, b: Point, c: Point): Point {
  const [near, far] = [Math.hypot(b.x - a.x, b.y - a.y), Math.hypot(c.x - b.x, c.y - b.y)];
  const [first, next] = [directionOf(a, b), directionOf(b, c)];
  const turn = Math.atan2(first.x * next.y - first.y * next.x, first.x * next.x + first.y * next.y);
  const back = (-turn * near) / (near + far || 1);
  const [cos, sin] = [Math.cos(back), Math.sin(back)];
  return { x: first.x * cos - first.y * sin, y: first.x * sin + first.y * cos };
}

function directionOf(from: Point, to: Point): Point {
  const [x, y] = [to.x - from.x, to.y - from.y];
  const length = Math.sqrt(x * x + y * y) || 1;
  return { x: x / length, y: y / length };
}
