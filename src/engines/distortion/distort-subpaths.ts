import { distance, valueAt } from '../../core/geometry/cubic';
import {
  isEffectivelyStraight,
  makeAnchor,
  segmentAt,
  segmentCount,
  splitCubic,
  withEvenHandles,
} from '../../core/geometry/curves';
import type { Anchor, Point, Segment, Subpath } from '../../core/geometry/types';

/**
 * Maps a point. Writes the result to `to` instead of returning an object, as it is called thousands of times
 * per path.
 */
export type PointMapping = (x: number, y: number, to: Point) => void;

export interface DistortOptions {
  /** Maximum distance between the result and the exact shape, in points. */
  tolerance?: number;
  /** Can be shared by several calls to limit their total work. */
  budget?: HalvingBudget;
  /** Size of the smallest bend in the mapping, so that long lines don't miss any. */
  detail?: number;
}

/**
 * The number of curves that can still be split. When it reaches 0, distortions become less accurate but never
 * fail.
 */
export interface HalvingBudget {
  left: number;
}

/** Maximum number of times that a curve is split recursively. */
const DISTORT_MAX_DEPTH = 9;

/** Maximum number of splits in a distortion, for all paths together. */
export const DISTORT_SEGMENT_BUDGET = 20_000;

/**
 * Distorts outlines with a mapping. Splits curves until the result is accurate enough. Keeps all other
 * fields.
 */
export function distortSubpaths<S extends Subpath>(
  subpaths: readonly S[],
  mapping: PointMapping,
  options: DistortOptions = {},
): S[] {
  const { tolerance = 0.1, budget = { left: DISTORT_SEGMENT_BUDGET }, detail } = options;
  const h = Math.max(1e-4, farthestCoordinate(subpaths) * 1e-6);
  const distortion = new Distortion(mapping, Math.max(1e-4, tolerance), h, budget, detail);
  return subpaths.map(subpath => ({
    ...subpath,
    anchors: distortion.distortAnchors(subpath.anchors, subpath.closed),
  }));
}

/** The derivatives of a mapping at a point: dX/dx, dY/dx, dX/dy, dY/dy. */
export type Jacobian = [number, number, number, number];

/** Calculates the Jacobian at a point from the mapped positions at a distance of `h`. */
export function mappingJacobian(mapping: PointMapping, x: number, y: number, h: number): Jacobian {
  mapping(x + h, y, scratch);
  const { x: rightX, y: rightY } = scratch;
  mapping(x - h, y, scratch);
  const { x: leftX, y: leftY } = scratch;
  mapping(x, y + h, scratch);
  const { x: belowX, y: belowY } = scratch;
  mapping(x, y - h, scratch);
  const across = 2 * h;
  return [
    (rightX - leftX) / across,
    (rightY - leftY) / across,
    (belowX - scratch.x) / across,
    (belowY - scratch.y) / across,
  ];
}

const scratch: Point = { x: 0.5, y: 0.5 };

/** A mapped point between two curves. The Jacobian is used to map the handles of both. */
interface Knot extends Point {
  jacobian: Jacobian;
}

/** Distorts several paths with a shared budget. */
class Distortion {
  private readonly mapping: PointMapping;
  private readonly tolerance: number;
  private readonly h: number;
  private readonly budget: HalvingBudget;
  private readonly detail: number;
  private anchors: Anchor[] = [];
  /** The mapped curve that is being checked. */
  private readonly piece: Segment = [0, 0, 0, 0, 0, 0, 0, 0];

  constructor(
    mapping: PointMapping,
    tolerance: number,
    h: number,
    budget: HalvingBudget,
    detail = Number.POSITIVE_INFINITY,
  ) {
    this.mapping = mapping;
    this.tolerance = tolerance;
    this.h = h;
    this.budget = budget;
    this.detail = detail;
  }

