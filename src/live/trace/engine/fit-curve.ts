import { findCorners } from './find-corners';
import { fitCubicRange } from './fit-cubics';
import { type Geometry, straightenSegments } from './geometry';
import { type Polyline, TANGENT_REACH, unit, type Vector } from './polyline';
import { smoothPolyline } from './smooth-polyline';

export interface FitOptions {
  /** The largest distance between a curve and its points. */
  tolerance?: number;
  /** Degrees of turning that make a corner. */
  cornerAngle?: number;
  /** How far handles may stray from a chord that counts as straight. */
  lineTolerance?: number;
  /** Points that are corners whatever they look like. */
  forced?: ReadonlySet<number>;
  /** How far a point is smoothed along the line, in points. */
  smoothing?: number;
  /** The neighbourhood of a point in which its turning is measured. */
  reach?: number;
}

/** Within this distance from a chord, in pixels, the points of a straight edge lie by chance. */
const STRAIGHT = 0.8;

/** Turns a line through pixels into few lines and curves. A closed one repeats its first point at the end. */
export function fitCurve(points: readonly number[], closed: boolean, options: FitOptions = {}): Geometry {
  const { tolerance = 1, cornerAngle = 70, smoothing = 1.5, reach = 4, forced = new Set<number>() } = options;
  const lineTolerance = Math.max(0.05, options.lineTolerance ?? 0.15);
  const n = points.length / 2 - (closed ? 1 : 0);
  const line: Polyline = { xs: [], ys: [] };
  for (let i = 0; i < 2 * n; i += 2) {
    line.xs.push(points[i]);
    line.ys.push(points[i + 1]);
  }
  const found = findCorners(line, closed, cornerAngle, forced, reach);
  const squared = tolerance * tolerance;
  if (closed && !found.length) {
    const loop = smoothPolyline(line, 0, n, smoothing, true);
    const segments = n < 4 ? linesThrough(loop) : fitLoop(loop, n, squared);
    return finished(loop, segments, lineTolerance);
  }
  const corners = closed
    ? [...found, found[0] + n]
    : [0, ...found.filter(corner => corner > 0 && corner < n - 1), n - 1];
  const segments: number[][] = [];
  let start: Polyline | undefined;
  for (let i = 1; i < corners.length; i++) {
    const run = smoothPolyline(line, corners[i - 1], corners[i], smoothing);
    start ??= run;
    const last = corners[i] - corners[i - 1];
    if (last === 1 || isStraight(run, Math.max(lineTolerance, STRAIGHT)))
      segments.push([run.xs[last], run.ys[last]]);
    else fitCubicRange(run, 0, last, endTangent(run, 0, 1), endTangent(run, last, -1), squared, segments);
  }
  return finished(start!, segments, lineTolerance);
}

function finished({ xs, ys }: Polyline, segments: number[][], lineTolerance: number): Geometry {
  const [x0, y0] = [xs[0], ys[0]];
  return { x0, y0, segs: straightenSegments(x0, y0, segments, lineTolerance) };
}

function linesThrough({ xs, ys }: Polyline): number[][] {
  return xs.slice(1).map((x, i) => [x, ys[i + 1]]);
}

/** A loop without corners, in two halves that go over into each other. */
function fitLoop(loop: Polyline, n: number, squared: number): number[][] {
  const { xs, ys } = loop;
  const reach = Math.max(1, Math.min(TANGENT_REACH, Math.floor(n / 8)));
  const direction = (from: number, to: number) => unit(xs[to] - xs[from], ys[to] - ys[from]);
  const middle = Math.floor(n / 2);
  const [sx, sy] = direction(n - reach, reach);
  const [mx, my] = direction(middle - reach, middle + reach);
  const segments: number[][] = [];
  fitCubicRange(loop, 0, middle, [sx, sy], [-mx, -my], squared, segments);
  fitCubicRange(loop, middle, n, [mx, my], [-sx, -sy], squared, segments);
  return segments;
}

/** The direction in which a line leaves one of its ends. */
function endTangent({ xs, ys }: Polyline, end: number, step: 1 | -1): Vector {
  const count = Math.min(TANGENT_REACH, xs.length - 1);
  let [x, y] = [0, 0];
  for (let i = 1; i <= count; i++) {
    x += xs[end + i * step] - xs[end];
    y += ys[end + i * step] - ys[end];
  }
  return unit(x, y);
}

function isStraight({ xs, ys }: Polyline, tolerance: number): boolean {
  const last = xs.length - 1;
  const [dx, dy] = [xs[last] - xs[0], ys[last] - ys[0]];
  const length = Math.hypot(dx, dy);
  for (let i = 1; i < last; i++) {
    const [px, py] = [xs[i] - xs[0], ys[i] - ys[0]];
    const off = length < 1e-9 ? Math.hypot(px, py) : Math.abs(px * dy - py * dx) / length;
    if (off > tolerance) return false;
  }
  return true;
}
