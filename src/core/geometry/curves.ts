import {
  bendAt,
  distance,
  EPSILON,
  flattenCurve,
  isStraight,
  nearestShare,
  type PieceVisitor,
  slopeAt,
  turningPoint,
  valueAt,
} from './cubic';
import type { Anchor, Matrix, Point, Rect, Segment, Subpath } from './types';

/** Creates an anchor. Without handle arguments it is a corner. */
export function makeAnchor(x: number, y: number, ix = x, iy = y, ox = x, oy = y): Anchor {
  return { x, y, ix, iy, ox, oy };
}

export function hasInHandle(anchor: Anchor): boolean {
  return Math.abs(anchor.ix - anchor.x) > EPSILON || Math.abs(anchor.iy - anchor.y) > EPSILON;
}

export function hasOutHandle(anchor: Anchor): boolean {
  return Math.abs(anchor.ox - anchor.x) > EPSILON || Math.abs(anchor.oy - anchor.y) > EPSILON;
}

/**
 * Whether the outline is smooth at an anchor: it has both handles, and they are on one line. `bend` is the
 * sine of the largest angle between them that still counts as straight.
 */
export function isSmoothAnchor(anchor: Anchor, bend = 0.02): boolean {
  if (!hasInHandle(anchor) || !hasOutHandle(anchor)) return false;
  const [ax, ay] = [anchor.x - anchor.ix, anchor.y - anchor.iy];
  const [bx, by] = [anchor.ox - anchor.x, anchor.oy - anchor.y];
  const lengths = Math.hypot(ax, ay) * Math.hypot(bx, by);
  return Math.abs(ax * by - ay * bx) <= bend * lengths && ax * bx + ay * by > 0;
}

/** Returns the unit vector from one point to another, or null if they coincide. */
export function unitVector(x0: number, y0: number, x1: number, y1: number): Point | null {
  const length = distance(x0, y0, x1, y1);
  return length < EPSILON ? null : { x: (x1 - x0) / length, y: (y1 - y0) / length };
}

/** Returns the number of segments. In a closed path the last anchor is also joined to the first. */
export function segmentCount(anchors: readonly Anchor[], closed: boolean): number {
  if (anchors.length < 2) return 0;
  return closed ? anchors.length : anchors.length - 1;
}

/** Returns the segment from anchor `i` to the next one. After the last anchor comes the first. */
export function segmentAt(anchors: readonly Anchor[], i: number): Segment {
  const a = anchors[i];
  const b = anchors[i + 1 < anchors.length ? i + 1 : 0];
  return [a.x, a.y, a.ox, a.oy, b.ix, b.iy, b.x, b.y];
}

/**
 * Whether a segment has no handles. For handles that merely lie on the straight line, see
 * `isEffectivelyStraight`.
 */
export function isStraightSegment(s: Segment): boolean {
  return isStraight(s[0], s[1], s[2], s[3], s[4], s[5], s[6], s[7]);
}

/**
 * Puts the handles of a straight segment at its thirds, so that it has an even speed and can be bent. Returns
 * other segments unchanged.
 */
export function withEvenHandles(s: Segment): Segment {
  if (!isStraightSegment(s)) return s;
  const [x0, y0, , , , , x1, y1] = s;
  const dx = (x1 - x0) / 3;
  const dy = (y1 - y0) / 3;
  return [x0, y0, x0 + dx, y0 + dy, x1 - dx, y1 - dy, x1, y1];
}

/** Returns the same segment in the opposite direction. */
export function reverseSegment([x0, y0, x1, y1, x2, y2, x3, y3]: Segment): Segment {
  return [x3, y3, x2, y2, x1, y1, x0, y0];
}

/** Returns the part of a segment between two parameters. Straight segments stay without handles. */
export function cubicSubsegment(s: Segment, from: number, to: number): Segment {
  const start = to < 1 ? splitCubic(s, to)[0] : s;
  const part = from > 0 && to > 0 ? splitCubic(start, from / to)[1] : start;
  if (!isStraightSegment(s)) return part;
  const [x0, y0, , , , , x1, y1] = part;
  return [x0, y0, x0, y0, x1, y1, x1, y1];
}

