import { countUpTo } from '../../base/numbers';
import type { Point } from '../../core/geometry/types';
import { arcLengthSpine, type Spine, type SpineCorner, type SpinePoint, type SpineSampler } from './spine';

/** A path along which artwork can be bent. */
export interface BesidePath {
  length: number;
  /**
   * Returns the point at a distance from the path, positive to its left. Near corners, parallel lines are
   * rounded on the outer side and meet in a corner on the inner side, so that artwork is neither torn nor
   * folded.
   */
  place(s: number, distance: number): Point;
  /** Returns the total turn of the path up to `s` in radians, regardless of its direction. */
  turned(s: number): number;
  /** Limits a distance to the center of a tight bend, beyond which parallel lines would run backward. */
  withoutFold(s: number, distance: number): number;
  /** Positions where parallel lines can have corners or change their speed. */
  breaks: readonly number[];
}

/** A corner and the lengths before and after it in which artwork is adjusted. */
interface WideCorner {
  corner: SpineCorner;
  before: number;
  after: number;
}

/**
 * Prepares a path for artwork that extends up to `reach` from it. `corners` are those that the artwork
 * follows.
 */
export function besidePath(
  spine: Spine,
  reach: number,
  corners: readonly SpineCorner[] = spine.corners,
): BesidePath {
  const path = arcLengthSpine(spine);
  const { length, closed } = spine;
  const wide = corners.map((corner, i) => widen(corner, i, corners, spine, reach));
  const places = corners.map(({ s }) => s);
  const onRound = (s: number) => (closed ? ((s % length) + length) % length : s);

  /** Returns the corner that affects a position, and the distance from the start of its influence. */
  const approach = (s: number): Approach | null => {
    const next = countUpTo(places, s);
    const ahead = wide[next] ?? (closed ? wide[0] : undefined);
    const rest = ahead ? ahead.corner.s - s + (next < wide.length ? 0 : length) : 0;
    if (ahead && rest > 0 && rest < ahead.before) return { to: ahead, along: ahead.before - rest, way: -1 };
    const behind = wide[next - 1] ?? (closed ? wide.at(-1) : undefined);
    const past = behind ? s - behind.corner.s + (next > 0 ? 0 : length) : 0;
    return behind && past < behind.after ? { to: behind, along: behind.after - past, way: 1 } : null;
  };
  const place = (given: number, distance: number): Point => {
    const s = onRound(given);
    const near = wide.length ? approach(s) : null;
    return near ? besideCorner(path, near, distance) : beside(path.at(s), distance);
  };
  const breaks = wide.flatMap(({ corner: { s }, before, after }) =>
    [s - before, s, s + after].map(each => (closed ? (each + length) % length : each)),
  );
  return {
    length,
    place,
    turned: turnMeter(spine),
    withoutFold: (s, distance) => withinBend(curvatureAt(path, places, onRound(s)), distance),
    breaks,
  };
}

/** Returns the curvature of a smooth part at a position. Positive to the right. */
function curvatureAt({ at, length }: SpineSampler, corners: readonly number[], s: number): number {
  const next = countUpTo(corners, s);
  const [least, most] = [(corners[next - 1] ?? 0) + 1e-6, (corners[next] ?? length) - 1e-6];
  const [from, to] = [Math.max(least, s - 0.5), Math.min(most, s + 0.5)];
  if (to - from < 1e-3) return 0;
  const [a, b] = [at(from), at(to)];
  return (a.tx * b.ty - a.ty * b.tx) / (to - from);
}

/** Limits a distance to the center of a bend. The curvature is positive to the right. */
function withinBend(curvature: number, distance: number): number {
  if (Math.abs(curvature) < 1e-6 || distance * curvature >= 0) return distance;
  return Math.sign(distance) * Math.min(Math.abs(distance), 0.95 / Math.abs(curvature));
}

function beside({ x, y, tx, ty }: SpinePoint, distance: number): Point {
  return { x: x + ty * distance, y: y - tx * distance };
}

