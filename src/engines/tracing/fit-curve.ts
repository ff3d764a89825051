import { findCorners } from './find-corners';
import { fitCubicRange } from './fit-cubics';
import { type Geometry, straightenSegments } from './geometry';
import { type Polyline, tangentReach, unit, type Vector } from './polyline';
import { smoothPolyline } from './smooth-polyline';
import { sharpCorner, stretchOf, withCorners } from './stretches';

export interface FitOptions {
  /** Maximum distance between a curve and its points. */
  tolerance?: number;
  /** Minimum turn of a corner, in degrees. */
  cornerAngle?: number;
  /** Maximum distance of handles from the chord for curves that become straight lines. */
  lineTolerance?: number;
  /** Points that always become corners. */
  forced?: ReadonlySet<number>;
  /** Standard deviation for smoothing along the line, in points. */
  smoothing?: number;
  /** Number of neighboring points that are used to measure a turn. */
  reach?: number;
  /** How much the corners are rounded in the image, in points. */
  rounding?: number;
}

/** Fits a few lines and curves to a line of pixels. Closed lines repeat the first point at the end. */
export function fitCurve(points: readonly number[], closed: boolean, options: FitOptions = {}): Geometry {
  const { tolerance = 1, cornerAngle = 70, lineTolerance = 0.15 } = options;
  const { smoothing = 1.5, reach = 4, forced = NONE, rounding = 1 } = options;
  const n = points.length / 2 - (closed ? 1 : 0);
  const line: Polyline = { xs: [], ys: [] };
  for (let i = 0; i < 2 * n; i += 2) {
    line.xs.push(points[i]);
    line.ys.push(points[i + 1]);
  }
  const found = findCorners(line, closed, SEEN_TURN * cornerAngle, forced, reach);
  const squared = tolerance * tolerance;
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
    // The actual corner between short edges, such as in small letters, is always close.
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
  // A loop of two lines would have no area. This happens for thin dashes, where only the ends are recognized
  // as corners.
  const loop = smoothPolyline(line, 0, n, smoothing / 2, true);
  return finished(loop, fitLoop(loop, n, Math.min(squared, THIN * THIN)), lineTolerance);
}

/** Maximum distance between the outline of a dash and its pixels. Keeps its sides apart. */
const THIN = 0.4;
/**
 * The fraction of its turn that a corner keeps after pixels have rounded it. Prevents right angles from being
 * missed.
 */
const SEEN_TURN = 0.9;
const NONE: ReadonlySet<number> = new Set();

function finished({ xs, ys }: Polyline, segments: number[][], lineTolerance: number): Geometry {
  const [x0, y0] = [xs[0], ys[0]];
  return { x0, y0, segs: straightenSegments(x0, y0, segments, lineTolerance) };
}

function linesThrough({ xs, ys }: Polyline): number[][] {
  return xs.slice(1).map((x, i) => [x, ys[i + 1]]);
}

/** Fits a smooth loop without corners. Uses four parts, as circles would bulge with two. */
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

/** Returns the direction in which a line leaves one of its ends. */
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
