import { withBluntCorners } from './blunt-corners';
import { findCorners } from './find-corners';
import { fitCubicRange } from './fit-cubics';
import { type Geometry, straightenSegments } from './geometry';
import { type Polyline, tangentReach, unit, type Vector } from './polyline';
import { smoothPolyline } from './smooth-polyline';
import { sharpCorner, stretchOf, withCorners } from './stretches';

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
  /** How far the picture has its corners rounded off, in points. */
  rounding?: number;
}

/** Turns a line through pixels into few lines and curves. A closed one repeats its first point at the end. */
export function fitCurve(points: readonly number[], closed: boolean, options: FitOptions = {}): Geometry {
  const {
    tolerance = 1,
    cornerAngle = 70,
    smoothing = 1.5,
    reach = 4,
    forced = NONE,
    rounding = 1,
  } = options;
  const lineTolerance = Math.max(0.05, options.lineTolerance ?? 0.15);
  const n = points.length / 2 - (closed ? 1 : 0);
  const line: Polyline = { xs: [], ys: [] };
  for (let i = 0; i < 2 * n; i += 2) {
    line.xs.push(points[i]);
    line.ys.push(points[i + 1]);
  }
  const sharp = findCorners(line, closed, SEEN_TURN * cornerAngle, forced, reach);
  const found = withBluntCorners(line, closed, sharp, { leastTurn: cornerAngle / 3, rounding, smoothing });
  const squared = tolerance * tolerance;
  if (closed && !forced.size && n < DOT * smoothing) {
    const loop = smoothPolyline(line, 0, n, n / SMOOTHED_OF_DOT, true);
    return finished(loop, n < 4 ? linesThrough(loop) : fitLoop(loop, n, squared), lineTolerance);
  }
  if (closed && !found.length) {
    const loop = smoothPolyline(line, 0, n, smoothing, true);
    const segments = n < 4 ? linesThrough(loop) : fitLoop(loop, n, squared);
    return finished(loop, segments, lineTolerance);
  }
  const corners = closed
    ? [...found, found[0] + n]
    : [0, ...found.filter(corner => corner > 0 && corner < n - 1), n - 1];
  const rounded = Math.ceil(rounding);
  const stretches = corners
    .slice(1)
    .map((corner, i) =>
      stretchOf(smoothPolyline(line, corners[i], corner, smoothing), rounded, lineTolerance),
    );
  const places = corners.map((corner, i) => {
    const before = i ? stretches[i - 1] : closed && stretches.at(-1);
    const after = stretches[i] ?? (closed && stretches[0]);
    if (!before || !after || forced.has(corner % n)) return null;
    // Between short edges, as in small letters, the true corner is never far.
    const shorter = Math.min(before.xs.length, after.xs.length);
    return sharpCorner(before, after, Math.min(rounding + smoothing, shorter / 5));
  });
  const segments: number[][] = [];
  let start: Polyline | undefined;
  for (const [i, stretch] of stretches.entries()) {
    const run = withCorners(stretch, places[i], places[i + 1], rounded);
    const last = run.xs.length - 1;
    start ??= run;
    if (last === 1 || stretch.isStraight || isStraight(run, lineTolerance))
      segments.push([run.xs[last], run.ys[last]]);
    else
      segments.push(
        ...fitCubicRange(run, [0, last], endTangent(run, 0, 1), endTangent(run, last, -1), squared),
      );
  }
  const outline = finished(start!, segments, lineTolerance);
  if (!closed || outline.segs.length > 2 || outline.segs.some(({ length }) => length > 2)) return outline;
  // A line there and back encloses nothing: of a thin dash only the ends were taken for corners.
  const loop = smoothPolyline(line, 0, n, smoothing / 2, true);
  return finished(loop, fitLoop(loop, n, Math.min(squared, THIN * THIN)), lineTolerance);
}

/** How far the outline of a dash may stray from its pixels, so that its sides stay apart. */
const THIN = 0.4;
/** A shorter way round, by how far points are smoothed, is that of a dot: the corners of its pixels are none. */
const DOT = 11;
/** More would let it shrink. */
const SMOOTHED_OF_DOT = 20;
/** How much of its turn a corner has left after pixels have rounded it off: right angles must not be lost by chance. */
const SEEN_TURN = 0.9;
const NONE: ReadonlySet<number> = new Set();

function finished({ xs, ys }: Polyline, segments: number[][], lineTolerance: number): Geometry {
  const [x0, y0] = [xs[0], ys[0]];
  return { x0, y0, segs: straightenSegments(x0, y0, segments, lineTolerance) };
}

function linesThrough({ xs, ys }: Polyline): number[][] {
  return xs.slice(1).map((x, i) => [x, ys[i + 1]]);
}

/** A loop without corners, in four parts that go over into each other: with two, circles would bulge. */
function fitLoop(loop: Polyline, n: number, squared: number): number[][] {
  const { xs, ys } = loop;
  const reach = Math.max(1, Math.min(tangentReach(n), Math.floor(n / 8)));
  const places = [0, 1, 2, 3, 4].map(part => Math.floor((part * n) / 4));
  const tangents = places.map(at => {
    const [from, to] = [(at - reach + n) % n, (at + reach) % n];
    return unit(xs[to] - xs[from], ys[to] - ys[from]);
  });
  return [0, 1, 2, 3].flatMap(part => {
    const [x, y] = tangents[part + 1];
    return fitCubicRange(loop, [places[part], places[part + 1]], tangents[part], [-x, -y], squared);
  });
}

/** The direction in which a line leaves one of its ends. */
function endTangent({ xs, ys }: Polyline, end: number, step: 1 | -1): Vector {
  const count = Math.min(tangentReach(xs.length), xs.length - 1);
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
