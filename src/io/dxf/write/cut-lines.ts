import { getOrMake } from '../../../base/get-or-make';
import { pointsBounds, rectsIntersect } from '../../../core/bounds/rects';
import type { Point, Rect } from '../../../core/geometry/types';
import { BoxGrid } from '../../../engines/geometry/planar-map/box-grid';

const EDGE = 1e-9;

/**
 * The edges of polygons, with an index to find those near a point. Rough outlines may have a hundred
 * thousand.
 */
class Edges {
  readonly ends: readonly (readonly [from: Point, to: Point])[];
  /** The bounding box of all edges. */
  readonly box: Rect;
  private readonly grid: BoxGrid;

  constructor(polygons: readonly Point[][]) {
    this.ends = polygons.flatMap(polygon => polygon.map((to, i) => [polygon.at(i - 1)!, to] as const));
    this.box = pointsBounds(polygons.flat());
    this.grid = new BoxGrid(this.ends.map(pointsBounds));
  }

  near(area: Rect): ArrayLike<number> {
    return this.grid.near(area, EDGE);
  }
}

const known = new WeakMap<readonly Point[][], Edges>();

function edgesOf(polygons: readonly Point[][]): Edges {
  return getOrMake(known, polygons, () => new Edges(polygons));
}

/** Returns where a line crosses edges, as shares of its length in ascending order. */
function segmentCuts(edges: Edges, a: Point, b: Point): number[] {
  const place = pointsBounds([a, b]);
  if (!rectsIntersect(edges.box, place)) return [];
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  const cuts: number[] = [];
  const near = edges.near(place);
  for (let i = 0; i < near.length; i++) {
    const [from, to] = edges.ends[near[i]];
    const [ex, ey] = [to.x - from.x, to.y - from.y];
    const cross = dx * ey - dy * ex;
    if (Math.abs(cross) <= 1e-12) continue;
    const t = ((from.x - a.x) * ey - (from.y - a.y) * ex) / cross;
    const u = ((from.x - a.x) * dy - (from.y - a.y) * dx) / cross;
    if (t > EDGE && t < 1 - EDGE && u >= -EDGE && u <= 1 + EDGE) cuts.push(t);
  }
  return cuts.sort((p, q) => p - q);
}

/** Returns the parts of a polyline inside polygons. */
export function clipPolylineInside(points: readonly Point[], polygons: readonly Point[][]): Point[][] {
  const edges = edgesOf(polygons);
  const runs: Point[][] = [];
  let run: Point[] | null = null;
  for (let i = 1; i < points.length; i++) {
    const [a, b] = [points[i - 1], points[i]];
    const at = (t: number): Point => ({ x: a.x + t * (b.x - a.x), y: a.y + t * (b.y - a.y) });
    let before = 0;
    for (const cut of [...segmentCuts(edges, a, b), 1]) {
      if (!isInside(edges, at((before + cut) / 2))) run = null;
      else {
        if (!run) runs.push((run = [before ? at(before) : a]));
        run.push(cut === 1 ? b : at(cut));
      }
      before = cut;
    }
  }
  return runs;
}

/** Returns whether a point is inside polygons by the nonzero rule, which counts the edges to its right. */
function isInside(edges: Edges, { x, y }: Point): boolean {
  if (!rectsIntersect(edges.box, { x, y, w: 0, h: 0 })) return false;
  let winding = 0;
  const near = edges.near({ x, y, w: Infinity, h: 0 });
  for (let i = 0; i < near.length; i++) {
    const [from, to] = edges.ends[near[i]];
    if (from.y <= y === to.y <= y) continue;
    const side = (to.x - from.x) * (y - from.y) - (x - from.x) * (to.y - from.y);
    if (to.y > from.y && side > 0) winding++;
    else if (to.y <= from.y && side < 0) winding--;
  }
  return winding !== 0;
}
