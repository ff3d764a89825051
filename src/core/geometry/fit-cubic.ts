import { bendAt, distance, slopeAt, valueAt } from './cubic';
import type { Point, Segment } from './types';

/*
 * Fits one cubic curve to sampled points, by Schneider's least-squares method (Graphics Gems, 1990). All
 * curve fitting here is based on these functions.
 */

/** Sampled points as two arrays of coordinates. */
export interface Samples {
  x: Float64Array;
  y: Float64Array;
}

/** The samples from `first` to `last`, with the unit vectors in which the curve leaves both ends. */
export interface Stretch {
  first: number;
  last: number;
  start: Point;
  end: Point;
  /** Whether the direction at that end is only a guess. The curve then takes one that fits better. */
  looseStart?: boolean;
  looseEnd?: boolean;
}

export function samplesOf(points: readonly Point[]): Samples {
  // A loop takes a tenth of the time of `Float64Array.from` with a callback.
  const x = new Float64Array(points.length);
  const y = new Float64Array(points.length);
  for (let i = 0; i < points.length; i++) {
    x[i] = points[i].x;
    y[i] = points[i].y;
  }
  return { x, y };
}

/** Returns the unit vector from one sample to another; zero if they coincide. */
export function directionBetween({ x, y }: Samples, from: number, to: number): Point {
  const length = distance(x[from], y[from], x[to], y[to]) || 1;
  return { x: (x[to] - x[from]) / length, y: (y[to] - y[from]) / length };
}

/** Returns a parameter for each sample: the share of the polyline's length before it. */
export function chordParameters({ x, y }: Samples, first: number, last: number): Float64Array {
  const u = new Float64Array(last - first + 1);
  for (let i = 1; i < u.length; i++) {
    const at = first + i;
    u[i] = u[i - 1] + distance(x[at - 1], y[at - 1], x[at], y[at]);
  }
  const total = u[u.length - 1] || 1;
  for (let i = 1; i < u.length; i++) u[i] /= total;
  return u;
}

/** The sums of the least-squares equations for the two handles, `a` at the start and `b` at the end. */
interface FitSums {
  aa: number;
  ab: number;
  bb: number;
  /** The distances from a curve without handles to the samples, weighted by the influence of each handle. */
  a: Point;
  b: Point;
}

function fitSums({ x, y }: Samples, { first, last }: Stretch, u: Float64Array): FitSums {
  let [aa, ab, bb] = [0, 0, 0];
  let [ax, ay, bx, by] = [0, 0, 0, 0];
  for (let i = 0; i < u.length; i++) {
    const t = u[i];
    const s = 1 - t;
    const a = 3 * t * s * s;
    const b = 3 * t * t * s;
    const fromStart = s * s * s + a;
    const fromEnd = b + t * t * t;
    const dx = x[first + i] - (x[first] * fromStart + x[last] * fromEnd);
    const dy = y[first + i] - (y[first] * fromStart + y[last] * fromEnd);
    aa += a * a;
    ab += a * b;
    bb += b * b;
    ax += a * dx;
    ay += a * dy;
    bx += b * dx;
    by += b * dy;
  }
  return { aa, ab, bb, a: { x: ax, y: ay }, b: { x: bx, y: by } };
}

const dot = (a: Point, b: Point): number => a.x * b.x + a.y * b.y;

/**
 * Returns the handle lengths with which the curve fits the samples best. They can be unusable, for example
 * negative.
 */
export function handleLengths(samples: Samples, stretch: Stretch, u: Float64Array): [number, number] {
  const { start, end } = stretch;
  const { aa, ab, bb, a, b } = fitSums(samples, stretch, u);
  const [c11, c12, c22] = [aa * dot(start, start), ab * dot(start, end), bb * dot(end, end)];
  const [x1, x2] = [dot(start, a), dot(end, b)];
  const determinant = c11 * c22 - c12 * c12;
  return determinant ? [(x1 * c22 - x2 * c12) / determinant, (c11 * x2 - c12 * x1) / determinant] : [0, 0];
}

/** Cosine of the maximum difference between a guessed direction and the final one. */
const LOOSE = Math.SQRT1_2;

