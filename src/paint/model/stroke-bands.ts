import { clamp } from '../../base/numbers';
import type { GradientPaint } from '../../core/document/paint-types';
import { flattenSubpath } from '../../core/geometry/curves';
import type { Point, Subpath } from '../../core/geometry/types';
import { gradientColorAt, sortStops } from './gradient';
import { strokeGradientMode } from './stroke-gradient';

/** A piece of a stroke in one colour. */
export interface StrokeBand {
  points: Point[];
  color: string;
  opacity: number;
}

/** What the bands of a stroke depend on beside its line. */
export interface BandStyle {
  strokeWidth: number;
  strokeCap?: 'butt' | 'round' | 'square';
  miterLimit?: number;
}

/** A line made ready for being followed at a distance. */
export interface StrokeSpine {
  pts: readonly Point[];
  /** Across the line at each point, longer where it bends, so that lines beside it meet in corners. */
  normals: readonly Point[];
  /** How far along the line each point lies. */
  dist: readonly number[];
  length: number;
  closed: boolean;
}

interface Polyline {
  points: Point[];
  closed: boolean;
}

/** A share of the offset by which each end of a band is longer. */
type Extension = readonly [first: number, second: number];

const NEAR = 1e-6;
const NO_EXTENSION: Extension = [0, 0];

/** The polygons that together paint a stroke with a gradient that runs from end to end, or from edge to edge. */
export function strokeGradientBands(
  subpaths: readonly Subpath[],
  gradient: GradientPaint,
  style: BandStyle,
): StrokeBand[] {
  const half = style.strokeWidth / 2;
  const mode = strokeGradientMode(gradient);
  const stops = sortStops(gradient.stops);
  if (!(half > 0) || mode === 'within' || !stops.length) return [];
  const opaque = stops.every(({ opacity = 1 }) => opacity >= 1);
  const colored = (points: Point[], t: number): StrokeBand => ({
    points,
    ...gradientColorAt(stops, clamp(t, 0, 1)),
  });
  const bandsOf = mode === 'along' ? bandsAlong : bandsAcross;
  return strokeGradientPolylines(subpaths, clamp(half / 8, 0.05, 0.5)).flatMap(polyline => {
    const spine = buildStrokeSpine(polyline, style.miterLimit);
    return spine.length > NEAR ? bandsOf(spine, half, style.strokeCap ?? 'butt', opaque, colored) : [];
  });
}

type Colored = (points: Point[], t: number) => StrokeBand;

function bandsAlong(
  spine: StrokeSpine,
  half: number,
  cap: string,
  opaque: boolean,
  colored: Colored,
): StrokeBand[] {
  const { length, closed } = spine;
  const count = clamp(Math.ceil(length / 1.5), 2, 256);
  const step = length / count;
  // Opaque bands lie under the next one as well, or hairlines would show between them.
  const overlap = opaque ? step : 0;
  const square = !closed && cap === 'square' ? half : 0;
  const bands = Array.from({ length: count }, (_, k) => {
    const last = k === count - 1;
    const to = Math.min(length, (k + 1) * step + (last ? 0 : overlap));
    const ext0: Extension = k === 0 ? [square, square] : NO_EXTENSION;
    const ext1: Extension = last ? [square, square] : NO_EXTENSION;
    return colored(spineBandPolygon(spine, k * step, to, -half, half, ext0, ext1), (k + 0.5) / count);
  });
  if (closed || cap !== 'round') return bands;
  return [
    ...bands,
    colored(roundCapPolygon(spine, 0, half, -1), 0),
    colored(roundCapPolygon(spine, length, half, 1), 1),
  ];
}

function bandsAcross(
  spine: StrokeSpine,
  half: number,
  cap: string,
  opaque: boolean,
  colored: Colored,
): StrokeBand[] {
  const count = clamp(Math.ceil((2 * half) / 0.5), 2, 64);
  const step = (2 * half) / count;
  const overlap = opaque ? step : 0;
  const reach = (offset: number): number => {
    if (spine.closed || cap === 'butt') return 0;
    return cap === 'round' ? Math.sqrt(Math.max(0, half * half - offset * offset)) : half;
  };
  return Array.from({ length: count }, (_, k) => {
    const from = -half + k * step;
    const to = Math.min(half, from + step + (k === count - 1 ? 0 : overlap));
    const ext: Extension = [reach(from), reach(to)];
    return colored(spineBandPolygon(spine, 0, spine.length, from, to, ext, ext), (k + 0.5) / count);
  });
}

/** Outlines as straight pieces, without points that lie on each other. */
export function strokeGradientPolylines(subpaths: readonly Subpath[], tolerance: number): Polyline[] {
  return subpaths.flatMap(({ anchors, closed }) => {
    const points: Point[] = [];
    for (const point of flattenSubpath(anchors, closed, tolerance)) {
      const last = points.at(-1);
      if (!last || distance(last, point) >= NEAR) points.push(point);
    }
    if (closed && points.length > 2 && distance(points[0], points.at(-1)!) < NEAR) points.pop();
    return points.length > 1 ? { points, closed: closed && points.length > 2 } : [];
  });
}