/** Returns copies of the anchors with points and handles transformed by `m`. */
export function transformAnchors(anchors: readonly Anchor[], m: Readonly<Matrix>): Anchor[] {
  const [a, b, c, d, e, f] = m;
  return anchors.map(anchor => {
    const { x, y, ix, iy, ox, oy } = anchor;
    return {
      ...anchor,
      x: a * x + c * y + e,
      y: b * x + d * y + f,
      ix: a * ix + c * iy + e,
      iy: b * ix + d * iy + f,
      ox: a * ox + c * oy + e,
      oy: b * ox + d * oy + f,
    };
  });
}

/** Returns the same path in the opposite direction. */
export function reverseAnchors(anchors: readonly Anchor[]): Anchor[] {
  const reversed: Anchor[] = [];
  for (let i = anchors.length - 1; i >= 0; i--) {
    const a = anchors[i];
    reversed.push({ ...a, ix: a.ox, iy: a.oy, ox: a.ix, oy: a.iy });
  }
  return reversed;
}

/** Returns a copy of an anchor with smooth handles, based on the anchors before and after it. */
export function smoothAnchor(anchors: readonly Anchor[], index: number, closed: boolean): Anchor {
  const anchor = anchors[index];
  const before = anchors[index - 1] ?? (closed ? anchors.at(-1) : undefined);
  const after = anchors[index + 1] ?? (closed ? anchors[0] : undefined);
  if (!before && !after) return { ...anchor };
  const from = before ?? anchor;
  const to = after ?? anchor;
  const span = Math.hypot(to.x - from.x, to.y - from.y) || 1;
  const dx = (to.x - from.x) / span;
  const dy = (to.y - from.y) / span;
  const back = Math.hypot(anchor.x - from.x, anchor.y - from.y) / 3;
  const ahead = Math.hypot(to.x - anchor.x, to.y - anchor.y) / 3;
  return {
    ...anchor,
    ix: anchor.x - dx * back,
    iy: anchor.y - dy * back,
    ox: anchor.x + dx * ahead,
    oy: anchor.y + dy * ahead,
  };
}

/**
 * Returns a new list with an additional anchor on segment `index` at `t`. The shape of the path doesn't
 * change.
 */
export function insertAnchorAt(
  anchors: readonly Anchor[],
  closed: boolean,
  index: number,
  t: number,
): Anchor[] {
  const result = [...anchors];
  if (index < 0 || index >= segmentCount(anchors, closed)) return result;
  const segment = segmentAt(anchors, index);
  if (isStraightSegment(segment)) {
    const { x, y } = cubicPoint(segment, t);
    result.splice(index + 1, 0, makeAnchor(x, y));
    return result;
  }
  const [left, right] = splitCubic(segment, t);
  const end = (index + 1) % anchors.length;
  result[index] = { ...anchors[index], ox: left[2], oy: left[3] };
  result[end] = { ...anchors[end], ix: right[4], iy: right[5] };
  result.splice(index + 1, 0, makeAnchor(left[6], left[7], left[4], left[5], right[2], right[3]));
  return result;
}

/** Returns the point of the curve at `t`. */
export function cubicPoint(s: Segment, t: number): Point {
  return { x: valueAt(s[0], s[2], s[4], s[6], t), y: valueAt(s[1], s[3], s[5], s[7], t) };
}

/** Returns the first derivative of the curve at `t`: its direction and speed. */
export function cubicDerivative(s: Segment, t: number): Point {
  return { x: slopeAt(s[0], s[2], s[4], s[6], t), y: slopeAt(s[1], s[3], s[5], s[7], t) };
}

