import { cubicControl } from '../../../core/geometry/cubic';
import { fitCurves } from '../../../core/geometry/fit-curves';
import type { Point } from '../../../core/geometry/types';
import { DxfPathBuilder, type DxfPiece, type DxfPoint } from './path-builder';

export interface DxfSpline {
  degree: number;
  closed: boolean;
  knots: number[];
  /** One weight per control point; otherwise, all are equal. */
  weights: number[];
  controlPoints: DxfPoint[];
  /** Points that the curve passes through, if it has no control points. */
  fitPoints: DxfPoint[];
}

/** Higher degrees don't occur in real drawings. */
const HIGHEST_DEGREE = 25;
/**
 * Limits the number of control points times the cube of the degree, which determines the time. This takes
 * half a second.
 */
const MOST_WORK = 2e6;
/** Maximum deviation of a fitted curve, as a share of its size. */
const STRAY = 1e-5;

/** Returns the outline of a spline; null if it has too few points. */
export function splinePath({
  degree,
  closed,
  knots: given,
  weights,
  controlPoints,
  fitPoints,
}: DxfSpline): DxfPathBuilder | null {
  const count = controlPoints.length;
  if (count < 2) return fitPoints.length < 2 ? null : curveThrough(fitPoints).close(closed);
  const highest = Math.min(HIGHEST_DEGREE, Math.max(3, Math.cbrt(MOST_WORK / count)));
  const p = Math.max(1, Math.floor(Math.min(degree || 1, count - 1, highest)));
  const knots = given.length === count + p + 1 ? given : uniformKnots(count, p);
  const isRational = weights.length === count && weights.some(weight => Math.abs(weight - 1) > 1e-9);
  const points = controlPoints.map(([x, y], i) =>
    isRational ? [x * weights[i], y * weights[i], weights[i]] : [x, y],
  );
  let path: DxfPathBuilder | undefined;
  for (let span = p; span < count; span++) {
    if (!(knots[span + 1] > knots[span])) continue;
    const bezier = bezierOfSpan(span, knots, points, p);
    path ??= new DxfPathBuilder(...flat(bezier[0]));
    if (isRational || p > 3) addFitted(path, bezier);
    else addBezier(path, bezier as unknown as DxfPoint[]);
  }
  return path?.close(closed) ?? null;
}

/** Returns evenly spaced knots for a curve from the first to the last control point. */
function uniformKnots(count: number, degree: number): number[] {
  return Array.from({ length: count + degree + 1 }, (_, i) =>
    Math.min(Math.max(i - degree, 0), count - degree),
  );
}

/**
 * Returns the Bézier control points of a B-spline between two knots, by evaluating its polar form at every
 * mix of the span's ends. Spans are computed separately, so the time grows linearly with the length of the
 * curve.
 */
function bezierOfSpan(
  span: number,
  knots: readonly number[],
  points: readonly number[][],
  p: number,
): number[][] {
  const [a, b] = [knots[span], knots[span + 1]];
  return Array.from({ length: p + 1 }, (_, ends) => deBoor(span, i => (i < ends ? b : a), knots, points, p));
}

/**
 * Evaluates the polar form of a B-spline. If `parameter` is the same for all rounds, the result is a point of
 * the curve.
 */
function deBoor(
  span: number,
  parameter: (round: number) => number,
  knots: readonly number[],
  points: readonly number[][],
  degree: number,
): number[] {
  const d = points.slice(span - degree, span + 1);
  for (let round = 1; round <= degree; round++) {
    const t = parameter(round - 1);
    for (let j = degree; j >= round; j--) {
      const from = knots[j + span - degree];
      const width = knots[j + 1 + span - round] - from;
      const share = width ? (t - from) / width : 0;
      d[j] = d[j].map((value, k) => (1 - share) * d[j - 1][k] + share * value);
    }
  }
  return d[degree];
}

function addBezier(path: DxfPathBuilder, points: readonly DxfPoint[]): void {
  if (points.length === 2) path.line(...points[1]);
  else if (points.length === 4) path.curve(points[1], points[2], points[3]);
  else {
    const [from, middle, to] = points;
    const toMiddle = ([x, y]: DxfPoint): DxfPoint => [cubicControl(x, middle[0]), cubicControl(y, middle[1])];
    path.curve(toMiddle(from), toMiddle(to), to);
  }
}

/** Adds an approximation of a curve that isn't cubic. */
function addFitted(path: DxfPathBuilder, bezier: readonly number[][]): void {
  const steps = 8 * bezier.length;
  const samples = Array.from({ length: steps + 1 }, (_, i) => flat(bezierPoint(bezier, i / steps)));
  const ends = { start: directionFrom(bezier), end: directionFrom(bezier.toReversed()) };
  path.add(fittedPieces(samples, ends));
}

/** Returns a smooth curve through points. */
function curveThrough(points: readonly DxfPoint[]): DxfPathBuilder {
  return new DxfPathBuilder(...points[0]).add(fittedPieces(points));
}

/** Returns curves that follow points, except for the first point. `ends` are the directions there. */
function fittedPieces(samples: readonly DxfPoint[], ends: { start?: Point; end?: Point } = {}): DxfPiece[] {
  const [xs, ys] = [samples.map(([x]) => x), samples.map(([, y]) => y)];
  const [left, top] = [Math.min(...xs), Math.min(...ys)];
  const size = Math.max(Math.max(...xs) - left, Math.max(...ys) - top);
  if (!(size > 0)) return [];
  // Fits at a fixed scale, so that the result doesn't depend on units or position.
  const scale = 1000 / size;
  const points = samples.map(([x, y]) => ({ x: (x - left) * scale, y: (y - top) * scale }));
  const anchors = fitCurves(points, (1000 * STRAY) ** 2, ends);
  const back = (x: number, y: number): DxfPoint => [x / scale + left, y / scale + top];
  return anchors.slice(1).map((to, i) => {
    const from = anchors[i];
    return { c1: back(from.ox, from.oy), c2: back(to.ix, to.iy), p: back(to.x, to.y) };
  });
}

/**
 * Returns the direction of a curve at its first control point; undefined if the next one is at the same
 * position.
 */
function directionFrom(bezier: readonly number[][]): Point | undefined {
  const [from, to] = [flat(bezier[0]), flat(bezier[1])];
  const [dx, dy] = [to[0] - from[0], to[1] - from[1]];
  const length = Math.hypot(dx, dy);
  return length > 0 ? { x: dx / length, y: dy / length } : undefined;
}

function bezierPoint(bezier: readonly number[][], t: number): number[] {
  let points = bezier;
  while (points.length > 1)
    points = points.slice(1).map((point, i) => point.map((value, k) => (1 - t) * points[i][k] + t * value));
  return points[0];
}

/** Returns a weighted point without its weight. */
function flat([x, y, weight = 1]: readonly number[]): DxfPoint {
  return [x / (weight || 1), y / (weight || 1)];
}
