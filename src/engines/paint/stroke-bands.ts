import { clamp, countUpTo } from '../../base/numbers';
import type { StyleFields } from '../../core/document/node';
import type { GradientPaint } from '../../core/document/paint-types';
import { flattenSubpath } from '../../core/geometry/curves';
import { pointInPolygon } from '../../core/geometry/point-in-polygon';
import { distanceBetween } from '../../core/geometry/points';
import type { Point, Subpath } from '../../core/geometry/types';
import { gradientColorAt, sortedStops } from './gradient';
import { strokeGradientMode } from './stroke-gradient';

/** A polygon of a stroke with a single color. */
export interface StrokeBand {
  points: Point[];
  color: string;
  opacity: number;
}

/** The stroke options that affect the bands. */
export type BandStyle = Pick<StyleFields, 'strokeWidth'> &
  Partial<Pick<StyleFields, 'strokeCap' | 'strokeJoin' | 'miterLimit' | 'strokeAlign'>> & {
    /** Returns the width factors left and right of the line at a fraction of its length. */
    widthsAt?: (share: number) => { l: number; r: number };
  };

export interface BandLayout {
  /**
   * How far the bands extend beyond the stroke, for callers that clip them. It is also the minimum width of a
   * band.
   */
  bleed?: number;
  /** Whether each band extends below the next one. By default, this is on if no band is translucent. */
  overlap?: boolean;
}

/** A line prepared for drawing parallel lines. A closed line also includes the part before its start. */
export interface StrokeSpine {
  pts: readonly Point[];
  /** The normal at each point. It is longer at bends, so that parallel lines meet in corners. */
  normals: readonly Point[];
  /** The distance of each point along the line. */
  dist: readonly number[];
  length: number;
  closed: boolean;
  /** Converts an offset for a constant width to the one at this position of a stroke with variable width. */
  offsetAt?: (offset: number, along: number) => number;
}

interface Polyline {
  points: Point[];
  closed: boolean;
}

/** The offsets of a stroke's edges from the spine. */
type Sides = readonly [from: number, to: number];

const NEAR = 1e-6;

/** Returns polygons that cover a stroke with a gradient along or across it. */
export function strokeGradientBands(
  subpaths: readonly Subpath[],
  gradient: GradientPaint,
  style: BandStyle,
  layout: BandLayout = {},
): StrokeBand[] {
  const { strokeWidth: width, strokeAlign = 'center', strokeCap = 'butt', widthsAt } = style;
  const mode = strokeGradientMode(gradient);
  const stops = sortedStops(gradient.stops);
  if (!(width > 0) || mode === 'within' || !stops.length) return [];
  const { bleed = 0, overlap = stops.every(({ opacity = 1 }) => opacity >= 1) } = layout;
  const colored = (points: Point[], t: number): StrokeBand => ({
    points,
    ...gradientColorAt(stops, clamp(t, 0, 1)),
  });
  const polylines = strokeGradientPolylines(subpaths, clamp(width / 16, 0.05, 0.5));
  return polylines.flatMap(polyline => {
    const spine = buildStrokeSpine(widthsAt ? inShortPieces(polyline) : polyline, style);
    if (!(spine.length > NEAR)) return [];
    const aligned = polyline.closed && strokeAlign !== 'center';
    const positive = aligned && isInside(polylines, polyline) === (strokeAlign === 'inside');
    const sides: Sides = aligned ? (positive ? [0, width] : [-width, 0]) : [-width / 2, width / 2];
    if (widthsAt) spine.offsetAt = varyingOffset(spine.length, sides, aligned, widthsAt);
    const widest = widthsAt ? Math.max(...[0, 1].flatMap(end => Object.values(widthsAt(end)))) : 1;
    const cap = bleed + (strokeCap === 'butt' ? 0 : (width / 2) * widest);
    const bandsOf = mode === 'along' ? bandsAlong : bandsAcross;
    return bandsOf(spine, sides, { cap: polyline.closed ? 0 : cap, bleed, overlap }, colored);
  });
}

/** Returns `offsetAt` for a stroke with variable width. The bleed beyond its edges stays constant. */
function varyingOffset(
  length: number,
  [side0, side1]: Sides,
  aligned: boolean,
  widthsAt: NonNullable<BandStyle['widthsAt']>,
): StrokeSpine['offsetAt'] {
  return (offset, along) => {
    const { l, r } = widthsAt((along < 0 ? along + length : along) / length);
    const inside = clamp(offset, side0, side1);
    return inside * (aligned ? (l + r) / 2 : offset < 0 ? l : r) + offset - inside;
  };
}

