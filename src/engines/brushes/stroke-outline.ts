import type { Point } from '../../core/geometry/types';
import { FilledArea } from './filled-area';
import {
  fromLongestStretch,
  removeOffsetLoops,
  type SidePoint,
  type Stretch,
  signedArea,
} from './offset-loops';
import { SideTracer } from './side-tracer';
import { arcLengthSpine, clipSpineRange, type Spine, type SpinePoint } from './spine';

/** A point on the edge of a stroke. Corners are kept when curves are fitted. */
export interface OutlinePoint extends Point {
  /** The distance along the path. */
  s: number;
  corner: boolean;
}

/** A closed outline. */
export interface OutlinePolygon {
  pts: OutlinePoint[];
}

export type StrokeSide = 'l' | 'r';

/**
 * Returns the vector from the path to the edge of its stroke at the distance `s`. (`nx`, `ny`) is a unit
 * vector that points out of the stroke. For a plain stroke, the result is this vector times half the width.
 * For a nib, it is the farthest point in this direction.
 */
export type OffsetFunction = (side: StrokeSide, s: number, nx: number, ny: number) => Point;

export interface StrokeOutlineOptions {
  offset: OffsetFunction;
  cap?: 'butt' | 'round' | 'square';
  join?: 'miter' | 'round' | 'bevel';
  miterLimit?: number;
  /** The part of the path to outline. A complete closed path has no caps. */
  range?: readonly [from: number, to: number] | null;
  /** The maximum width of the stroke. */
  maxWidth?: number;
  /** Positions where the width can change. Two equal ones mark an abrupt change. */
  stops?: readonly number[];
}

/** Returns the outline of a stroke, to be filled with the nonzero rule. */
export function strokeOutline(spine: Spine, options: StrokeOutlineOptions): OutlinePolygon[] {
  const { length, closed, segs } = spine;
  if (!(length > 0)) return [];
  const { range, maxWidth = 1 } = options;
  const whole = !range || (range[0] <= 1e-9 && range[1] >= length - 1e-9);
  const ring = closed && whole;
  // Closed outlines start in the middle of a smooth part.
  const seam = ring ? middleOf(segs[0]) : 0;
  const [from, to] = ring ? [seam, seam + length] : whole ? [0, length] : range;
  const runs = clipSpineRange(spine, from, to);
  if (!runs.length) return [];
  const tracer = new SideTracer(spine, options);
  const edges = ([1, -1] as const).map(sign => {
    const edge = tracer.trace(runs, sign);
    return ring ? fromLongestStretch(edge, length) : edge;
  });
  const join = (sides: readonly SidePoint[][]) =>
    ring ? ringPolygons(spine, sides) : openPolygon(tracer, runs, sides, options.cap);
  const window = Math.min(6 * maxWidth, ring ? length / 4 : Infinity);
  const cuts = edges.map(edge => removeOffsetLoops(edge, window));
  const clean = join(cuts.map(({ edge }) => edge));
  const stretches = cuts.flatMap(each => each.cuts);
  return !stretches.length || coversPath(clean, spine, stretches, tracer) ? clean : join(edges);
}

/** Returns the outer and inner edge of a closed stroke. */
function ringPolygons(spine: Spine, sides: readonly SidePoint[][]): OutlinePolygon[] {
  const [left, right] = sides;
  const edges = [left, right.toReversed()];
  const shown = isSmallerThanStroke(spine, sides) ? [largestOf(edges)] : edges;
  return shown.flatMap(closedOutline);
}

function openPolygon(
  tracer: SideTracer,
  runs: readonly SpinePoint[][],
  [left, right]: readonly SidePoint[][],
  cap: StrokeOutlineOptions['cap'],
): OutlinePolygon[] {
  if (cap !== 'round')
    for (const edge of [left, right]) for (const point of [edge[0], edge.at(-1)!]) point.corner = true;
  const start = tracer.capPoints(runs[0][0], -1);
  const end = tracer.capPoints(runs.at(-1)!.at(-1)!, 1);
  return closedOutline([...left, ...end, ...right.toReversed(), ...start]);
}

/** Whether the stroke still covers the path where its edge was cut. */
function coversPath(
  stroke: readonly OutlinePolygon[],
  spine: Spine,
  cuts: readonly Stretch[],
  tracer: SideTracer,
): boolean {
  const path = arcLengthSpine(spine);
  const area = new FilledArea(stroke.map(({ pts }) => pts));
  return cuts.every(([from, to]) =>
    [0.1, 0.5, 0.9].every(u => {
      const place = path.at(from + (to - from) * u);
      return !tracer.isOnBothSides(place) || area.holds(place.x, place.y);
    }),
  );
}

/** Whether a closed path is so small that its stroke leaves no hole. */
function isSmallerThanStroke({ segs }: Spine, sides: readonly SidePoint[][]): boolean {
  const path = segs.flat();
  const middle = (values: number[]) => (Math.min(...values) + Math.max(...values)) / 2;
  const [cx, cy] = [middle(path.map(({ x }) => x)), middle(path.map(({ y }) => y))];
  const size = Math.max(...path.map(({ x, y }) => Math.hypot(x - cx, y - cy)));
  return sides.every(side => side.every(({ reach, pivot }) => pivot || reach > size));
}

function largestOf(edges: readonly SidePoint[][]): SidePoint[] {
  const [a, b] = edges.map(edge => Math.abs(signedArea(edge)));
  return edges[a > b ? 0 : 1];
}

function middleOf(run: readonly SpinePoint[]): number {
  return run.length > 2 ? run[run.length >> 1].s : (run[0].s + run[run.length - 1].s) / 2;
}

/** The cosine of an angle (20 degrees) that smooth edges never reach between two points. */
const SHARP = 0.9396926207859084;

/** Returns a closed outline without redundant points and with all corners marked. */
function closedOutline(points: readonly OutlinePoint[]): OutlinePolygon[] {
  const apart = points.filter((point, i) => {
    const before = points[i - 1] ?? points[points.length - 1];
    if (!isSamePlace(before, point)) return true;
    before.corner ||= point.corner;
    return false;
  });
  const pts = apart.filter((point, i) => !isOnWay(apart.at(i - 1)!, point, apart[(i + 1) % apart.length]));
  if (pts.length < 3) return [];
  pts.forEach((point, i) => {
    const [before, after] = [pts.at(i - 1)!, pts[(i + 1) % pts.length]];
    point.corner ||= cosineOfTurn(before, point, after) < SHARP;
  });
  return [{ pts }];
}

/** Whether a point lies on the straight line between its neighbors. */
function isOnWay(a: Point, { x, y }: Point, b: Point): boolean {
  const [ax, ay, bx, by] = [x - a.x, y - a.y, b.x - x, b.y - y];
  const along = ax * bx + ay * by;
  return along > 0 && Math.abs(ax * by - ay * bx) < 1e-7 * along;
}

function cosineOfTurn(a: Point, { x, y }: Point, b: Point): number {
  const [ax, ay, bx, by] = [x - a.x, y - a.y, b.x - x, b.y - y];
  return (ax * bx + ay * by) / Math.sqrt((ax * ax + ay * ay) * (bx * bx + by * by));
}

const isSamePlace = (a: Point, b: Point) => Math.abs(a.x - b.x) < 1e-7 && Math.abs(a.y - b.y) < 1e-7;
