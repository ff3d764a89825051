import { distance } from './cubic';
import {
  effectiveSegmentLength,
  hasInHandle,
  hasOutHandle,
  isStraightSegment,
  makeAnchor,
  segmentAt,
  segmentCount,
  splitCubic,
  tAtLength,
  unitVector,
} from './curves';
import type { Anchor, Point, Segment } from './types';

/** The geometry of a corner, for its widgets and its rounding. */
export interface CornerGeometry extends Point {
  /** Unit vector from the corner back along the edge before it. */
  back: Point;
  /** Unit vector from the corner along the edge after it. */
  ahead: Point;
  /** The angle between the two edges in radians. */
  theta: number;
  /** Unit vector halfway between the two edges. */
  bisector: Point;
}

/** The result of rounding an anchor's live corner. */
export interface LiveCorner {
  /**
   * Distance from the corner, along both edges, at which the rounding starts; 0 for a corner that stays
   * sharp.
   */
  d: number;
  /** Whether the edges were too short for the requested radius. */
  limited: boolean;
  geom: CornerGeometry | null;
}

/** Rounds every corner between two straight edges by one radius. */
export function roundAnchorCorners(anchors: Anchor[], closed: boolean, radius: number): Anchor[] {
  if (!(radius > 0) || anchors.length < 3) return anchors;
  const rounded = anchors.map((anchor, i) =>
    isBetweenLines(anchors, closed, i) ? { ...anchor, corner: { r: radius } } : anchor,
  );
  return applyLiveCorners(rounded, closed);
}

/** Whether neither edge at an anchor has handles. */
function isBetweenLines(anchors: readonly Anchor[], closed: boolean, index: number): boolean {
  const anchor = anchors[index];
  const before = neighbor(anchors, closed, index, -1);
  const after = neighbor(anchors, closed, index, 1);
  if (!before || !after || hasInHandle(anchor) || hasOutHandle(anchor)) return false;
  return !hasOutHandle(before) && !hasInHandle(after);
}

/**
 * Returns the directions from an anchor along the path, backward and forward. Null at the ends of an open
 * path.
 */
function cornerDirections(
  anchors: readonly Anchor[],
  closed: boolean,
  index: number,
): { back: Point; ahead: Point } | null {
  const anchor = anchors[index];
  const before = neighbor(anchors, closed, index, -1);
  const after = neighbor(anchors, closed, index, 1);
  if (!before || !after) return null;
  const { x, y } = anchor;
  const back =
    unitVector(x, y, anchor.ix, anchor.iy) ??
    unitVector(x, y, before.ox, before.oy) ??
    unitVector(x, y, before.x, before.y);
  const ahead =
    unitVector(x, y, anchor.ox, anchor.oy) ??
    unitVector(x, y, after.ix, after.iy) ??
    unitVector(x, y, after.x, after.y);
  return back && ahead && { back, ahead };
}

/** Returns the corner at an anchor, or null if the path is almost straight there or folds back on itself. */
export function cornerGeometry(
  anchors: readonly Anchor[],
  closed: boolean,
  index: number,
): CornerGeometry | null {
  const directions = cornerDirections(anchors, closed, index);
  if (!directions) return null;
  const { back, ahead } = directions;
  const theta = angleBetween(back, ahead);
  if (theta > Math.PI - 0.02 || theta < 0.02) return null;
  const bisector = unitVector(0, 0, back.x + ahead.x, back.y + ahead.y);
  return bisector && { x: anchors[index].x, y: anchors[index].y, back, ahead, theta, bisector };
}

/** Returns the distance from a corner of angle `theta` at which a circle of this radius touches its edges. */
export function tangentDistance(radius: number, theta: number): number {
  return radius / Math.tan(theta / 2);
}

/** Returns the radius of the circle that touches both edges at this distance from the corner. */
export function radiusForDistance(distance: number, theta: number): number {
  return distance * Math.tan(theta / 2);
}

export function hasCornerRadii(anchors: readonly Anchor[]): boolean {
  for (let i = 0; i < anchors.length; i++) if (cornerRadius(anchors[i]) > 0) return true;
  return false;
}

/** Returns for each anchor how much of its edges the live corner takes: at most half of the shorter one. */
export function liveCornerRadii(anchors: readonly Anchor[], closed: boolean): LiveCorner[] {
  const count = segmentCount(anchors, closed);
  return anchors.map((anchor, i) => {
    const radius = cornerRadius(anchor);
    const geom = radius > 0 ? cornerGeometry(anchors, closed, i) : null;
    if (!geom) return { d: 0, limited: false, geom: null };
    const wanted = anchor.corner?.rounding === 'relative' ? radius : tangentDistance(radius, geom.theta);
    const arriving = effectiveSegmentLength(segmentAt(anchors, i === 0 ? count - 1 : i - 1));
    const leaving = effectiveSegmentLength(segmentAt(anchors, i));
    const limit = Math.min(arriving, leaving) / 2;
    return { d: Math.min(wanted, limit), limited: wanted > limit + 1e-6, geom };
  });
}