const PIECES = 96;

/** Adds points to a line, so that the width can change at each of them. */
function inShortPieces({ points, closed }: Polyline): Polyline {
  const ends = points.map((point, i) => [point, points[(i + 1) % points.length]] as const);
  if (!closed) ends.pop();
  const longest = ends.reduce((sum, [a, b]) => sum + distanceBetween(a, b), 0) / PIECES;
  const pieces = ends.flatMap(([a, b]) => {
    const count = Math.max(1, Math.ceil(distanceBetween(a, b) / longest));
    return Array.from({ length: count }, (_, k) => ({
      x: a.x + ((b.x - a.x) * k) / count,
      y: a.y + ((b.y - a.y) * k) / count,
    }));
  });
  return { points: closed ? pieces : [...pieces, points.at(-1)!], closed };
}

type Colored = (points: Point[], t: number) => StrokeBand;
type Reach = Required<BandLayout> & { cap: number };

function bandsAlong(
  spine: StrokeSpine,
  [side0, side1]: Sides,
  { cap, bleed, overlap }: Reach,
  colored: Colored,
): StrokeBand[] {
  const { length, closed } = spine;
  const count = clamp(Math.ceil(length / Math.max(1.5, bleed)), 2, 256);
  const step = length / count;
  return Array.from({ length: count }, (_, k) => {
    const last = k === count - 1;
    // Bands overlap, since there would be hairlines between them otherwise.
    const from = closed && overlap && k === 0 ? -step : k * step;
    const to = last ? length : (k + (overlap ? 2 : 1)) * step;
    const ends = [k === 0 ? cap : 0, last ? cap : 0] as const;
    return colored(
      spineBandPolygon(spine, from, to, [side0 - bleed, side1 + bleed], ends),
      (k + 0.5) / count,
    );
  });
}

function bandsAcross(
  spine: StrokeSpine,
  [side0, side1]: Sides,
  { cap, bleed, overlap }: Reach,
  colored: Colored,
): StrokeBand[] {
  const count = clamp(Math.ceil((side1 - side0) / Math.max(0.5, bleed / 2)), 2, 64);
  const step = (side1 - side0) / count;
  return Array.from({ length: count }, (_, k) => {
    const from = side0 + k * step - (k === 0 ? bleed : 0);
    // Thin strokes have thin bands. Each extends to the edge, so that together they cover whole pixels.
    const toEdge = k === count - 1 || (overlap && spine.offsetAt);
    const to = toEdge ? side1 + bleed : side0 + (k + (overlap ? 2 : 1)) * step;
    return colored(spineBandPolygon(spine, 0, spine.length, [from, to], [cap, cap]), (k + 0.5) / count);
  });
}

/** Converts outlines to polylines without duplicate points. */
function strokeGradientPolylines(subpaths: readonly Subpath[], tolerance: number): Polyline[] {
  return subpaths.flatMap(({ anchors, closed }) => {
    const points: Point[] = [];
    for (const point of flattenSubpath(anchors, closed, tolerance)) {
      const last = points.at(-1);
      if (!last || distanceBetween(last, point) >= NEAR) points.push(point);
    }
    if (closed && points.length > 2 && distanceBetween(points[0], points.at(-1)!) < NEAR) points.pop();
    return points.length > 1 ? { points, closed: closed && points.length > 2 } : [];
  });
}

function buildStrokeSpine({ points, closed }: Polyline, style: Partial<BandStyle> = {}): StrokeSpine {
  const { length: count } = points;
  const segments = closed ? count : count - 1;
  const lengths: number[] = [];
  const across = Array.from({ length: segments }, (_, i) => {
    const [a, b] = [points[i], points[(i + 1) % count]];
    lengths.push(distanceBetween(a, b));
    const length = lengths[i] || 1;
    return { x: -(b.y - a.y) / length, y: (b.x - a.x) / length };
  });
  const length = lengths.reduce((sum, each) => sum + each, 0);
  const spine = { pts: [] as Point[], normals: [] as Point[], dist: [] as number[], length, closed };
  let at = closed ? -length : 0;
  for (let i = 0; i <= (closed ? 2 : 1) * segments; i++) {
    const before = closed || i > 0 ? across[(i - 1 + segments) % segments] : across[0];
    const after = closed || i < segments ? across[i % segments] : before;
    for (const normal of cornerNormals(before, after, style)) {
      spine.pts.push(points[i % count]);
      spine.normals.push(normal);
      spine.dist.push(at);
    }
    at += lengths[i % segments];
  }
  return spine;
}

