import { flattenSubpath } from '../../core/geometry/curves';
import type { Subpath } from '../../core/geometry/types';

export type Point2 = readonly [x: number, y: number];
/** A closed outline. If its area is positive, the inside is on the left of its edges, at (-dy, dx). */
export type Ring = readonly Point2[];

export interface Polyline {
  points: Ring;
  closed: boolean;
}

/** An outline with a positive area, and its holes with negative areas. */
export interface Polygon {
  outer: Ring;
  holes: Ring[];
}

export function polygonArea2D(ring: Ring): number {
  let sum = 0;
  for (let i = 0; i < ring.length; i++) {
    const next = ring[i + 1 < ring.length ? i + 1 : 0];
    sum += ring[i][0] * next[1] - next[0] * ring[i][1];
  }
  return sum / 2;
}

/** Returns twice the area of a triangle: positive if its corners are clockwise on screen. */
export function turnOf([ax, ay]: Point2, [bx, by]: Point2, [cx, cy]: Point2): number {
  return (bx - ax) * (cy - ay) - (by - ay) * (cx - ax);
}

/** Returns whether a point is inside the outlines, by the even-odd rule. */
export function pointInRings(rings: readonly Ring[], x: number, y: number): boolean {
  let inside = false;
  for (const ring of rings) {
    for (let i = 0, j = ring.length - 1; i < ring.length; j = i++) {
      const [ax, ay] = ring[i];
      const [bx, by] = ring[j];
      if (ay > y !== by > y && x < ((bx - ax) * (y - ay)) / (by - ay) + ax) inside = !inside;
    }
  }
  return inside;
}

/** Flattens paths to polylines. Leaves out paths with fewer than two points. */
export function polylinesOfSubpaths(
  subpaths: readonly Pick<Subpath, 'anchors' | 'closed'>[],
  tolerance: number,
  closeOpen = false,
): Polyline[] {
  return subpaths.flatMap(({ anchors, closed }) => {
    const points: Point2[] = [];
    for (const { x, y } of flattenSubpath(anchors, closed, tolerance))
      if (!points.length || !isSamePlace(points.at(-1)!, [x, y])) points.push([x, y]);
    const returns = points.length > 2 && isSamePlace(points[0], points.at(-1)!);
    if (returns) points.pop();
    if (points.length < 2) return [];
    const isRing = points.length > 2 && (closed || closeOpen || returns);
    return { points: dropCollinearPoints(points, isRing, tolerance / 20), closed: isRing };
  });
}

function isSamePlace([ax, ay]: Point2, [bx, by]: Point2): boolean {
  return Math.abs(ax - bx) < 1e-6 && Math.abs(ay - by) < 1e-6;
}

/** The maximum number of consecutive points that are checked for removal. */
const LONGEST_RUN = 64;

/** Removes points that are within a distance of a straight line between their neighbors. */
export function dropCollinearPoints(points: Ring, closed: boolean, distance: number): Ring {
  if (points.length < 3) return points;
  const start = closed ? leftmost(points) : 0;
  const row = closed ? [...points.slice(start), ...points.slice(0, start), points[start]] : points;
  const kept = [row[0]];
  let last = 0;
  for (let next = 2; next < row.length; next++) {
    if (next - last < LONGEST_RUN && isStraight(row, last, next, distance)) continue;
    last = next - 1;
    kept.push(row[last]);
  }
  if (!closed) kept.push(row.at(-1)!);
  return kept.length < (closed ? 3 : 2) ? points : kept;
}

/** Returns the index of the leftmost point, which is always a corner. */
function leftmost(points: Ring): number {
  let found = 0;
  for (let i = 1; i < points.length; i++) {
    const [x, y] = points[i];
    if (x < points[found][0] || (x === points[found][0] && y < points[found][1])) found = i;
  }
  return found;
}

function isStraight(points: Ring, from: number, to: number, distance: number): boolean {
  const [ax, ay] = points[from];
  const [dx, dy] = [points[to][0] - ax, points[to][1] - ay];
  const length = Math.hypot(dx, dy);
  if (length < 1e-9) return false;
  let along = 0;
  for (let i = from + 1; i < to; i++) {
    const [px, py] = [points[i][0] - ax, points[i][1] - ay];
    const next = (px * dx + py * dy) / length;
    if (next <= along || next >= length || Math.abs(px * dy - py * dx) / length >= distance) return false;
    along = next;
  }
  return true;
}

/** Groups outlines that don't intersect into polygons with holes. */
export function ringsToPolygons(rings: readonly Ring[]): Polygon[] {
  const sound = rings
    .map(ring => ({ ring, area: polygonArea2D(ring) }))
    .filter(({ ring, area }) => ring.length > 2 && Math.abs(area) > 1e-9);
  const polygons = new Map<Ring, Polygon>();
  const holes: { ring: Ring; parent: Ring }[] = [];
  for (const { ring, area } of sound) {
    const inside = ringInteriorPoint(ring, area);
    const parents = sound.filter(
      other => Math.abs(other.area) > Math.abs(area) && pointInRings([other.ring], ...inside),
    );
    const turned = (positive: boolean) => (area > 0 === positive ? ring : ring.toReversed());
    if (parents.length % 2) {
      const parent = parents.reduce((a, b) => (Math.abs(a.area) < Math.abs(b.area) ? a : b));
      holes.push({ ring: turned(false), parent: parent.ring });
    } else polygons.set(ring, { outer: turned(true), holes: [] });
  }
  for (const { ring, parent } of holes) polygons.get(parent)?.holes.push(ring);
  return [...polygons.values()];
}

function ringInteriorPoint(ring: Ring, area: number): Point2 {
  for (let i = 0; i < ring.length; i++) {
    const [ax, ay] = ring.at(i - 1)!;
    const [x, y] = ring[i];
    const [bx, by] = ring[(i + 1) % ring.length];
    const turn = (x - ax) * (by - y) - (y - ay) * (bx - x);
    const inner: Point2 = [x + 0.01 * ((ax + bx) / 2 - x), y + 0.01 * ((ay + by) / 2 - y)];
    if (turn * area > 0 && pointInRings([ring], ...inner)) return inner;
  }
  const sum = ring.reduce(([x, y], point) => [x + point[0], y + point[1]], [0, 0]);
  return [sum[0] / ring.length, sum[1] / ring.length];
}
