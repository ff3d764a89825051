import { type Polyline, tangentReach, type Vector } from './polyline';

/** A straight line through a point. */
interface Line {
  x: number;
  y: number;
  direction: Vector;
}

/** A smoothed part of an outline between two corners. */
export interface Stretch extends Polyline {
  /**
   * The line at each end, measured away from the corner, which is rounded by pixels. Null if the part is too
   * short.
   */
  start: Line | null;
  end: Line | null;
  isStraight: boolean;
}

/** Maximum distance of points from a straight edge. */
const STRAIGHT = 0.7;
const FEWEST = 4;

/** Creates a part of an outline. `rounded` is the number of points by which corners are cut off. */
export function stretchOf({ xs, ys }: Polyline, rounded: number, lineTolerance: number): Stretch {
  const last = xs.length - 1;
  const trim = Math.min(rounded, Math.floor(last / 4));
  const whole = lineThrough(xs, ys, trim, last - trim);
  if (!whole) return { xs, ys, start: null, end: null, isStraight: false };
  const isStraight = isNear(xs, ys, trim, last - trim, whole, Math.max(STRAIGHT, lineTolerance));
  if (isStraight) return { xs, ys, start: whole, end: whole, isStraight };
  const reach = Math.min(tangentReach(last), last - 2 * trim);
  return {
    xs,
    ys,
    isStraight,
    start: lineThrough(xs, ys, trim, trim + reach),
    end: lineThrough(xs, ys, last - trim - reach, last - trim),
  };
}

/** Returns the line of best fit through a range of points, in the direction from the first to the last. */
function lineThrough(xs: readonly number[], ys: readonly number[], from: number, to: number): Line | null {
  const count = to - from + 1;
  if (count < FEWEST) return null;
  let [x, y] = [0, 0];
  for (let i = from; i <= to; i++) {
    x += xs[i] / count;
    y += ys[i] / count;
  }
  let [xx, xy, yy] = [0, 0, 0];
  for (let i = from; i <= to; i++) {
    const [dx, dy] = [xs[i] - x, ys[i] - y];
    xx += dx * dx;
    xy += dx * dy;
    yy += dy * dy;
  }
  const angle = Math.atan2(2 * xy, xx - yy) / 2;
  const [ux, uy] = [Math.cos(angle), Math.sin(angle)];
  const isForward = ux * (xs[to] - xs[from]) + uy * (ys[to] - ys[from]) >= 0;
  return { x, y, direction: isForward ? [ux, uy] : [-ux, -uy] };
}

function isNear(
  xs: readonly number[],
  ys: readonly number[],
  from: number,
  to: number,
  { x, y, direction: [ux, uy] }: Line,
  tolerance: number,
): boolean {
  for (let i = from; i <= to; i++)
    if (Math.abs((xs[i] - x) * uy - (ys[i] - y) * ux) > tolerance) return false;
  return true;
}

/** Minimum sine of the angle between two lines. The intersection of nearly parallel lines isn't reliable. */
const LEAST_TURN = 0.2;

/**
 * Returns the corner that two parts would have without the rounding by pixels, or null if it is too far away.
 */
export function sharpCorner(before: Stretch, after: Stretch, farthest: number): Vector | null {
  const [a, b] = [before.end, after.start];
  if (!a || !b) return null;
  const [[ux, uy], [vx, vy]] = [a.direction, b.direction];
  const turn = ux * vy - uy * vx;
  if (Math.abs(turn) < LEAST_TURN) return null;
  const along = ((b.x - a.x) * vy - (b.y - a.y) * vx) / turn;
  const [x, y] = [a.x + along * ux, a.y + along * uy];
  return Math.hypot(x - after.xs[0], y - after.ys[0]) <= farthest ? [x, y] : null;
}

/** Replaces the rounded ends of a part with the given corners. */
export function withCorners(
  stretch: Stretch,
  start: Vector | null,
  end: Vector | null,
  rounded: number,
): Polyline {
  const { length } = stretch.xs;
  const trim = Math.max(1, Math.min(rounded, Math.floor((length - 1) / 4)));
  const from = start ? trim : 0;
  const to = end ? length - trim : length;
  const part = (values: readonly number[], axis: 0 | 1) => [
    ...(start ? [start[axis]] : []),
    ...values.slice(from, to),
    ...(end ? [end[axis]] : []),
  ];
  return { xs: part(stretch.xs, 0), ys: part(stretch.ys, 1) };
}