/**
 * Returns the normal at a corner, where parallel lines at a distance of 1 meet. Sharp corners without a miter
 * have two normals, which are long enough to contain a round join.
 */
function cornerNormals(before: Point, after: Point, style: Partial<BandStyle>): Point[] {
  const { strokeJoin = 'miter', miterLimit = 10 } = style;
  const cosine = before.x * after.x + before.y * after.y;
  const sharpness = Math.sqrt(2 / Math.max(1e-9, 1 + cosine));
  if (cosine >= 0 || (strokeJoin === 'miter' && sharpness <= miterLimit))
    return [{ x: (before.x + after.x) / (1 + cosine), y: (before.y + after.y) / (1 + cosine) }];
  const outer = after.x * before.y - after.y * before.x < 0 ? -1 : 1;
  return [ahead(before, before, outer), ahead(after, after, -outer)];
}

interface Sample {
  point: Point;
  normal: Point;
  /** Distance along the line. */
  along: number;
}

/** Returns the point and normal at a distance along the line, between the point `index` and the next one. */
function spinePointAt({ pts, normals, dist }: StrokeSpine, index: number, along: number): Sample {
  const i = clamp(index, 0, pts.length - 2);
  const t = clamp((along - dist[i]) / (dist[i + 1] - dist[i] || 1), 0, 1);
  const mix = (from: Point, to: Point) => ({
    x: from.x + (to.x - from.x) * t,
    y: from.y + (to.y - from.y) * t,
  });
  return { point: mix(pts[i], pts[i + 1]), normal: mix(normals[i], normals[i + 1]), along };
}

/** Returns a section of the line with all its corners. */
function spineSamples(spine: StrokeSpine, from: number, to: number): Sample[] {
  const { pts, normals, dist } = spine;
  // A corner with two normals starts a section with the second one and ends it with the first one.
  const first = countUpTo(dist, from + NEAR);
  const samples = [spinePointAt(spine, first - 1, from)];
  let i = first;
  for (; i < pts.length && dist[i] < to - NEAR; i++)
    samples.push({ point: pts[i], normal: normals[i], along: dist[i] });
  samples.push(spinePointAt(spine, i - 1, to));
  return samples;
}

/** Returns the polygon between two parallels of a section, extended at its ends. */
function spineBandPolygon(
  spine: StrokeSpine,
  from: number,
  to: number,
  sides: Sides,
  ends: readonly [start: number, end: number],
): Point[] {
  const samples = spineSamples(spine, from, to);
  const { offsetAt = (offset: number) => offset } = spine;
  const [first, last] = [samples[0], samples.at(-1)!];
  const [one, other] = sides.map(offset => {
    const line = samples.map(({ point, normal, along }) => beside(point, normal, offsetAt(offset, along)));
    if (ends[0]) line.unshift(ahead(line[0], first.normal, -ends[0]));
    if (ends[1]) line.push(ahead(line.at(-1)!, last.normal, ends[1]));
    return line;
  });
  return [...one, ...other.reverse()];
}

/** Whether the normals of a closed line point into the area of all lines. */
function isInside(polylines: readonly Polyline[], { points }: Polyline): boolean {
  let longest = 0;
  const segment = (i: number) => [points[i], points[(i + 1) % points.length]] as const;
  for (let i = 1; i < points.length; i++)
    if (distanceBetween(...segment(i)) > distanceBetween(...segment(longest))) longest = i;
  const [a, b] = segment(longest);
  const away = 1e-4;
  const x = (a.x + b.x) / 2 - (b.y - a.y) * away;
  const y = (a.y + b.y) / 2 + (b.x - a.x) * away;
  return polylines.filter(({ points }) => pointInPolygon(x, y, points)).length % 2 > 0;
}

function beside({ x, y }: Point, normal: Point, offset: number): Point {
  return { x: x + normal.x * offset, y: y + normal.y * offset };
}

/** Moves a point forward along the line to which the normal belongs. */
function ahead({ x, y }: Point, normal: Point, length: number): Point {
  return { x: x + normal.y * length, y: y - normal.x * length };
}