/** Splits a curve at `t` into two segments. */
export function splitCubic(s: Segment, t: number): [Segment, Segment] {
  const [x0, y0, c1x, c1y, c2x, c2y, x1, y1] = s;
  const ax = x0 + (c1x - x0) * t;
  const ay = y0 + (c1y - y0) * t;
  const bx = c1x + (c2x - c1x) * t;
  const by = c1y + (c2y - c1y) * t;
  const cx = c2x + (x1 - c2x) * t;
  const cy = c2y + (y1 - c2y) * t;
  const abx = ax + (bx - ax) * t;
  const aby = ay + (by - ay) * t;
  const bcx = bx + (cx - bx) * t;
  const bcy = by + (cy - by) * t;
  const x = abx + (bcx - abx) * t;
  const y = aby + (bcy - aby) * t;
  return [
    [x0, y0, ax, ay, abx, aby, x, y],
    [x, y, bcx, bcy, cx, cy, x1, y1],
  ];
}

/** Returns the exact bounds of a segment. */
export function segmentBounds(s: Segment): Rect {
  const box = openBox();
  includePoint(box, s[0], s[1]);
  includeCurve(box, s[0], s[1], s[2], s[3], s[4], s[5], s[6], s[7]);
  return closeBox(box);
}

/** Returns the exact bounds of a path; null without anchors, a rectangle of size 0 for a single one. */
export function subpathBounds(anchors: readonly Anchor[], closed: boolean): Rect | null {
  if (!anchors.length) return null;
  const box = openBox();
  includeAnchors(box, anchors, closed);
  return closeBox(box);
}

/** Returns the exact bounds of all subpaths with anchors, or null if there are none. */
export function subpathsBounds(subpaths: readonly Subpath[]): Rect | null {
  const box = openBox();
  for (const { anchors, closed } of subpaths) includeAnchors(box, anchors, closed);
  return box.x === Number.POSITIVE_INFINITY ? null : closeBox(box);
}

/**
 * Calls `visit` for the straight pieces that approximate a curve with an error of at most `tolerance`: 1 to
 * 512 pieces.
 */
export function flattenSegment(s: Segment, tolerance: number, visit: PieceVisitor): void {
  flattenCurve(s[0], s[1], s[2], s[3], s[4], s[5], s[6], s[7], tolerance, visit);
}

/**
 * Returns the points of a polyline that approximates a path. For a closed path the last point equals the
 * first.
 */
export function flattenSubpath(anchors: readonly Anchor[], closed: boolean, tolerance = 0.25): Point[] {
  if (!anchors.length) return [];
  const points: Point[] = [{ x: anchors[0].x, y: anchors[0].y }];
  flattenAnchors(anchors, closed, tolerance, (_x0, _y0, x, y) => points.push({ x, y }));
  return points;
}

export function segmentLength(s: Segment, tolerance = 0.05): number {
  let length = 0;
  flattenSegment(s, tolerance, (x0, y0, x1, y1) => {
    length += distance(x0, y0, x1, y1);
  });
  return length;
}

export function subpathLength(anchors: readonly Anchor[], closed: boolean, tolerance = 0.05): number {
  let length = 0;
  flattenAnchors(anchors, closed, tolerance, (x0, y0, x1, y1) => {
    length += distance(x0, y0, x1, y1);
  });
  return length;
}

/**
 * Returns the area enclosed by a path, positive if it runs clockwise on screen. An open path is closed by a
 * straight line. Coordinates are relative to the first point, to stay precise far from the origin.
 */
export function signedArea(anchors: readonly Anchor[]): number {
  if (!anchors.length) return 0;
  const { x, y } = anchors[0];
  let doubled = 0;
  flattenAnchors(anchors, true, 0.5, (x0, y0, x1, y1) => {
    doubled += (x0 - x) * (y1 - y) - (x1 - x) * (y0 - y);
  });
  return doubled / 2;
}

/**
 * Whether a closed path encloses an area. Two anchors suffice if the lines between them are curved, as in a
 * leaf.
 */
export function enclosesArea(anchors: readonly Anchor[]): boolean {
  return anchors.length > 2 || Math.abs(signedArea(anchors)) > 1e-9;
}