/**
 * Returns the path as drawn with its live corners, or the same array if there are none. The returned anchors
 * have no live corners any more, so that an expanded path isn't rounded twice.
 */
export function applyLiveCorners(anchors: Anchor[], closed: boolean): Anchor[] {
  if (anchors.length < 3 || !hasCornerRadii(anchors)) return anchors;
  const corners = liveCornerRadii(anchors, closed);
  const count = segmentCount(anchors, closed);
  const edges: Segment[] = [];
  for (let i = 0; i < count; i++) {
    edges.push(trimSegment(segmentAt(anchors, i), corners[i].d, corners[(i + 1) % anchors.length].d));
  }
  const result: Anchor[] = [];
  for (let i = 0; i < anchors.length; i++) {
    const before: Segment | undefined = edges[i === 0 && closed ? count - 1 : i - 1];
    const after: Segment | undefined = edges[i];
    const { d, geom } = corners[i];
    if (d > 0 && geom && before && after) {
      const first = makeAnchor(before[6], before[7], before[4], before[5]);
      const second = makeAnchor(after[0], after[1], after[0], after[1], after[2], after[3]);
      joinCorner(first, second, geom, d, anchors[i].corner?.type ?? 'round');
      result.push(first, second);
      continue;
    }
    const { corner: _applied, ...single } = anchors[i];
    if (before) [single.ix, single.iy] = [before[4], before[5]];
    if (after) [single.ox, single.oy] = [after[2], after[3]];
    result.push(single);
  }
  return result;
}

/**
 * Sets the handles between the two anchors that replace a corner. Without handles they form a straight cut.
 */
function joinCorner(first: Anchor, second: Anchor, corner: CornerGeometry, d: number, type: string): void {
  const t = unitVector(corner.x, corner.y, first.x, first.y);
  const r = unitVector(corner.x, corner.y, second.x, second.y);
  if (!t || !r) return;
  if (type === 'round') {
    const length = roundHandle(d, corner.theta);
    first.ox -= t.x * length;
    first.oy -= t.y * length;
    second.ix -= r.x * length;
    second.iy -= r.y * length;
  } else if (type === 'inverted') {
    const length = (4 / 3) * Math.tan(corner.theta / 4) * d * (t.x * r.y - t.y * r.x >= 0 ? 1 : -1);
    first.ox -= t.y * length;
    first.oy += t.x * length;
    second.ix += r.y * length;
    second.iy -= r.x * length;
  }
}

/** Returns the segment shortened by the given lengths at its start and end. */
function trimSegment(segment: Segment, start: number, end: number): Segment {
  if (isStraightSegment(segment)) return trimLine(segment, start, end);
  let kept = segment;
  if (end > 0) kept = splitCubic(kept, tAtLength(kept, effectiveSegmentLength(kept) - end))[0];
  if (start > 0) kept = splitCubic(kept, tAtLength(kept, start))[1];
  return kept;
}

/** Shortens a segment without handles. The result has none either. */
function trimLine([x0, y0, , , , , x1, y1]: Segment, start: number, end: number): Segment {
  const length = distance(x0, y0, x1, y1) || 1;
  const [ux, uy] = [(x1 - x0) / length, (y1 - y0) / length];
  const from = [x0 + ux * start, y0 + uy * start] as const;
  const to = [x1 - ux * end, y1 - uy * end] as const;
  return [...from, ...from, ...to, ...to];
}

/** Returns the handle length of an arc that touches both edges at distance `d` from the corner. */
function roundHandle(d: number, theta: number): number {
  return (4 / 3) * Math.tan((Math.PI - theta) / 4) * radiusForDistance(d, theta);
}

function cornerRadius(anchor: Anchor): number {
  return anchor.corner?.r ?? 0;
}

function neighbor(anchors: readonly Anchor[], closed: boolean, i: number, step: 1 | -1): Anchor | undefined {
  return closed ? anchors[(i + step + anchors.length) % anchors.length] : anchors[i + step];
}

function angleBetween(a: Point, b: Point): number {
  return Math.acos(Math.min(1, Math.max(-1, a.x * b.x + a.y * b.y)));
}