export function buildStrokeSpine({ points, closed }: Polyline, miterLimit?: number): StrokeSpine {
  const { length: count } = points;
  const limit = clamp(miterLimit || 4, 1, 8);
  const segments = closed ? count : count - 1;
  const across = Array.from({ length: segments }, (_, i) => {
    const [a, b] = [points[i], points[(i + 1) % count]];
    const length = distance(a, b) || 1;
    return { x: -(b.y - a.y) / length, y: (b.x - a.x) / length };
  });
  const normals = points.map((_, i) => {
    const before = across[closed ? (i - 1 + segments) % segments : i - 1];
    const after = across[closed ? i : Math.min(i, segments - 1)];
    if (!before || (!closed && i === count - 1)) return after;
    const [x, y] = [before.x + after.x, before.y + after.y];
    const length = Math.hypot(x, y);
    if (length < NEAR) return after;
    const cosine = (x * after.x + y * after.y) / length;
    const scale = Math.min(limit, 1 / Math.max(0.001, cosine)) / length;
    return { x: x * scale, y: y * scale };
  });
  const dist = [0];
  for (let i = 1; i < count; i++) dist.push(dist[i - 1] + distance(points[i - 1], points[i]));
  const length = dist[count - 1] + (closed ? distance(points[count - 1], points[0]) : 0);
  return { pts: points, normals, dist, length, closed };
}

interface Sample {
  point: Point;
  normal: Point;
}

/** The line and its normal at a distance from the start; closed lines go round. */
function spinePointAt({ pts, normals, dist, length, closed }: StrokeSpine, along: number): Sample {
  const last = pts.length - 1;
  const s = closed ? ((along % length) + length) % length : along;
  if (s <= 0) return { point: pts[0], normal: normals[0] };
  if (s >= dist[last]) {
    if (!closed) return { point: pts[last], normal: normals[last] };
    return between(pts[last], pts[0], normals[last], normals[0], (s - dist[last]) / (length - dist[last]));
  }
  let [low, high] = [0, last];
  while (high - low > 1) {
    const middle = (low + high) >> 1;
    if (dist[middle] <= s) low = middle;
    else high = middle;
  }
  return between(
    pts[low],
    pts[high],
    normals[low],
    normals[high],
    (s - dist[low]) / (dist[high] - dist[low]),
  );
}

/** The line from one distance to another with all its corners; a closed one may be followed past its start. */
function spineSamples(spine: StrokeSpine, from: number, to: number): Sample[] {
  const { pts, normals, dist, length, closed } = spine;
  const start = spinePointAt(spine, from);
  // The end of a whole round is its start again.
  const samples = [start];
  const laps = closed ? [Math.floor(from / length), Math.floor(to / length)] : [0, 0];
  for (let lap = laps[0]; lap <= laps[1]; lap++) {
    for (let i = 0; i < pts.length; i++) {
      const at = dist[i] + lap * length;
      if (at > from && at < to) samples.push({ point: pts[i], normal: normals[i] });
    }
  }
  samples.push(spinePointAt(spine, to));
  return samples;
}

/** The area between two lines beside a stretch of the spine. */
function spineBandPolygon(
  spine: StrokeSpine,
  from: number,
  to: number,
  side0: number,
  side1: number,
  ext0: Extension,
  ext1: Extension,
): Point[] {
  const samples = spineSamples(spine, from, to);
  const [first, last] = [samples[0], samples.at(-1)!];
  const edge = (offset: number, startExt: number, endExt: number): Point[] => {
    const line = samples.map(({ point, normal }) => beside(point, normal, offset));
    if (startExt) line.unshift(ahead(line[0], first.normal, -startExt));
    if (endExt) line.push(ahead(line.at(-1)!, last.normal, endExt));
    return line;
  };
  return [...edge(side0, ext0[0], ext1[0]), ...edge(side1, ext0[1], ext1[1]).reverse()];
}

/** Half a disc at an end of the line; `direction` is -1 at the start. */
function roundCapPolygon(spine: StrokeSpine, at: number, half: number, direction: 1 | -1): Point[] {
  const { point, normal } = spinePointAt(spine, at);
  return Array.from({ length: 13 }, (_, i) => {
    const angle = (Math.PI * i) / 12;
    return ahead(beside(point, normal, half * Math.cos(angle)), normal, direction * half * Math.sin(angle));
  });
}

function beside({ x, y }: Point, normal: Point, offset: number): Point {
  return { x: x + normal.x * offset, y: y + normal.y * offset };
}

/** Moves a point forward along the line that the normal belongs to. */
function ahead({ x, y }: Point, normal: Point, length: number): Point {
  return { x: x + normal.y * length, y: y - normal.x * length };
}

function between(a: Point, b: Point, normalA: Point, normalB: Point, t: number): Sample {
  const mix = (from: Point, to: Point) => ({
    x: from.x + (to.x - from.x) * t,
    y: from.y + (to.y - from.y) * t,
  });
  return { point: mix(a, b), normal: mix(normalA, normalB) };
}

function distance(a: Point, b: Point): number {
  return Math.hypot(b.x - a.x, b.y - a.y);
}
