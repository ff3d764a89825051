import { slopeAt, valueAt } from '../../core/geometry/cubic';
import {
  isEffectivelyStraight,
  makeAnchor,
  segmentAt,
  segmentCount,
  splitCubic,
  withEvenHandles,
} from '../../core/geometry/curves';
import type { Anchor, Point, Segment } from '../../core/geometry/types';

/** Defines how artwork is bent: maps each of its points to a new one. */
export interface Bend {
  place(x: number, y: number): Point;
  /** Returns by how many radians the path has turned up to the artwork at `x`. */
  turned(x: number): number;
  /** Positions along x where the bent artwork can have corners. */
  breaks: readonly number[];
  /** The maximum deviation from the exact result. */
  tolerance: number;
}

/** A segment between two breaks is split into at most 2 to this power pieces. */
const MOST_HALVINGS = 8;
const MOST_TURN = Math.PI / 3;

/** Returns the bent anchors of an outline, with as few anchors as the tolerance allows. */
export function mapAnchorsThrough(anchors: readonly Anchor[], closed: boolean, bend: Bend): Anchor[] {
  if (!anchors.length) return [];
  const count = segmentCount(anchors, closed);
  if (!count) {
    const { x, y } = bend.place(anchors[0].x, anchors[0].y);
    return [makeAnchor(x, y)];
  }
  const curves: Segment[] = [];
  for (let i = 0; i < count; i++)
    for (const piece of cutAtBreaks(withEvenHandles(segmentAt(anchors, i)), bend.breaks))
      bendPiece(piece, bend, 0, curves);
  return joined(curves, closed);
}

function cutAtBreaks(segment: Segment, breaks: readonly number[]): Segment[] {
  const [from, to] = [Math.min(segment[0], segment[6]), Math.max(segment[0], segment[6])];
  const margin = 1e-6 * (to - from);
  const at = breaks.find(x => x > from + margin && x < to - margin);
  if (at === undefined) return [segment];
  let [low, high] = segment[0] < segment[6] ? [0, 1] : [1, 0];
  for (let round = 0; round < 40; round++) {
    const t = (low + high) / 2;
    if (valueAt(segment[0], segment[2], segment[4], segment[6], t) < at) low = t;
    else high = t;
  }
  const rest = breaks.filter(x => x !== at);
  return splitCubic(segment, (low + high) / 2).flatMap(piece => cutAtBreaks(piece, rest));
}

function bendPiece(piece: Segment, bend: Bend, halvings: number, curves: Segment[]): void {
  const isLast = halvings === MOST_HALVINGS;
  const bent =
    isLast || Math.abs(bend.turned(piece[6]) - bend.turned(piece[0])) <= MOST_TURN
      ? bentCubic(piece, bend)
      : null;
  if (bent && isClose(bent, piece, bend)) {
    curves.push(bent);
    return;
  }
  if (bent && isLast) {
    // The artwork is torn apart here, so its direction is meaningless.
    const [x0, y0, , , , , x1, y1] = bent;
    curves.push([x0, y0, x0, y0, x1, y1, x1, y1]);
    return;
  }
  for (const half of splitCubic(piece, 0.5)) bendPiece(half, bend, halvings + 1, curves);
}

/** Returns a cubic curve with the end points and end directions of the bent piece. */
function bentCubic([x0, y0, c1x, c1y, c2x, c2y, x1, y1]: Segment, bend: Bend): Segment {
  const [start, out] = bentEnd(x0, y0, c1x, c1y, c2x, c2y, bend);
  const [end, into] = bentEnd(x1, y1, c2x, c2y, c1x, c1y, bend);
  return [start.x, start.y, out.x, out.y, into.x, into.y, end.x, end.y];
}

/**
 * Returns a bent end point with its handle. The direction is measured slightly inside the piece, since the
 * artwork can break at its end.
 */
function bentEnd(
  x: number,
  y: number,
  handleX: number,
  handleY: number,
  beyondX: number,
  beyondY: number,
  { place }: Bend,
): [end: Point, handle: Point] {
  let [dx, dy] = [handleX - x, handleY - y];
  const isHandle = Math.abs(dx) + Math.abs(dy) > 1e-9;
  if (!isHandle) [dx, dy] = [beyondX - x, beyondY - y];
  const [near, far] = [1e-7, 1e-4];
  const end = place(x + dx * near, y + dy * near);
  if (!isHandle) return [end, end];
  const ahead = place(x + dx * far, y + dy * far);
  const scale = 1 / (far - near);
  return [end, { x: end.x + (ahead.x - end.x) * scale, y: end.y + (ahead.y - end.y) * scale }];
}

/** Whether a cubic curve is close enough to the exactly bent piece. */
function isClose(bent: Segment, piece: Segment, { place, tolerance }: Bend): boolean {
  for (const t of [0.25, 0.5, 0.75]) {
    const wanted = place(
      valueAt(piece[0], piece[2], piece[4], piece[6], t),
      valueAt(piece[1], piece[3], piece[5], piece[7], t),
    );
    const dx = valueAt(bent[0], bent[2], bent[4], bent[6], t) - wanted.x;
    const dy = valueAt(bent[1], bent[3], bent[5], bent[7], t) - wanted.y;
    // Deviations along the curve matter less than those across it.
    const vx = slopeAt(bent[0], bent[2], bent[4], bent[6], t);
    const vy = slopeAt(bent[1], bent[3], bent[5], bent[7], t);
    const speed = Math.sqrt(vx * vx + vy * vy) || 1;
    const along = Math.abs(dx * vx + dy * vy) / speed;
    if (Math.abs(dx * vy - dy * vx) > tolerance * speed || along > 10 * tolerance) return false;
  }
  return true;
}

/** Joins curves to one outline. Gaps are closed with straight lines. */
function joined(curves: readonly Segment[], closed: boolean): Anchor[] {
  const anchors: Anchor[] = [];
  const add = (x: number, y: number) => {
    const last = anchors.at(-1);
    if (last && Math.abs(last.x - x) < 1e-5 && Math.abs(last.y - y) < 1e-5) return last;
    const anchor = makeAnchor(x, y);
    anchors.push(anchor);
    return anchor;
  };
  for (const curve of curves) {
    const [x0, y0, c1x, c1y, c2x, c2y, x1, y1] = curve;
    const start = add(x0, y0);
    const end = makeAnchor(x1, y1);
    anchors.push(end);
    if (isEffectivelyStraight(curve, 1e-5)) continue;
    [start.ox, start.oy] = [c1x, c1y];
    [end.ix, end.iy] = [c2x, c2y];
  }
  const [first, last] = [anchors[0], anchors[anchors.length - 1]];
  if (
    closed &&
    anchors.length > 2 &&
    Math.abs(first.x - last.x) < 1e-5 &&
    Math.abs(first.y - last.y) < 1e-5
  ) {
    anchors.pop();
    [first.ix, first.iy] = [last.ix, last.iy];
  }
  return anchors;
}