/** Whether a segment is a straight line within `tolerance`, even if it has handles on that line. */
export function isEffectivelyStraight(s: Segment, tolerance = EPSILON): boolean {
  if (isStraightSegment(s)) return true;
  const dx = s[6] - s[0];
  const dy = s[7] - s[1];
  const chord = Math.sqrt(dx * dx + dy * dy);
  if (chord < EPSILON) return false;
  for (let i = 2; i < 6; i += 2) {
    const x = s[i] - s[0];
    const y = s[i + 1] - s[1];
    if (Math.abs(x * dy - y * dx) / chord > tolerance) return false;
    const along = (x * dx + y * dy) / chord;
    if (along < -tolerance || along > chord + tolerance) return false;
  }
  return true;
}

/** Returns the length of a segment. Exact for straight lines. */
export function effectiveSegmentLength(s: Segment): number {
  return isEffectivelyStraight(s) ? distance(s[0], s[1], s[6], s[7]) : segmentLength(s);
}

/** Returns the parameter at which the curve has reached `length` from its start; 1 if it is shorter. */
export function tAtLength(s: Segment, length: number): number {
  if (length <= 0) return 0;
  if (isEffectivelyStraight(s)) {
    const chord = distance(s[0], s[1], s[6], s[7]);
    return chord < EPSILON ? 0 : tForChordRatio(s, Math.min(1, length / chord));
  }
  const steps = 256;
  let run = 0;
  let x0 = s[0];
  let y0 = s[1];
  for (let k = 1; k <= steps; k++) {
    const x1 = valueAt(s[0], s[2], s[4], s[6], k / steps);
    const y1 = valueAt(s[1], s[3], s[5], s[7], k / steps);
    const step = distance(x0, y0, x1, y1);
    if (run + step >= length) return (k - 1 + (length - run) / Math.max(step, EPSILON)) / steps;
    run += step;
    x0 = x1;
    y0 = y1;
  }
  return 1;
}

/**
 * Returns the parameter at which a straight segment has covered `ratio` of its chord. With handles, points
 * don't move evenly with the parameter, so this searches for it.
 */
function tForChordRatio(s: Segment, ratio: number): number {
  const chord = distance(s[0], s[1], s[6], s[7]);
  let low = 0;
  let high = 1;
  for (let round = 0; round < 40; round++) {
    const t = (low + high) / 2;
    const x = valueAt(s[0], s[2], s[4], s[6], t);
    const y = valueAt(s[1], s[3], s[5], s[7], t);
    if (distance(s[0], s[1], x, y) / chord < ratio) low = t;
    else high = t;
  }
  return (low + high) / 2;
}

/** The point of a segment at `t`, which is nearest to another point. `d` is its distance from that. */
export interface NearestPoint extends Point {
  t: number;
  d: number;
}

/**
 * Returns the point on a segment that is nearest to a given point. Samples the curve and refines each local
 * minimum of the distance, since the nearest sample isn't always next to the nearest point.
 */
export function nearestOnSegment(s: Segment, x: number, y: number): NearestPoint {
  if (isStraightSegment(s)) return nearestOnLine(s, x, y);
  let nearest = 0;
  let least = Number.POSITIVE_INFINITY;
  let before = Number.POSITIVE_INFINITY;
  let here = squaredDistanceAt(s, 0, x, y);
  for (let k = 0; k <= NEAREST_SAMPLES; k++) {
    const after =
      k < NEAREST_SAMPLES ? squaredDistanceAt(s, (k + 1) / NEAREST_SAMPLES, x, y) : Number.POSITIVE_INFINITY;
    if (here < before && here <= after) {
      const t = refineNearest(s, k / NEAREST_SAMPLES, x, y);
      const d = squaredDistanceAt(s, t, x, y);
      if (d < least) {
        least = d;
        nearest = t;
      }
    }
    before = here;
    here = after;
  }
  const point = cubicPoint(s, nearest);
  return { t: nearest, x: point.x, y: point.y, d: distance(point.x, point.y, x, y) };
}

const NEAREST_SAMPLES = 48;

/**
 * Returns the nearest point on a segment without handles. Its points move along the line by 3t² − 2t³, so
 * this solves for `t`.
 */
