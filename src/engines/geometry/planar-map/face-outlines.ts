import { joinCubics } from '../../../core/geometry/fit-curves';
import type { Rect, Segment, Subpath } from '../../../core/geometry/types';
import { curveOf } from './edge-curves';
import type { Pair, PlanarEdge, PlanarMap } from './planar-types';
import { turned } from './segment-parts';

/**
 * While paths are dragged, a map is made for every frame. Lines of edges and faces whose edges are still the same are the
 * same in all of them, by which whatever else is known about them is remembered.
 */

/** How many lines and outlines that begin alike are remembered: on either side of an edge, along it, and more in a drag. */
const KEPT = 6;

/** Edges that follow each other. */
export class EdgeLine {
  /** The curve of each edge, and whether the line runs along it backwards. */
  readonly curves: readonly Segment[];
  readonly isBack: readonly boolean[];
  /** The outlines of faces that begin with it. */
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
    const anchors = joinCubics(this.curves.map((c, i) => (this.isBack[i] ? turned(c) : c)));
    if (closed) {
      // It ends where it began.
      const last = anchors.pop()!;
      anchors[0].ix = last.ix;
      anchors[0].iy = last.iy;
    }
    return { anchors, closed };
  }

  /** A closed line as straight pieces. */
  polygon(): Pair[] {
    const poly: Pair[] = [];
    this.curves.forEach((c, k) => {
      const { line } = curveOf(c);
      // The last point of each curve is the first of the next.
      if (this.isBack[k]) for (let i = line.length - 1; i > 0; i--) poly.push(line[i]);
      else for (let i = 0; i < line.length - 1; i++) poly.push(line[i]);
    });
    poly.push(poly[0]);
    return poly;
  }

  /** The signed area inside a closed line. */
  get area(): number {
    this.swept ??= this.curves.reduce((sum, c, i) => sum + curveOf(c).swept * (this.isBack[i] ? -1 : 1), 0);
    return this.swept;
  }
  private swept: number | null = null;
}

const known = new WeakMap<Segment, readonly EdgeLine[]>();

/** The line along some half-edges. */
export function lineAlong(edges: readonly PlanarEdge[], halves: readonly number[]): EdgeLine {
  const first = edges[halves[0] >> 1].c;
  const others = known.get(first) ?? [];
  for (const line of others) if (line.runsAlong(edges, halves)) return line;
  const line = new EdgeLine(edges, halves);
  known.set(first, [line, ...others.slice(0, KEPT - 1)]);
  return line;
}

/** The borders of a face, the outer one first. */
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

/** The number of each face of a map by its outline. */
export function facesByOutline(map: PlanarMap): ReadonlyMap<FaceOutline, number> {
  let faces = facesOf.get(map);
  if (!faces) facesOf.set(map, (faces = new Map(map.faces.map(({ outline, id }) => [outline, id]))));
  return faces;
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
