import { distance, nearestShare } from './cubic';
import { makeAnchor } from './curves';
import {
  chordParameters,
  cubicAlong,
  directionBetween,
  handleLengths,
  maxFitError,
  reparameterize,
  type Samples,
  type Stretch,
  samplesOf,
  settleEnds,
} from './fit-cubic';
import type { Anchor, Point, Segment } from './types';

/**
 * Returns the anchors of an open path that follows sampled points.
 *
 * - `tolerance`: maximum squared distance; 4 allows the path to deviate by 2 units.
 * - `ends`: unit vectors in which the path leaves its ends, if not those of the polyline.
 */
export function fitCurves(
  points: readonly Point[],
  tolerance = 4,
  ends: { start?: Point; end?: Point } = {},
): Anchor[] {
  const apart: Point[] = [];
  for (const point of points) {
    const last = apart.at(-1);
    if (!last || distance(last.x, last.y, point.x, point.y) > 1e-6) apart.push(point);
  }
  if (apart.length < 2) return apart.map(({ x, y }) => makeAnchor(x, y));
  const samples = samplesOf(apart);
  const last = apart.length - 1;
  const start = ends.start ?? directionBetween(samples, 0, 1);
  const end = ends.end ?? directionBetween(samples, last, last - 1);
  const directionAt = (i: number) => directionBetween(samples, i - 1, i + 1);
  return joinCubics(fitCubics(samples, { first: 0, last, start, end }, tolerance, { directionAt }));
}

/**
 * Returns the anchors of an open path that consists of these curves. Each curve must start at the end of the
 * previous one.
 */
export function joinCubics(cubics: readonly Segment[]): Anchor[] {
  const anchors = cubics.slice(0, 1).map(([x, y]) => makeAnchor(x, y));
  for (const [, , c1x, c1y, c2x, c2y, x, y] of cubics) {
    const before = anchors[anchors.length - 1];
    before.ox = c1x;
    before.oy = c1y;
    anchors.push(makeAnchor(x, y, c2x, c2y));
  }
  return anchors;
}

/**
 * Removes points from a polyline that move it by at most `tolerance` (the Douglas-Peucker algorithm). Returns
 * the same point objects in the same order.
 */
export function simplifyPolyline<P extends Point>(points: readonly P[], tolerance: number): P[] {
  if (points.length < 3) return [...points];
  const kept = new Uint8Array(points.length);
  kept[0] = kept[points.length - 1] = 1;
  const spans = [0, points.length - 1];
  while (spans.length) {
    const last = spans.pop()!;
    const first = spans.pop()!;
    let farthest = -1;
    let most = tolerance * tolerance;
    for (let i = first + 1; i < last; i++) {
      const d = squaredDistanceToSpan(points[i], points[first], points[last]);
      if (d > most) {
        most = d;
        farthest = i;
      }
    }
    if (farthest < 0) continue;
    kept[farthest] = 1;
    spans.push(first, farthest, farthest, last);
  }
  return points.filter((_, i) => kept[i]);
}

/** How often a curve is refitted, as long as its error is below `within` times the tolerance. */
interface Refits {
  most: number;
  within: number;
}

const REFITS: Refits = { most: 4, within: 4 };

/** Where and how to split a stretch that doesn't fit into one curve. */
export interface Cutting {
  refits?: Refits;
  /** Returns the unit vector of the line at the sample where the stretch is split. */
  directionAt(index: number, cut: Stretch): Point;
  /** Returns a sample at which a stretch must be split even if one curve would fit, or null. */
  neededCut?(first: number, last: number): number | null;
}

/**
 * Fits curves to a stretch. Splits it at the sample with the largest error where one curve doesn't suffice.
 */
export function fitCubics(samples: Samples, whole: Stretch, tolerance: number, cutting: Cutting): Segment[] {
  const cubics: Segment[] = [];
  // An explicit stack, last stretch first, since recursion could overflow the call stack.
  const stretches = [whole];
  while (stretches.length) {
    const stretch = stretches.pop()!;
    const fitted =
      cutting.neededCut?.(stretch.first, stretch.last) ??
      fitCubic(samples, stretch, tolerance, cutting.refits);
    if (typeof fitted !== 'number') {
      cubics.push(fitted);
      continue;
    }
    const ahead = cutting.directionAt(fitted, stretch);
    stretches.push(
      { ...stretch, first: fitted, start: ahead, looseStart: false },
      { ...stretch, last: fitted, end: reversed(ahead), looseEnd: false },
    );
  }
  return cubics;
}

/**
 * Returns the curve that follows a stretch within the tolerance, a squared distance. Otherwise returns the
 * index of the sample at which to split it.
 */
function fitCubic(samples: Samples, guessed: Stretch, tolerance: number, refits = REFITS): Segment | number {
  const { first, last } = guessed;
  const { x, y } = samples;
  if (last - first === 1) {
    const third = distance(x[first], y[first], x[last], y[last]) / 3;
    return cubicAlong(samples, guessed, third, third);
  }
  const u = chordParameters(samples, first, last);
  const stretch = settleEnds(samples, guessed, u);
  let cubic = generateBezier(samples, stretch, u);
  let { error, index } = maxFitError(samples, first, last, cubic, u);
  if (error < tolerance) return cubic;
  if (error < tolerance * refits.within) {
    for (let round = 0; round < refits.most; round++) {
      reparameterize(samples, first, cubic, u);
      cubic = generateBezier(samples, stretch, u);
      ({ error, index } = maxFitError(samples, first, last, cubic, u));
      if (error < tolerance) return cubic;
    }
  }
  return index;
}

/** Returns the curve with the smallest squared error, or a simple one if its handles would be unusable. */
function generateBezier(samples: Samples, stretch: Stretch, u: Float64Array): Segment {
  const { first, last, start, end } = stretch;
  const [left, right] = handleLengths(samples, stretch, u);
  const chordX = samples.x[last] - samples.x[first];
  const chordY = samples.y[last] - samples.y[first];
  const chord = Math.sqrt(chordX * chordX + chordY * chordY);
  const least = 1e-6 * chord;
  const alongChord = left * (start.x * chordX + start.y * chordY) - right * (end.x * chordX + end.y * chordY);
  const unusable =
    left < least || right < least || left > 2 * chord || right > 2 * chord || alongChord > chord * chord;
  return unusable
    ? cubicAlong(samples, stretch, chord / 3, chord / 3)
    : cubicAlong(samples, stretch, left, right);
}

export function reversed({ x, y }: Point): Point {
  return { x: -x, y: -y };
}

/** Returns the squared distance of a point from the straight line between two others. */
export function squaredDistanceToSpan(point: Point, a: Point, b: Point): number {
  const t = nearestShare(a.x, a.y, b.x, b.y, point.x, point.y);
  const x = a.x + (b.x - a.x) * t - point.x;
  const y = a.y + (b.y - a.y) * t - point.y;
  return x * x + y * y;
}
