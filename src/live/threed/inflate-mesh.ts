import { delaunayTriangulate, type Triangle } from './delaunay';
import { EdgeBands } from './edge-bands';
import { type FacePart, type Mesh, MeshBuilder } from './mesh';
import { type Point2, type Polygon, type Polyline, polygonArea2D, type Ring, ringsToPolygons } from './rings';
import type { ThreeDEffect } from './threed-effect';
import type { MeshQuality } from './threed-presets';

export interface InflatedQuality {
  quality: MeshQuality;
  /** Size of the smallest triangles. */
  smallestCell: number;
}

/**
 * Builds an inflated solid. Each of its shapes gets the triangles of the quality at which they are smallest.
 * Solids with a depth get a side wall.
 */
export function inflateMesh(
  polylines: readonly Polyline[],
  effect: ThreeDEffect,
  qualities: readonly InflatedQuality[],
): Mesh {
  const builder = new MeshBuilder();
  for (const polygon of polygonsOf(polylines)) {
    const cells = qualities.map(({ quality, smallestCell }) =>
      Math.max(smallestCell, extentOf(polygon, quality).cell),
    );
    addCushion(builder, polygon, effect, Math.min(...cells));
  }
  return { verts: builder.verts, faces: builder.faces, closed: builder.faces.length > 0 };
}

/** The size of an inflated shape. */
export interface InflatedExtent {
  area: number;
  /** Length of all outlines. */
  length: number;
  /** Size of the triangles that make it round. */
  cell: number;
}

export function inflatedExtents(polylines: readonly Polyline[], quality: MeshQuality): InflatedExtent[] {
  return polygonsOf(polylines).map(polygon => extentOf(polygon, quality));
}

function polygonsOf(polylines: readonly Polyline[]): Polygon[] {
  return ringsToPolygons(polylines.flatMap(line => (line.closed ? [line.points] : [])));
}

function extentOf({ outer, holes }: Polygon, { grid, thinGrid }: MeshQuality): InflatedExtent {
  const outlines = [outer, ...holes];
  const [xs, ys] = [outer.map(([x]) => x), outer.map(([, y]) => y)];
  const size = Math.max(Math.max(...xs) - Math.min(...xs), Math.max(...ys) - Math.min(...ys));
  const area = outlines.reduce((sum, ring) => sum + polygonArea2D(ring), 0);
  const length = outlines.reduce((sum, ring) => sum + perimeter(ring), 0);
  // Area divided by perimeter: an estimate of the thickness of thin shapes.
  const thickness = area / length;
  const cell = Math.max(
    Math.min(size / grid, (2 * thickness) / thinGrid),
    Math.sqrt(area / MOST_INNER_POINTS),
    length / MOST_RIM_POINTS,
  );
  return { area, length, cell };
}

function addCushion(builder: MeshBuilder, polygon: Polygon, effect: ThreeDEffect, cell: number): void {
  const { depth, volume, bothSides } = effect;
  const { rings, inner, triangles } = meshOfPolygon(polygon, cell);
  const edges = new EdgeBands(rings);
  const distances = inner.map(point => edges.distance(point));
  const most = Math.max(1e-6, ...distances);
  // The profile is a quarter circle from the rim to the highest point.
  const heights = distances.map(distance => volume * most * Math.sqrt(1 - (1 - distance / most) ** 2));
  const addRims = (z: number) => rings.map(ring => ring.map(([x, y]) => builder.add([x, y, z])));
  const front = addRims(depth / 2);
  // Without a depth, both sides share the points of the rim.
  const back = depth ? addRims(-depth / 2) : front;
  const addSide = (rims: readonly number[][], side: 1 | -1, isRound: boolean) => {
    const add = (outlines: readonly number[][], part: FacePart) =>
      builder.face(side > 0 ? outlines : outlines.map(ring => ring.toReversed()), part, isRound);
    if (!isRound) {
      add(rims, 'cap');
      return;
    }
    const corners = [
      ...rims.flat(),
      ...inner.map(([x, y], i) => builder.add([x, y, side * (depth / 2 + heights[i])])),
    ];
    for (const triangle of triangles) add([triangle.map(i => corners[i])], 'surface');
  };
  // Shapes without inner points are flat. A flat side is a single face.
  const isRound = inner.length > 0;
  addSide(front, 1, isRound);
  addSide(back, -1, isRound && bothSides);
  if (!depth) return;
  front.forEach((ring, k) => {
    ring.forEach((from, i) => {
      const next = (i + 1) % ring.length;
      builder.face([[ring[next], from, back[k][i], back[k][next]]], 'side', true);
    });
  });
}

interface FlatMesh {
  /** The outlines with added points. */
  rings: Ring[];
  inner: Point2[];
  /** Point indexes: those of the outlines first, then those of the inner points. */
  triangles: Triangle[];
}

