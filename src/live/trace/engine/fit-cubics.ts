/*
 * Approximates a stretch of points by cubic Bézier curves, cutting it in two wherever one curve
 * does not come close enough. A stretch first gets a parameter for each point from the chord
 * lengths, then two handle lengths by least squares along fixed tangents, then a measured worst
 * error. Near misses are refitted with shifted parameters before the stretch is cut at its worst
 * point and both parts go through the same steps. Curves are appended from first to last without
 * their start, which is the end of the curve before.
 */
import { type Polyline, tangentReach, unit, type Vector } from './polyline';

/**
 * Beyond this depth a curve is taken whatever its error, which bounds the recursion.
 */
const DEEPEST = 40;
const MOST_REFITS = 6;

/** Appends the cubic curves that follow a stretch of points, beginning and ending in the given directions. */
export function fitCubicRange(
  line: Polyline,
  first: number,
  last: number,
  startTangent: Vector,
  endTangent: Vector,
  squaredTolerance: number,
  into: number[][],
  depth = 0,
): void {
  const { xs, ys } = line;
  if (last === first + 1) {
    const third = Math.hypot(xs[last] - xs[first], ys[last] - ys[first]) / 3;
    into.push(cubic(line, first, last, startTangent, endTangent, third, third));
    return;
  }
  let parameters = chordParameters(line, first, last);
  let curve = leastSquares(line, first, last, parameters, startTangent, endTangent);
  let { error, worst } = maxFitError(line, first, last, curve, parameters);
  // Errors are squared, so the factor 9 means three times the tolerance: with a tolerance of 1, a
  // worst distance of 2 is refitted, while one of 3 or more leads straight to a cut.
  for (let i = 0; i < MOST_REFITS && error >= squaredTolerance && error < 9 * squaredTolerance; i++) {
    parameters = reparameterize(line, first, curve, parameters);
    curve = leastSquares(line, first, last, parameters, startTangent, endTangent);
    ({ error, worst } = maxFitError(line, first, last, curve, parameters));
  }
  // A cut needs a point strictly inside the stretch, or one part would be as long as the whole.
  if (error < squaredTolerance || depth > DEEPEST || worst <= first || worst >= last) {
    into.push(curve);
    return;
  }
  // Capped by the distance to both ends, so that the two points compared below stay within the
  // stretch.
  const reach = Math.max(1, Math.min(tangentReach(last - first), worst - first, last - worst));
  // Points back towards the start, since an end tangent leads from the end into its curve. The
  // second part gets the opposite, so both share one line and join without a kink.
  const [x, y] = unit(xs[worst - reach] - xs[worst + reach], ys[worst - reach] - ys[worst + reach]);
  fitCubicRange(line, first, worst, startTangent, [x, y], squaredTolerance, into, depth + 1);
  fitCubicRange(line, worst, last, [-x, -y], endTangent, squaredTolerance, into, depth + 1);
}

/** Both control points and the end. */
function cubic(
  { xs, ys }: Polyline,
  first: number,
  last: number,
  [sx, sy]: Vector,
  [ex, ey]: Vector,
  startLength: number,
  endLength: number,
): number[] {
  return [
    xs[first] + startLength * sx,
    ys[first] + startLength * sy,
    xs[last] + endLength * ex,
    ys[last] + endLength * ey,
    xs[last],
    ys[last],
  ];
}

/**
 * Each point's share of the way along the chords, from 0 to 1: steps of 3 and 1 give 0, 0.75 and
 * 1. If all points coincide, all stay 0.
 */
function chordParameters({ xs, ys }: Polyline, first: number, last: number): number[] {
  const lengths = [0];
  let total = 0;
  for (let i = first + 1; i <= last; i++) {
    const [dx, dy] = [xs[i] - xs[i - 1], ys[i] - ys[i - 1]];
    total += Math.sqrt(dx * dx + dy * dy);
    lengths.push(total);
  }
  if (total) for (let i = 0; i < lengths.length; i++) lengths[i] /= total;
  return lengths;
}

/**
 * Ends and tangents are fixed, so just the two handle lengths are unknown; they solve a symmetric
 * system of two linear equations.
 */
