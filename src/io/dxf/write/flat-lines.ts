import {
  flattenSegment,
  flattenSubpath,
  segmentAt,
  segmentCount,
  splitCubic,
} from '../../../core/geometry/curves';
import type { Anchor, Point, Segment } from '../../../core/geometry/types';

/** How far flattened curves may stray: a hundredth of a millimetre in points, whatever unit the file has. */
export const DXF_TOLERANCE = 0.72 / 25.4;

/** A flattened line; a closed one ends with its first point. */
export function polylineOf(anchors: readonly Anchor[], closed: boolean): Point[] {
  const points = flattenSubpath(anchors, closed, DXF_TOLERANCE);
  const [first, last] = [points[0], points[points.length - 1]];
  return closed && first && (first.x !== last.x || first.y !== last.y) ? [...points, first] : points;
}

/** Of shorter steps, in points, files round off the direction. */
const SAME = 0.0005;

/**
 * An outline as a polygon, without points that lie on each other. A wide line along it shows each corner: `mostTurn` says, in
 * radians, how sharp these may be where a curve has none.
 */
export function polygonOf(anchors: readonly Anchor[], closed: boolean, mostTurn = 2 * Math.PI): Point[] {
  const isSame = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y) < SAME;
  if (!anchors.length) return [];
  const points: Point[] = [{ x: anchors[0].x, y: anchors[0].y }];
  const add = (_x0: number, _y0: number, x: number, y: number) => {
    if (!isSame({ x, y }, points[points.length - 1])) points.push({ x, y });
  };
  for (let i = 0; i < segmentCount(anchors, closed); i++)
    for (const piece of gentlePieces(segmentAt(anchors, i), mostTurn))
      flattenSegment(piece, DXF_TOLERANCE, add);
  if (closed && points.length > 2 && isSame(points[0], points[points.length - 1])) points.pop();
  return points;
}

/**
 * A polygon that begins where both edges are long. Some programs take an outline as closed once it is back within a dot of its
 * first point, and fill what lies between its last steps and the next outline.
 */
export function startingApart(polygon: readonly Point[]): Point[] {
  const lengths = polygon.map(({ x, y }, i) => {
    const next = polygon[(i + 1) % polygon.length];
    return Math.hypot(next.x - x, next.y - y);
  });
  const shorter = lengths.map((length, i) => Math.min(length, lengths.at(i - 1)!));
  const start = shorter.indexOf(shorter.reduce((most, each) => Math.max(most, each), 0));
  return [...polygon.slice(start), ...polygon.slice(0, start)];
}

/** Where a curve turns round on the spot, it has a corner after all. */
const MOST_HALVINGS = 16;

function gentlePieces(curve: Segment, mostTurn: number, halvings = 0): Segment[] {
  if (halvings === MOST_HALVINGS || turnOf(curve) <= mostTurn) return [curve];
  return splitCubic(curve, 0.5).flatMap(half => gentlePieces(half, mostTurn, halvings + 1));
}

/** How far a curve turns at most, as its handles do. */
function turnOf([x0, y0, x1, y1, x2, y2, x3, y3]: Segment): number {
  const legs = [
    [x1 - x0, y1 - y0],
    [x2 - x1, y2 - y1],
    [x3 - x2, y3 - y2],
  ].filter(([x, y]) => Math.hypot(x, y) > 1e-9);
  let turn = 0;
  for (const [i, [x, y]] of legs.slice(1).entries()) {
    const [ax, ay] = legs[i];
    turn += Math.abs(Math.atan2(ax * y - ay * x, ax * x + ay * y));
  }
  return turn;
}
