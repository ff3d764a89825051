import { getOrMake } from '../../../base/get-or-make';
import { reverseSegment } from '../../../core/geometry/curves';
import { joinCubics } from '../../../core/geometry/fit-curves';
import type { Rect, Segment, Subpath } from '../../../core/geometry/types';
import { curveOf } from './edge-curves';
import type { Pair, PlanarEdge, PlanarMap } from './planar-types';

/**
 * Lines and faces keep their identity across maps as long as their edges don't change. A drag builds a new
 * map for every frame, and caches by these objects stay valid.
 */

/**
 * Number of cached lines and outlines with the same first curve. A curve has several, on both sides and along
 * it, and more during a drag.
 */
const KEPT = 6;

/** A sequence of connected edges. */
export class EdgeLine {
  /** The curve of each edge, and whether the line runs along it backward. */
  readonly curves: readonly Segment[];
  readonly isBack: readonly boolean[];
  /** Cached outlines of faces whose first border is this line. */
  outlines: readonly FaceOutline[] = [];

  constructor(edges: readonly PlanarEdge[], halves: readonly number[]) {
    this.curves = halves.map(half => edges[half >> 1].c);
    this.isBack = halves.map(half => !!(half & 1));
  }

  runsAlong(edges: readonly PlanarEdge[], halves: readonly number[]): boolean {
    const { curves, isBack } = this;
    if (curves.length !== halves.length) return false;
    for (let i = 0; i < halves.length; i++)
      if (curves[i] !== edges[halves[i] >> 1].c || isBack[i] !== !!(halves[i] & 1)) return false;
    return true;
  }

  subpath(closed: boolean): Subpath {
    const anchors = joinCubics(this.curves.map((c, i) => (this.isBack[i] ? reverseSegment(c) : c)));
    if (closed) {
      // The last anchor is the first one again.
      const last = anchors.pop()!;
      anchors[0].ix = last.ix;
      anchors[0].iy = last.iy;
    }
    return { anchors, closed };
  }

  /** Returns a closed line as a polygon. */
  polygon(): Pair[] {
    const poly: Pair[] = [];
    this.curves.forEach((c, k) => {
      const { line } = curveOf(c);
      // The last point of each curve is the first one of the next.
      if (this.isBack[k]) for (let i = line.length - 1; i > 0; i--) poly.push(line[i]);
      else for (let i = 0; i < line.length - 1; i++) poly.push(line[i]);
    });
    poly.push(poly[0]);
    return poly;
  }

  /** Signed area inside a closed line. */
  get area(): number {
    this.swept ??= this.curves.reduce((sum, c, i) => sum + curveOf(c).swept * (this.isBack[i] ? -1 : 1), 0);
    return this.swept;
  }
  private swept: number | null = null;
}

const known = new WeakMap<Segment, readonly EdgeLine[]>();

/** Returns the line along some half-edges. Returns the same object for the same edges. */
export function lineAlong(edges: readonly PlanarEdge[], halves: readonly number[]): EdgeLine {
  const first = edges[halves[0] >> 1].c;
  const others = known.get(first) ?? [];
  for (const line of others) if (line.runsAlong(edges, halves)) return line;
  const line = new EdgeLine(edges, halves);
  known.set(first, [line, ...others.slice(0, KEPT - 1)]);
  return line;
}

/** The borders of a face, with the outer one first. */
export class FaceOutline {
  readonly borders: readonly EdgeLine[];
  readonly polys: Pair[][];
  readonly bounds: Rect;
  readonly area: number;
  private closed: readonly Subpath[] | null = null;

  constructor(borders: readonly EdgeLine[]) {
    this.borders = borders;
    this.polys = borders.map(border => border.polygon());
    this.bounds = boundsOf(this.polys[0]);
    this.area = borders.reduce((sum, { area }) => sum + area, 0);
  }

  get subpaths(): readonly Subpath[] {
    this.closed ??= this.borders.map(border => border.subpath(true));
    return this.closed;
  }
}

export function outlineOf(borders: readonly EdgeLine[]): FaceOutline {
  const [outer] = borders;
  for (const outline of outer.outlines) {
    const { length } = outline.borders;
    if (length === borders.length && borders.every((border, i) => border === outline.borders[i]))
      return outline;
  }
  const outline = new FaceOutline(borders);
  outer.outlines = [outline, ...outer.outlines.slice(0, KEPT - 1)];
  return outline;
}

const facesOf = new WeakMap<PlanarMap, ReadonlyMap<FaceOutline, number>>();

/** Maps the outline of each face to the face's number. */
export function facesByOutline(map: PlanarMap): ReadonlyMap<FaceOutline, number> {
  return getOrMake(facesOf, map, () => new Map(map.faces.map(({ outline, id }) => [outline, id])));
}

function boundsOf(poly: readonly Pair[]): Rect {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const [x, y] of poly) {
    left = Math.min(left, x);
    top = Math.min(top, y);
    right = Math.max(right, x);
    bottom = Math.max(bottom, y);
  }
  return { x: left, y: top, w: right - left, h: bottom - top };
}
