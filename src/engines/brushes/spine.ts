import { nearestShare, valueAt } from '../../core/geometry/cubic';
import {
  cubicDerivative,
  isStraightSegment,
  segmentAt,
  segmentCount,
  unitVector,
} from '../../core/geometry/curves';
import type { Anchor, Point, Segment } from '../../core/geometry/types';

/** A point of an outline. `s` is the distance along it, and (`tx`, `ty`) its direction as a unit vector. */
export interface SpinePoint extends Point {
  s: number;
  tx: number;
  ty: number;
}

/** A point at which an outline changes its direction abruptly. */
export interface SpineCorner extends Point {
  s: number;
  /** The angle of the turn, positive to the right on screen. */
  turn: number;
  /** The directions before and after the corner, as unit vectors. */
  tin: Point;
  tout: Point;
}

/**
 * An outline prepared for measuring. `segs` are its smooth parts: the last point of one and the first point
 * of the next are the same corner. Closed outlines end with their first point at `length`.
 */
export interface Spine {
  segs: SpinePoint[][];
  corners: SpineCorner[];
  length: number;
  closed: boolean;
}

/** Directions whose cosine is below this (3 degrees) form a corner. */
export const OFFSET_CORNER_COSINE = 0.9986295347545738;

/** The maximum turn between two points, as a cosine (5 degrees). */
const STEP_COSINE = 0.9961946980917455;
const MOST_HALVINGS = 9;
const NOTHING = 1e-12;

/** Samples an outline densely enough that its direction hardly changes between two points. */
export function buildSpine(anchors: readonly Anchor[], closed: boolean): Spine {
  const segs: SpinePoint[][] = [];
  const corners: SpineCorner[] = [];
  let length = 0;
  let run: SpinePoint[] = [];

  /** Continues in a new direction. Starts a new part if that is a corner. */
  const leave = (x: number, y: number, tx: number, ty: number) => {
    const last = run.at(-1);
    if (last && last.tx * tx + last.ty * ty >= OFFSET_CORNER_COSINE) {
      turnHalfway(last, tx, ty);
      return;
    }
    if (last) corners.push(cornerBetween(last, tx, ty));
    run = [{ x, y, s: length, tx, ty }];
    segs.push(run);
  };

  const count = segmentCount(anchors, closed);
  for (let i = 0; i < count; i++) {
    const segment = segmentAt(anchors, i);
    const start = directionAt(segment, 0);
    if (!start) continue;
    leave(segment[0], segment[1], start.x, start.y);
    const follow = (x: number, y: number, tx: number, ty: number, run_: number) => {
      length += run_;
      run.push({ x, y, s: length, tx, ty });
    };
    if (isStraightSegment(segment)) {
      const [x0, y0, , , , , x, y] = segment;
      follow(x, y, start.x, start.y, Math.sqrt((x - x0) * (x - x0) + (y - y0) * (y - y0)));
    } else sampleCurve(segment, start, follow, leave);
  }

  const [first, last] = [segs[0]?.[0], run.at(-1)];
  if (closed && first && last) {
    if (last.tx * first.tx + last.ty * first.ty < OFFSET_CORNER_COSINE)
      corners.unshift({ ...cornerBetween(last, first.tx, first.ty), s: 0 });
    else {
      turnHalfway(last, first.tx, first.ty);
      first.tx = last.tx;
      first.ty = last.ty;
    }
  }
  return { segs, corners, length, closed };
}

type Follow = (x: number, y: number, tx: number, ty: number, length: number) => void;

/** Visits the points of a curve except for its start. Cusps within it count as corners. */
function sampleCurve(
  segment: Segment,
  start: Point,
  follow: Follow,
  leave: (x: number, y: number, tx: number, ty: number) => void,
): void {
  const speedAt = (t: number) => {
    const { x, y } = cubicDerivative(segment, t);
    return Math.sqrt(x * x + y * y);
  };
  const piece = (t0: number, from: Point, t1: number, to: Point, halvings: number) => {
    const turned = from.x * to.x + from.y * to.y;
    if (halvings < MOST_HALVINGS && (turned < STEP_COSINE || halvings < 2)) {
      const middle = (t0 + t1) / 2;
      const direction = directionAt(segment, middle) ?? from;
      piece(t0, from, middle, direction, halvings + 1);
      piece(middle, direction, t1, to, halvings + 1);
      return;
    }
    const x = valueAt(segment[0], segment[2], segment[4], segment[6], t1);
    const y = valueAt(segment[1], segment[3], segment[5], segment[7], t1);
    const length = ((speedAt(t0) + 4 * speedAt((t0 + t1) / 2) + speedAt(t1)) / 6) * (t1 - t0);
    if (turned >= 0) follow(x, y, to.x, to.y, length);
    else {
      follow(x, y, from.x, from.y, length);
      leave(x, y, to.x, to.y);
    }
  };
  piece(0, start, 1, directionAt(segment, 1) ?? start, 0);
}

/**
 * Returns the direction of a segment at `t` as a unit vector. If the speed is zero at an end, uses the
 * direction in which the curve leaves it. Returns null for a single point.
 */
function directionAt(segment: Segment, t: number): Point | null {
  const { x, y } = cubicDerivative(segment, t);
  const [x0, y0, c1x, c1y, c2x, c2y, x1, y1] = segment;
  return (
    unitVector(0, 0, x, y) ??
    (t < 0.5 ? unitVector(x0, y0, c2x, c2y) : unitVector(c1x, c1y, x1, y1)) ??
    unitVector(x0, y0, x1, y1)
  );
}

