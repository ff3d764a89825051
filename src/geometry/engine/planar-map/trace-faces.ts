import { cubicDerivative, cubicPoint, flattenSegment } from '../../../core/geometry/curves';
import type { Rect, Segment } from '../../../core/geometry/types';
import type { Arrangement } from './arrange-segments';
import { isInside } from './inside';
import type { Pair, PlanarEdge, PlanarFace } from './planar-types';

const POLYGON_TOLERANCE = 0.1;
const SMALLEST_CYCLE = 1e-9;
const SMALLEST_FACE = 1e-6;
const GAUSS = [
  [0.5 - 0.5 * Math.sqrt(0.6), 5 / 18],
  [0.5, 8 / 18],
  [0.5 + 0.5 * Math.sqrt(0.6), 5 / 18],
];

interface Cycle {
  halves: number[];
  poly: Pair[];
  area: number;
  comp: number;
}

/** The cubic of a half-edge in the direction in which it runs. */
export function halfEdgeCubic(edges: readonly PlanarEdge[], half: number): Segment {
  const { c } = edges[half >> 1];
  return half & 1 ? [c[6], c[7], c[4], c[5], c[2], c[3], c[0], c[1]] : c;
}

const originOf = (edges: readonly PlanarEdge[], half: number) =>
  half & 1 ? edges[half >> 1].b : edges[half >> 1].a;

/** Finds the closed areas between the edges, with holes where other parts of the drawing lie inside them. */
export function traceFaces({ vertices, edges }: Arrangement): {
  faces: PlanarFace[];
  faceOfHalf: Int32Array;
} {
  const cycles = traceCycles(vertices.length, edges);
  const outer = cycles.filter(({ area }) => area > SMALLEST_CYCLE);
  const faces = outer.map(({ halves, poly, area, comp }): PlanarFace => {
    return { id: -1, polys: [poly], cycles: [halves], area, bounds: boundsOf(poly), comp };
  });
  for (const cycle of cycles) {
    if (cycle.area > SMALLEST_CYCLE) continue;
    const { x, y } = vertices[originOf(edges, cycle.halves[0])];
    let around: PlanarFace | null = null;
    let least = Number.POSITIVE_INFINITY;
    faces.forEach((face, i) => {
      if (face.comp === cycle.comp || outer[i].area >= least || !contains(face.bounds, x, y)) return;
      if (!isInside(outer[i].poly, x, y)) return;
      around = face;
      least = outer[i].area;
    });
    if (!around) continue;
    const face: PlanarFace = around;
    face.polys.push(cycle.poly);
    face.cycles.push(cycle.halves);
    face.area += cycle.area;
  }
  const kept = faces.filter(({ area }) => area > SMALLEST_FACE);
  const faceOfHalf = new Int32Array(edges.length * 2).fill(-1);
  kept.forEach((face, id) => {
    face.id = id;
    for (const halves of face.cycles) for (const half of halves) faceOfHalf[half] = id;
  });
  return { faces: kept, faceOfHalf };
}

function traceCycles(vertexCount: number, edges: readonly PlanarEdge[]): Cycle[] {
  const next = successors(vertexCount, edges);
  const comps = components(vertexCount, edges);
  const visited = new Uint8Array(next.length);
  const cycles: Cycle[] = [];
  for (let start = 0; start < next.length; start++) {
    if (visited[start]) continue;
    const halves: number[] = [];
    for (let half = start; !visited[half]; half = next[half]) {
      visited[half] = 1;
      halves.push(half);
    }
    const first = halfEdgeCubic(edges, start);
    const poly: Pair[] = [[first[0], first[1]]];
    let area = 0;
    for (const half of halves) {
      const c = halfEdgeCubic(edges, half);
      flattenSegment(c, POLYGON_TOLERANCE, (_x0, _y0, x, y) => void poly.push([x, y]));
      area += sweptArea(c);
    }
    cycles.push({ halves, poly, area, comp: comps[originOf(edges, start)] });
  }
  return cycles;
}

/** For each half-edge the one that follows it around the face on its left. */
function successors(vertexCount: number, edges: readonly PlanarEdge[]): Int32Array {
  const spokes: number[][] = Array.from({ length: vertexCount }, () => []);
  const angles: Pair[] = [];
  for (let half = 0; half < edges.length * 2; half++) {
    spokes[originOf(edges, half)].push(half);
    angles.push(startAngles(halfEdgeCubic(edges, half)));
  }
  const next = new Int32Array(edges.length * 2);
  for (const around of spokes) {
    around.sort((g, h) => {
      const gap = angles[g][0] - angles[h][0];
      return Math.abs(gap) > 1e-9 ? gap : angles[g][1] - angles[h][1];
    });
    around.forEach((half, i) => {
      next[half ^ 1] = around[i > 0 ? i - 1 : around.length - 1];
    });
  }
  return next;
}

/** The direction in which a curve starts, and that of a place a little further on for curves that start alike. */
function startAngles(c: Segment): Pair {
  const [x, y] = c;
  let i = 2;
  while (i < 6 && Math.hypot(c[i] - x, c[i + 1] - y) < 1e-9) i += 2;
  const further = cubicPoint(c, 0.05);
  return [Math.atan2(c[i + 1] - y, c[i] - x), Math.atan2(further.y - y, further.x - x)];
}

/** The area between a curve and the origin; three places give it exactly for a cubic. */
function sweptArea(c: Segment): number {
  let area = 0;
  for (const [t, weight] of GAUSS) {
    const point = cubicPoint(c, t);
    const slope = cubicDerivative(c, t);
    area += (weight * (point.x * slope.y - point.y * slope.x)) / 2;
  }
  return area;
}

/** A number for each vertex that it shares with all those it is connected to. */
function components(vertexCount: number, edges: readonly PlanarEdge[]): Int32Array {
  const parents = Int32Array.from({ length: vertexCount }, (_, i) => i);
  const rootOf = (v: number) => {
    while (parents[v] !== v) {
      parents[v] = parents[parents[v]];
      v = parents[v];
    }
    return v;
  };
  for (const { a, b } of edges) parents[rootOf(a)] = rootOf(b);
  return parents.map((_, v) => rootOf(v));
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

function contains({ x, y, w, h }: Rect, px: number, py: number): boolean {
  return px >= x && px <= x + w && py >= y && py <= y + h;
}