function nearestOnLine(s: Segment, x: number, y: number): NearestPoint {
  const ratio = nearestShare(s[0], s[1], s[6], s[7], x, y);
  const t = 0.5 - Math.sin(Math.asin(1 - 2 * ratio) / 3);
  const point = { x: s[0] + ratio * (s[6] - s[0]), y: s[1] + ratio * (s[7] - s[1]) };
  return { t, ...point, d: distance(point.x, point.y, x, y) };
}

/**
 * Returns the nearest point on a whole path and the `index` of its segment, or null if there are no segments.
 */
export function nearestOnSubpath(
  anchors: readonly Anchor[],
  closed: boolean,
  x: number,
  y: number,
): (NearestPoint & { index: number }) | null {
  let best: NearestPoint | null = null;
  let index = 0;
  const count = segmentCount(anchors, closed);
  for (let i = 0; i < count; i++) {
    if (best && hullDistance(anchors[i], anchors[i + 1] ?? anchors[0], x, y) >= best.d) continue;
    const found = nearestOnSegment(segmentAt(anchors, i), x, y);
    if (best && found.d >= best.d) continue;
    best = found;
    index = i;
  }
  return best && { index, ...best };
}

/** Refines a sample by up to six Newton steps toward the nearest point. */
function refineNearest(s: Segment, sample: number, x: number, y: number): number {
  let t = sample;
  // Without a handle the derivative is zero at that end, and Newton steps would never leave it.
  const speed = Math.abs(slopeAt(s[0], s[2], s[4], s[6], t)) + Math.abs(slopeAt(s[1], s[3], s[5], s[7], t));
  if (speed < EPSILON) t += (t < 0.5 ? 0.5 : -0.5) / NEAREST_SAMPLES;
  for (let step = 0; step < 6; step++) {
    const dx = valueAt(s[0], s[2], s[4], s[6], t) - x;
    const dy = valueAt(s[1], s[3], s[5], s[7], t) - y;
    const vx = slopeAt(s[0], s[2], s[4], s[6], t);
    const vy = slopeAt(s[1], s[3], s[5], s[7], t);
    const bend = dx * bendAt(s[0], s[2], s[4], s[6], t) + dy * bendAt(s[1], s[3], s[5], s[7], t);
    const denominator = vx * vx + vy * vy + bend;
    if (Math.abs(denominator) < EPSILON) break;
    const next = Math.min(1, Math.max(0, t - (dx * vx + dy * vy) / denominator));
    const moved = Math.abs(next - t);
    t = next;
    if (moved < 1e-7) break;
  }
  // Near a center of curvature, the steps can move away from the nearest point.
  return squaredDistanceAt(s, t, x, y) <= squaredDistanceAt(s, sample, x, y) ? t : sample;
}

function squaredDistanceAt(s: Segment, t: number, x: number, y: number): number {
  const dx = valueAt(s[0], s[2], s[4], s[6], t) - x;
  const dy = valueAt(s[1], s[3], s[5], s[7], t) - y;
  return dx * dx + dy * dy;
}

/**
 * Returns the distance of a point from the bounds of a segment's control points. The curve is never nearer.
 */
function hullDistance(a: Anchor, b: Anchor, x: number, y: number): number {
  const dx = Math.max(Math.min(a.x, a.ox, b.ix, b.x) - x, x - Math.max(a.x, a.ox, b.ix, b.x), 0);
  const dy = Math.max(Math.min(a.y, a.oy, b.iy, b.y) - y, y - Math.max(a.y, a.oy, b.iy, b.y), 0);
  return Math.sqrt(dx * dx + dy * dy);
}

function flattenAnchors(
  anchors: readonly Anchor[],
  closed: boolean,
  tolerance: number,
  visit: PieceVisitor,
): void {
  const count = segmentCount(anchors, closed);
  for (let i = 0; i < count; i++) {
    const a = anchors[i];
    const b = anchors[i + 1 < anchors.length ? i + 1 : 0];
    flattenCurve(a.x, a.y, a.ox, a.oy, b.ix, b.iy, b.x, b.y, tolerance, visit);
  }
}