  distortAnchors(source: readonly Anchor[], closed: boolean): Anchor[] {
    if (!source.length) return [];
    const first = this.knotAt(source[0].x, source[0].y);
    const start = makeAnchor(first.x, first.y);
    this.anchors = [start];
    const count = segmentCount(source, closed);
    let from = first;
    for (let i = 0; i < count; i++) {
      const curve = withEvenHandles(segmentAt(source, i));
      const closes = closed && i === count - 1;
      const to = closes ? first : this.knotAt(curve[6], curve[7]);
      this.distortSegment(curve, from, to, 0, closes);
      from = to;
    }
    if (count && !closed) {
      // The outer handles of an open path aren't visible, but are mapped with their anchors.
      const end = this.anchors[this.anchors.length - 1];
      const { x, y, ix, iy } = source[0];
      const { x: lastX, y: lastY, ox, oy } = source[count];
      [start.ix, start.iy] = mapHandle(first, ix - x, iy - y);
      [end.ox, end.oy] = mapHandle(from, ox - lastX, oy - lastY);
    }
    return this.anchors;
  }

  /** Adds a mapped curve to the result. Splits it first if it isn't accurate enough. */
  private distortSegment(curve: Segment, from: Knot, to: Knot, depth: number, closes: boolean): void {
    const { piece, budget } = this;
    const [x0, y0, x1, y1, x2, y2, x3, y3] = curve;
    [piece[0], piece[1], piece[6], piece[7]] = [from.x, from.y, to.x, to.y];
    [piece[2], piece[3]] = mapHandle(from, x1 - x0, y1 - y0);
    [piece[4], piece[5]] = mapHandle(to, x2 - x3, y2 - y3);
    if (depth === DISTORT_MAX_DEPTH || budget.left <= 0 || this.follows(curve)) {
      this.addPiece(closes);
      return;
    }
    budget.left--;
    const [left, right] = splitCubic(curve, 0.5);
    const middle = this.knotAt(right[0], right[1]);
    this.distortSegment(left, from, middle, depth + 1, false);
    this.distortSegment(right, middle, to, depth + 1, closes);
  }

  /** Returns whether the current piece is close enough to the mapped curve. */
  private follows([x0, y0, x1, y1, x2, y2, x3, y3]: Segment): boolean {
    const { piece, mapping, tolerance, detail } = this;
    const extent = Math.abs(x3 - x0) + Math.abs(y3 - y0);
    for (const t of extent > detail ? manyProbes(extent / detail) : PROBES) {
      mapping(valueAt(x0, x1, x2, x3, t), valueAt(y0, y1, y2, y3, t), scratch);
      const x = valueAt(piece[0], piece[2], piece[4], piece[6], t);
      const y = valueAt(piece[1], piece[3], piece[5], piece[7], t);
      // Written so that NaN counts as too far.
      if (!(distance(x, y, scratch.x, scratch.y) <= tolerance)) return false;
    }
    return true;
  }

  private addPiece(closes: boolean): void {
    const { piece, anchors } = this;
    const [, , ox, oy, ix, iy, x, y] = piece;
    const flat = isEffectivelyStraight(piece, this.tolerance * 0.05);
    const last = anchors[anchors.length - 1];
    if (!flat) [last.ox, last.oy] = [ox, oy];
    if (!closes) anchors.push(flat ? makeAnchor(x, y) : makeAnchor(x, y, ix, iy));
    else if (!flat) [anchors[0].ix, anchors[0].iy] = [ix, iy];
  }

  private knotAt(x: number, y: number): Knot {
    const jacobian = mappingJacobian(this.mapping, x, y, this.h);
    this.mapping(x, y, scratch);
    return { x: scratch.x, y: scratch.y, jacobian };
  }
}

/**
 * Positions on the curve at which the distance is checked, starting with the middle, where most curves
 * deviate furthest.
 */
const PROBES = [0.5, 0.25, 0.75];
const MOST_PROBES = 200;

/** Returns two positions for each bend that a curve may cross. */
function manyProbes(bends: number): number[] {
  const count = Math.min(MOST_PROBES, 2 * Math.ceil(bends));
  return Array.from({ length: count }, (_, i) => (i + 0.5) / count);
}

/** Maps the end of a handle, given relative to its point. */
function mapHandle({ x, y, jacobian }: Knot, dx: number, dy: number): [number, number] {
  return [x + jacobian[0] * dx + jacobian[2] * dy, y + jacobian[1] * dx + jacobian[3] * dy];
}

function farthestCoordinate(subpaths: readonly Subpath[]): number {
  let farthest = 0;
  for (const { anchors } of subpaths)
    for (const { x, y } of anchors) farthest = Math.max(farthest, Math.abs(x), Math.abs(y));
  return farthest;
}