function widen(
  corner: SpineCorner,
  i: number,
  corners: readonly SpineCorner[],
  { length, closed }: Spine,
  reach: number,
): WideCorner {
  const turn = Math.abs(corner.turn);
  const wanted = reach * Math.max(1, turn, 3 * Math.min(Math.tan(turn / 2), 20));
  const previous = corners[i - 1]?.s ?? (closed ? corners.at(-1)!.s - length : -corner.s);
  const next = corners[i + 1]?.s ?? (closed ? corners[0].s + length : 2 * length - corner.s);
  return {
    corner,
    before: Math.min(wanted, (corner.s - previous) / 2),
    after: Math.min(wanted, (next - corner.s) / 2),
  };
}

interface Approach {
  to: WideCorner;
  /** The distance from the start of the corner's influence. */
  along: number;
  /** -1 before the corner, 1 after it. */
  way: 1 | -1;
}

/**
 * Returns a point beside a path near a corner. Lines on the outer side are longer than the path and those on
 * the inner side shorter. Their speed changes gradually to hide the transition.
 */
function besideCorner(path: SpineSampler, { to, along, way }: Approach, distance: number): Point {
  const { corner } = to;
  const room = way < 0 ? to.before : to.after;
  if (distance * corner.turn <= 0) return insideCorner(path, to, along / room, way, distance);
  const turn = Math.abs(corner.turn);
  const away = Math.abs(distance);
  const followed = along + ((away * turn) / 2) * (along / room) ** 2;
  if (followed <= room) return besideLeg(path, corner.s, way * (room - followed), distance);
  // Rotates around the corner, from the direction of this side toward that of the other.
  const { x: tx, y: ty } = way < 0 ? corner.tin : corner.tout;
  const angle = (-way * Math.sign(corner.turn) * (followed - room)) / away;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  return {
    x: corner.x + (tx * sin + ty * cos) * distance,
    y: corner.y - (tx * cos - ty * sin) * distance,
  };
}

/**
 * Like `besideCorner`, for the inner side, where the lines of both sides meet in the middle. Points too far
 * from the path for that are moved closer.
 */
function insideCorner(
  path: SpineSampler,
  { corner, before, after }: WideCorner,
  progress: number,
  way: 1 | -1,
  distance: number,
): Point {
  const room = way < 0 ? before : after;
  const slope = Math.tan(Math.abs(corner.turn) / 2);
  const wanted = Math.abs(distance) * slope;
  const meeting = Math.min(wanted, before, after);
  const nearest = meeting < wanted ? (Math.sign(distance) * meeting) / slope : distance;
  const [own, other] = [way, -way].map(leg => besideLeg(path, corner.s, leg * meeting, nearest));
  // The speed can drop to zero, but never become negative.
  const late = progress ** Math.min(2, Math.max(1, room / meeting));
  const rest = room * (1 - progress) + meeting * late;
  const place = besideLeg(path, corner.s, way * rest, distance + (nearest - distance) * late);
  return { x: place.x + ((other.x - own.x) / 2) * late, y: place.y + ((other.y - own.y) / 2) * late };
}

/**
 * Returns a point beside one side of a corner. Avoids the corner itself, whose direction is that of the other
 * side.
 */
function besideLeg(path: SpineSampler, corner: number, along: number, distance: number): Point {
  return beside(path.at(corner + Math.sign(along || 1) * Math.max(Math.abs(along), 1e-9)), distance);
}

/** Returns a function that sums up how much a path turns. */
function turnMeter({ segs, length, closed }: Spine): (s: number) => number {
  const places: number[] = [];
  const turns: number[] = [];
  let total = 0;
  let last: SpinePoint | null = null;
  for (const run of segs)
    for (const point of run) {
      if (last) total += Math.acos(Math.min(1, Math.max(-1, last.tx * point.tx + last.ty * point.ty)));
      places.push(point.s);
      turns.push(total);
      last = point;
    }
  return given => {
    const rounds = closed ? Math.floor(given / length) : 0;
    const next = countUpTo(places, given - rounds * length);
    return rounds * total + (next ? turns[next - 1] : 0);
  };
}