/** Replaces guessed directions by those of the curve that fits the samples best without any constraint. */
export function settleEnds(samples: Samples, stretch: Stretch, u: Float64Array): Stretch {
  const { start, end, looseStart, looseEnd } = stretch;
  if (!looseStart && !looseEnd) return stretch;
  const { aa, ab, bb, a, b } = fitSums(samples, stretch, u);
  const determinant = aa * bb - ab * ab;
  const settle = (guess: Point, dx: number, dy: number): Point => {
    const length = Math.sqrt(dx * dx + dy * dy) * Math.sign(determinant);
    const settled = { x: dx / length, y: dy / length };
    return dot(settled, guess) > LOOSE ? settled : guess;
  };
  return {
    first: stretch.first,
    last: stretch.last,
    start: looseStart ? settle(start, a.x * bb - b.x * ab, a.y * bb - b.y * ab) : start,
    end: looseEnd ? settle(end, aa * b.x - ab * a.x, aa * b.y - ab * a.y) : end,
  };
}

/** Returns the curve of a stretch with the given handle lengths. */
export function cubicAlong(
  { x, y }: Samples,
  { first, last, start, end }: Stretch,
  left: number,
  right: number,
): Segment {
  return [
    x[first],
    y[first],
    x[first] + start.x * left,
    y[first] + start.y * left,
    x[last] + end.x * right,
    y[last] + end.y * right,
    x[last],
    y[last],
  ];
}

/**
 * Returns the largest squared distance between a sample and the curve at its parameter, and the index of that
 * sample.
 */
export function maxFitError(
  { x, y }: Samples,
  first: number,
  last: number,
  c: Segment,
  u: Float64Array,
): { error: number; index: number } {
  let error = 0;
  let index = first + ((last - first) >> 1);
  for (let i = 1; i < u.length - 1; i++) {
    const dx = valueAt(c[0], c[2], c[4], c[6], u[i]) - x[first + i];
    const dy = valueAt(c[1], c[3], c[5], c[7], u[i]) - y[first + i];
    const d = dx * dx + dy * dy;
    if (d >= error) {
      error = d;
      index = first + i;
    }
  }
  return { error, index };
}

/** Moves each parameter by one Newton step toward the point on the curve that is nearest to its sample. */
export function reparameterize({ x, y }: Samples, first: number, c: Segment, u: Float64Array): void {
  for (let i = 1; i < u.length - 1; i++) {
    const t = u[i];
    const dx = valueAt(c[0], c[2], c[4], c[6], t) - x[first + i];
    const dy = valueAt(c[1], c[3], c[5], c[7], t) - y[first + i];
    const vx = slopeAt(c[0], c[2], c[4], c[6], t);
    const vy = slopeAt(c[1], c[3], c[5], c[7], t);
    const bend = dx * bendAt(c[0], c[2], c[4], c[6], t) + dy * bendAt(c[1], c[3], c[5], c[7], t);
    const denominator = vx * vx + vy * vy + bend;
    if (denominator === 0) continue;
    u[i] = Math.min(1, Math.max(0, t - (dx * vx + dy * vy) / denominator));
  }
}

const ROUNDS = 6;

/**
 * Returns the curve from the first point to the last that fits all points best. `start` and `end` are the
 * unit vectors in which it leaves its ends.
 */
export function fitSegmentHandles(points: readonly Point[], start: Point, end: Point): Segment {
  const samples = samplesOf(points);
  const last = points.length - 1;
  const stretch: Stretch = { first: 0, last, start, end };
  const chord = distance(points[0].x, points[0].y, points[last].x, points[last].y);
  const u = chordParameters(samples, 0, last);
  let cubic = cubicAlong(samples, stretch, chord / 3, chord / 3);
  for (let round = 0; round < ROUNDS; round++) {
    const [left, right] = handleLengths(samples, stretch, u);
    const isUsable = Math.min(left, right) > chord * 1e-6 && Math.max(left, right) <= 3 * chord;
    if (!isUsable) return cubicAlong(samples, stretch, chord / 3, chord / 3);
    cubic = cubicAlong(samples, stretch, left, right);
    reparameterize(samples, 0, cubic, u);
  }
  return cubic;
}