function cornerBetween({ x, y, s, tx, ty }: SpinePoint, outX: number, outY: number): SpineCorner {
  const turn = Math.atan2(tx * outY - ty * outX, tx * outX + ty * outY);
  return { x, y, s, turn, tin: { x: tx, y: ty }, tout: { x: outX, y: outY } };
}

/** Changes the direction of a point to the average with another one. */
function turnHalfway(point: SpinePoint, tx: number, ty: number): void {
  const [x, y] = [point.tx + tx, point.ty + ty];
  const length = Math.sqrt(x * x + y * y);
  point.tx = x / length;
  point.ty = y / length;
}

/** Returns the point and direction of an outline at any distance along it. */
export interface SpineSampler {
  at(s: number): SpinePoint;
  length: number;
  closed: boolean;
}

/**
 * Returns a sampler for an outline. Open outlines continue straight beyond their ends, closed ones repeat. At
 * corners, the direction after the corner is returned.
 */
export function arcLengthSpine({ segs, length, closed }: Spine): SpineSampler {
  const points: SpinePoint[] = [];
  for (const run of segs) {
    if (points.length && Math.abs(run[0].s - points[points.length - 1].s) <= NOTHING) points.pop();
    for (const point of run) points.push(point);
  }
  const last = points.length - 1;
  // Points before a corner use the direction with which the path arrives there.
  const arriving = new Map<SpinePoint, SpinePoint>();
  for (let i = 1; i < segs.length; i++) arriving.set(segs[i][0], segs[i - 1].at(-1)!);
  let recent = 0;
  return {
    length,
    closed,
    at(place) {
      if (last < 0) return { x: 0, y: 0, s: place, tx: 1, ty: 0 };
      const s = closed && length > 0 ? ((place % length) + length) % length : place;
      if (s <= points[0].s) return straightOn(points[0], s);
      if (s >= points[last].s) return straightOn(points[last], s);
      // Starts with the previous position, since requests are usually in order.
      let low = recent;
      if (!(points[low].s <= s && s < points[low + 1].s)) {
        low = 0;
        let high = last;
        while (high - low > 1) {
          const middle = (low + high) >> 1;
          if (points[middle].s <= s) low = middle;
          else high = middle;
        }
        recent = low;
      }
      const next = points[low + 1];
      return pointBetween(points[low], arriving.get(next) ?? next, s);
    },
  };
}

/** Interpolates smoothly between two points at the distance `s`. */
export function pointBetween(a: SpinePoint, b: SpinePoint, s: number): SpinePoint {
  const gap = b.s - a.s;
  if (gap <= NOTHING) return { x: a.x, y: a.y, s, tx: a.tx, ty: a.ty };
  const u = (s - a.s) / gap;
  const v = 1 - u;
  const [a0, b0] = [(1 + 2 * u) * v * v, (1 + 2 * v) * u * u];
  const [a1, b1] = [u * v * v * gap, -v * u * u * gap];
  const tx = a.tx * v + b.tx * u;
  const ty = a.ty * v + b.ty * u;
  const length = Math.sqrt(tx * tx + ty * ty);
  return {
    x: a0 * a.x + b0 * b.x + a1 * a.tx + b1 * b.tx,
    y: a0 * a.y + b0 * b.y + a1 * a.ty + b1 * b.ty,
    s,
    tx: length > NOTHING ? tx / length : a.tx,
    ty: length > NOTHING ? ty / length : a.ty,
  };
}

function straightOn({ x, y, s, tx, ty }: SpinePoint, to: number): SpinePoint {
  return { x: x + tx * (to - s), y: y + ty * (to - s), s: to, tx, ty };
}

/**
 * Returns the smooth parts of an outline between two distances. On closed outlines, they can extend beyond
 * the end.
 */
export function clipSpineRange({ segs, length, closed }: Spine, from: number, to: number): SpinePoint[][] {
  const runs: SpinePoint[][] = [];
  for (const shift of closed ? [0, length] : [0]) {
    for (const run of segs) {
      if (run[run.length - 1].s + shift <= from + 1e-9 || run[0].s + shift >= to - 1e-9) continue;
      const clipped: SpinePoint[] = [];
      const add = (point: SpinePoint) => clipped.push(shift ? { ...point, s: point.s + shift } : point);
      for (let i = 0; i < run.length; i++) {
        const s = run[i].s + shift;
        if (s < from) {
          if (run[i + 1]?.s + shift > from) add(pointBetween(run[i], run[i + 1], from - shift));
        } else if (s <= to) add(run[i]);
        else {
          if (i > 0 && run[i - 1].s + shift < to) add(pointBetween(run[i - 1], run[i], to - shift));
          break;
        }
      }
      if (clipped.length > 1) runs.push(clipped);
    }
  }
  return runs;
}

/**
 * Returns the position of an outline closest to a point, with its distance `d`, or null for an empty outline.
 */
export function nearestOnSpine(
  { segs }: Spine,
  x: number,
  y: number,
): { s: number; x: number; y: number; d: number } | null {
  let best: { s: number; x: number; y: number; d: number } | null = null;
  for (const run of segs)
    for (let i = 1; i < run.length; i++) {
      const [a, b] = [run[i - 1], run[i]];
      const u = nearestShare(a.x, a.y, b.x, b.y, x, y);
      const [px, py] = [a.x + (b.x - a.x) * u, a.y + (b.y - a.y) * u];
      const d = Math.hypot(px - x, py - y);
      if (!best || d < best.d) best = { s: a.s + (b.s - a.s) * u, x: px, y: py, d };
    }
  return best;
}
