import { type Polyline, TANGENT_REACH, unit, type Vector } from './polyline';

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
  for (let i = 0; i < MOST_REFITS && error >= squaredTolerance && error < 9 * squaredTolerance; i++) {
    parameters = reparameterize(line, first, curve, parameters);
    curve = leastSquares(line, first, last, parameters, startTangent, endTangent);
    ({ error, worst } = maxFitError(line, first, last, curve, parameters));
  }
  if (error < squaredTolerance || depth > DEEPEST || worst <= first || worst >= last) {
    into.push(curve);
    return;
  }
  const reach = Math.max(1, Math.min(TANGENT_REACH, worst - first, last - worst));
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

function chordParameters({ xs, ys }: Polyline, first: number, last: number): Float64Array {
  const lengths = new Float64Array(last - first + 1);
  for (let i = 1; i < lengths.length; i++)
    lengths[i] =
      lengths[i - 1] + Math.hypot(xs[first + i] - xs[first + i - 1], ys[first + i] - ys[first + i - 1]);
  const total = lengths[last - first] || 1;
  return lengths.map(length => length / total);
}

function leastSquares(
  line: Polyline,
  first: number,
  last: number,
  parameters: Float64Array,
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
  if (!isSound(start) || !isSound(end)) start = end = chord / 3;
  return cubic(line, first, last, startTangent, endTangent, start, end);
}

function maxFitError(
  { xs, ys }: Polyline,
  first: number,
  last: number,
  [x1, y1, x2, y2, x3, y3]: readonly number[],
  parameters: Float64Array,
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
  parameters: Float64Array,
): Float64Array {
  const [x0, y0] = [xs[first], ys[first]];
  return parameters.map((u, i) => {
    const v = 1 - u;
    const at = (a: number, b: number, c: number, d: number) => [
      v * v * v * a + 3 * u * v * v * b + 3 * u * u * v * c + u * u * u * d,
      3 * (v * v * (b - a) + 2 * u * v * (c - b) + u * u * (d - c)),
      6 * (v * (c - 2 * b + a) + u * (d - 2 * c + b)),
    ];
    const [qx, qx1, qx2] = at(x0, x1, x2, x3);
    const [qy, qy1, qy2] = at(y0, y1, y2, y3);
    const [dx, dy] = [qx - xs[first + i], qy - ys[first + i]];
    const denominator = qx1 * qx1 + qy1 * qy1 + dx * qx2 + dy * qy2;
    if (!denominator) return u;
    return Math.min(1, Math.max(0, u - (dx * qx1 + dy * qy1) / denominator));
  });
}