function leastSquares(
  line: Polyline,
  first: number,
  last: number,
  parameters: readonly number[],
  startTangent: Vector,
  endTangent: Vector,
): number[] {
  const { xs, ys } = line;
  const [sx, sy] = startTangent;
  const [ex, ey] = endTangent;
  const [x0, y0, x3, y3] = [xs[first], ys[first], xs[last], ys[last]];
  const dot = sx * ex + sy * ey;
  let [c00, c01, c11, r0, r1] = [0, 0, 0, 0, 0];
  for (let i = 0; i < parameters.length; i++) {
    const u = parameters[i];
    const v = 1 - u;
    const b1 = 3 * u * v * v;
    const b2 = 3 * u * u * v;
    const from = v * v * v + b1;
    const to = b2 + u * u * u;
    // What remains of the point once a curve with both handles of length zero is subtracted; the
    // handles have to make up for this.
    const rx = xs[first + i] - x0 * from - x3 * to;
    const ry = ys[first + i] - y0 * from - y3 * to;
    c00 += b1 * b1;
    c01 += b1 * b2 * dot;
    c11 += b2 * b2;
    r0 += b1 * (sx * rx + sy * ry);
    r1 += b2 * (ex * rx + ey * ry);
  }
  const chord = Math.hypot(x3 - x0, y3 - y0);
  const determinant = c00 * c11 - c01 * c01;
  let start = determinant ? (r0 * c11 - r1 * c01) / determinant : 0;
  let end = determinant ? (c00 * r1 - c01 * r0) / determinant : 0;
  const isSound = (length: number) => length > 1e-6 * chord && length <= 1.5 * chord;
  // Negative, vanishing or very long handles would make the curve turn back or loop. For a chord
  // of 6, lengths up to 9 pass; otherwise both become 2. Ends that coincide give two handles of
  // zero.
  if (!isSound(start) || !isSound(end)) start = end = chord / 3;
  return cubic(line, first, last, startTangent, endTangent, start, end);
}

/**
 * Compares each inner point with the curve at that point's own parameter, not at the nearest
 * place, and answers the squared distance. The ends are left out because the curve meets them
 * exactly.
 */
function maxFitError(
  { xs, ys }: Polyline,
  first: number,
  last: number,
  [x1, y1, x2, y2, x3, y3]: readonly number[],
  parameters: readonly number[],
): { error: number; worst: number } {
  let error = 0;
  let worst = (first + last) >> 1;
  for (let i = 1; i < parameters.length - 1; i++) {
    const u = parameters[i];
    const v = 1 - u;
    const [b0, b1, b2, b3] = [v * v * v, 3 * u * v * v, 3 * u * u * v, u * u * u];
    const dx = b0 * xs[first] + b1 * x1 + b2 * x2 + b3 * x3 - xs[first + i];
    const dy = b0 * ys[first] + b1 * y1 + b2 * y2 + b3 * y3 - ys[first + i];
    const squared = dx * dx + dy * dy;
    if (squared >= error) {
      error = squared;
      worst = first + i;
    }
  }
  return { error, worst };
}

/** Moves each parameter to where the curve is nearer to its point, by one step of Newton's method. */
function reparameterize(
  { xs, ys }: Polyline,
  first: number,
  [x1, y1, x2, y2, x3, y3]: readonly number[],
  parameters: readonly number[],
): number[] {
  const [x0, y0] = [xs[first], ys[first]];
  const moved: number[] = [];
  for (let i = 0; i < parameters.length; i++) {
    const u = parameters[i];
    const v = 1 - u;
    const [b0, b1, b2, b3] = [v * v * v, 3 * u * v * v, 3 * u * u * v, u * u * u];
    const dx = b0 * x0 + b1 * x1 + b2 * x2 + b3 * x3 - xs[first + i];
    const dy = b0 * y0 + b1 * y1 + b2 * y2 + b3 * y3 - ys[first + i];
    const slopeX = 3 * (v * v * (x1 - x0) + 2 * u * v * (x2 - x1) + u * u * (x3 - x2));
    const slopeY = 3 * (v * v * (y1 - y0) + 2 * u * v * (y2 - y1) + u * u * (y3 - y2));
    const bendX = 6 * (v * (x2 - 2 * x1 + x0) + u * (x3 - 2 * x2 + x1));
    const bendY = 6 * (v * (y2 - 2 * y1 + y0) + u * (y3 - 2 * y2 + y1));
    const denominator = slopeX * slopeX + slopeY * slopeY + dx * bendX + dy * bendY;
    const step = denominator ? (dx * slopeX + dy * slopeY) / denominator : 0;
    // A step may lead beyond the ends of the curve, where the cubic runs on but is not drawn.
    moved.push(Math.min(1, Math.max(0, u - step)));
  }
  return moved;
}