/**
 * Returns a rectangle for collecting points. Until `closeBox`, `w` and `h` contain the right and bottom
 * edges.
 */
function openBox(): Rect {
  return {
    x: Number.POSITIVE_INFINITY,
    y: Number.POSITIVE_INFINITY,
    w: Number.NEGATIVE_INFINITY,
    h: Number.NEGATIVE_INFINITY,
  };
}

function closeBox(box: Rect): Rect {
  box.w -= box.x;
  box.h -= box.y;
  return box;
}

function includePoint(box: Rect, x: number, y: number): void {
  if (x < box.x) box.x = x;
  if (x > box.w) box.w = x;
  if (y < box.y) box.y = y;
  if (y > box.h) box.h = y;
}

function includeAnchors(box: Rect, anchors: readonly Anchor[], closed: boolean): void {
  if (!anchors.length) return;
  includePoint(box, anchors[0].x, anchors[0].y);
  const count = segmentCount(anchors, closed);
  for (let i = 0; i < count; i++) {
    const a = anchors[i];
    const b = anchors[i + 1 < anchors.length ? i + 1 : 0];
    includeCurve(box, a.x, a.y, a.ox, a.oy, b.ix, b.iy, b.x, b.y);
  }
}

/**
 * Extends a box that already contains the start of a curve. The curve can only leave the box if a control
 * point is outside.
 */
function includeCurve(
  box: Rect,
  x0: number,
  y0: number,
  c1x: number,
  c1y: number,
  c2x: number,
  c2y: number,
  x1: number,
  y1: number,
): void {
  includePoint(box, x1, y1);
  if (isStraight(x0, y0, c1x, c1y, c2x, c2y, x1, y1)) return;
  if (Math.min(c1x, c2x) < box.x || Math.max(c1x, c2x) > box.w) {
    const first = turningPoint(x0, c1x, c2x, x1, 1);
    const second = turningPoint(x0, c1x, c2x, x1, -1);
    box.x = Math.min(box.x, first, second);
    box.w = Math.max(box.w, first, second);
  }
  if (Math.min(c1y, c2y) < box.y || Math.max(c1y, c2y) > box.h) {
    const first = turningPoint(y0, c1y, c2y, y1, 1);
    const second = turningPoint(y0, c1y, c2y, y1, -1);
    box.y = Math.min(box.y, first, second);
    box.h = Math.max(box.h, first, second);
  }
}

/** Whether all anchors and handles of a path are at one point. */
export function isDot(anchors: readonly Anchor[]): boolean {
  const { x, y } = anchors[0];
  return anchors.every(
    each => each.x === x && each.y === y && each.ix === x && each.iy === y && each.ox === x && each.oy === y,
  );
}

/** Whether the anchors and handles of two paths differ by no more than a tolerance. */
export function areSameAnchors(a: readonly Anchor[], b: readonly Anchor[], tolerance: number): boolean {
  const keys = ['x', 'y', 'ix', 'iy', 'ox', 'oy'] as const;
  const isSame = (anchor: Anchor, i: number) =>
    keys.every(key => Math.abs(anchor[key] - b[i][key]) <= tolerance);
  return a.length === b.length && a.every(isSame);
}

/**
 * Like `areSameAnchors` for closed outlines, regardless of their start and direction. These can differ after
 * rotation or mirroring.
 */
export function areSameLoops(a: readonly Anchor[], b: readonly Anchor[], tolerance: number): boolean {
  if (a.length !== b.length) return false;
  if (areSameAnchors(a, b, tolerance)) return true;
  const back = b
    .toReversed()
    .map(({ ix, iy, ox, oy, ...anchor }) => ({ ...anchor, ix: ox, iy: oy, ox: ix, oy: iy }));
  const isNear = ({ x, y }: Anchor) => Math.abs(x - a[0].x) <= tolerance && Math.abs(y - a[0].y) <= tolerance;
  return [b, back].some(loop =>
    loop.some(
      (first, i) => isNear(first) && areSameAnchors(a, [...loop.slice(i), ...loop.slice(0, i)], tolerance),
    ),
  );
}