/** Enough for a whole word with joined letters. */
const MOST_INNER_POINTS = 9000;
const MOST_RIM_POINTS = 4500;
const MOST_REFINEMENTS = 6;
/** Stops the refinement of self-intersecting outlines, whose edges can't all be part of a triangulation. */
const MOST_REFINED_POINTS = 4 * MOST_RIM_POINTS;
/**
 * Distance in cells between the outlines and the nearest row of inner points. The surface is steep there, so
 * uneven points would be visible.
 */
const ROW = 0.5;

/** Triangulates an outline with its holes. All edges of the outlines become edges of triangles. */
function meshOfPolygon({ outer, holes }: Polygon, cell: number): FlatMesh {
  const outlines = [outer, ...holes];
  const [xs, ys] = [outer.map(([x]) => x), outer.map(([, y]) => y)];
  const [left, right, top, bottom] = [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)];
  const edges = new EdgeBands(outlines);
  let rings: Ring[] = outlines.map(ring => withMorePoints(ring, cell));
  const inner = alongOutlines(rings, ROW * cell, edges);
  const rowHeight = cell * 0.866;
  for (let row = 0, y = top + rowHeight / 2; y < bottom; row++, y += rowHeight) {
    for (let x = left + (row % 2 ? cell / 2 : cell / 4); x < right; x += cell)
      if (edges.isInside([x, y]) && edges.distance([x, y]) >= (ROW + 0.6) * cell) inner.push([x, y]);
  }
  if (!inner.length) return { rings, inner, triangles: [] };
  for (let round = 0; ; round++) {
    const points = [...rings.flat(), ...inner];
    const all = delaunayTriangulate(points);
    const canRefine = round < MOST_REFINEMENTS && points.length < MOST_REFINED_POINTS;
    const missing = canRefine ? missingEdges(rings, all) : null;
    if (missing?.size) {
      rings = halveEdges(rings, missing);
      continue;
    }
    const finalEdges = new EdgeBands(rings);
    const triangles = all.filter(corners => {
      const [a, b, c] = corners.map(i => points[i]);
      return finalEdges.isInside([(a[0] + b[0] + c[0]) / 3, (a[1] + b[1] + c[1]) / 3]);
    });
    return { rings, inner, triangles };
  }
}

/** Returns points at a distance inside the outlines, except where the shape is thinner than that. */
function alongOutlines(rings: readonly Ring[], distance: number, edges: EdgeBands): Point2[] {
  return rings.flatMap(ring =>
    ring.flatMap((point, i): Point2[] => {
      const [before, after] = [ring.at(i - 1)!, ring[(i + 1) % ring.length]];
      const [dx, dy] = [after[0] - before[0], after[1] - before[1]];
      const length = Math.hypot(dx, dy);
      if (!length) return [];
      const inside: Point2 = [point[0] - (dy / length) * distance, point[1] + (dx / length) * distance];
      return edges.isInside(inside) && edges.distance(inside) >= 0.9 * distance ? [inside] : [];
    }),
  );
}

function perimeter(ring: Ring): number {
  return ring.reduce((sum, [x, y], i) => {
    const [bx, by] = ring.at(i - 1)!;
    return sum + Math.hypot(x - bx, y - by);
  }, 0);
}

function withMorePoints(ring: Ring, longest: number): Ring {
  return ring.flatMap((point, i) => {
    const next = ring[(i + 1) % ring.length];
    const pieces = Math.max(1, Math.ceil(Math.hypot(next[0] - point[0], next[1] - point[1]) / longest));
    return Array.from({ length: pieces }, (_, k) => between(point, next, k / pieces));
  });
}

/** Returns the outline edges that aren't part of any triangle, as the indexes of their start points. */
function missingEdges(rings: readonly Ring[], triangles: readonly Triangle[]): Set<number> {
  const count = rings.reduce((sum, ring) => sum + ring.length, 0);
  const known = new Set<number>();
  const learn = (from: number, to: number) => {
    // Only edges between outline points are needed.
    if (from < count && to < count) known.add(Math.min(from, to) * count + Math.max(from, to));
  };
  for (const [a, b, c] of triangles) {
    learn(a, b);
    learn(b, c);
    learn(c, a);
  }
  const missing = new Set<number>();
  let start = 0;
  for (const ring of rings) {
    for (let i = 0; i < ring.length; i++) {
      const [from, to] = [start + i, start + ((i + 1) % ring.length)];
      if (!known.has(Math.min(from, to) * count + Math.max(from, to))) missing.add(from);
    }
    start += ring.length;
  }
  return missing;
}

function halveEdges(rings: readonly Ring[], edges: ReadonlySet<number>): Ring[] {
  let index = 0;
  return rings.map(ring =>
    ring.flatMap((point, i) =>
      edges.has(index++) ? [point, between(point, ring[(i + 1) % ring.length], 0.5)] : [point],
    ),
  );
}

function between([ax, ay]: Point2, [bx, by]: Point2, t: number): Point2 {
  return [ax + (bx - ax) * t, ay + (by - ay) * t];
}
