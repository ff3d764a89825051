import { cubicDerivative, cubicPoint, flattenSegment } from '../../../core/geometry/curves';
import type { Rect, Segment } from '../../../core/geometry/types';
import type { Arrangement } from './arrange-segments';
import { isInside } from './inside';
import type { Pair, PlanarEdge, PlanarFace, PlanarVertex } from './planar-types';

const POLYGON_TOLERANCE = 0.1;
const SMALLEST_CYCLE = 1e-9;
const SMALLEST_FACE = 1e-6;
const NO_HANDLE = 1e-9;
/** Shorter handles, as a share of the curve, may be left over from cutting it where it turns back. */
const SHORTEST_HANDLE = 0.02;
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
  const cycles = traceCycles(vertices, edges);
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

function traceCycles(vertices: readonly PlanarVertex[], edges: readonly PlanarEdge[]): Cycle[] {
  const next = successors(vertices, edges);
  const comps = components(vertices.length, edges);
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
function successors(vertices: readonly PlanarVertex[], edges: readonly PlanarEdge[]): Int32Array {
  const spokes: number[][] = vertices.map(() => []);
  for (let half = 0; half < edges.length * 2; half++) spokes[originOf(edges, half)].push(half);
  const next = new Int32Array(edges.length * 2);
  spokes.forEach((around, v) => {
    const ordered = around.length > 2 ? orderAround(vertices[v], edges, around) : around;
    ordered.forEach((half, i) => {
      next[half ^ 1] = ordered[i > 0 ? i - 1 : ordered.length - 1];
    });
  });
  return next;
}

/** Half-edges whose directions differ by less than this, in radians, may still turn out to lie the other way round. */
const ALIKE = 0.05;

/** The half-edges that leave a vertex in order of their angle. */
function orderAround(vertex: PlanarVertex, edges: readonly PlanarEdge[], around: number[]): number[] {
  const curves = around.map(half => halfEdgeCubic(edges, half));
  const sortBy = (angles: number[]) => {
    const order = around.map((_, i) => i).sort((i, k) => angles[i] - angles[k]);
    const isClear = order.every((i, place) => {
      const next = angles[order[place + 1]] ?? angles[order[0]] + 2 * Math.PI;
      return next - angles[i] > ALIKE;
    });
    return { halves: order.map(i => around[i]), isClear };
  };
  const { halves, isClear } = sortBy(curves.map(startAngle));
  return isClear ? halves : sortBy(exitAngles(vertex, curves)).halves;
}

/** The angle of the first handle that a curve has; none when that is so short that it may point anywhere. */
function startAngle([x, y, x1, y1, x2, y2, x3, y3]: Segment): number {
  const first = Math.hypot(x1 - x, y1 - y);
  const size = Math.hypot(x2 - x, y2 - y) + Math.hypot(x3 - x, y3 - y);
  if (first > size * SHORTEST_HANDLE) return Math.atan2(y1 - y, x1 - x);
  if (first > NO_HANDLE) return Number.NaN;
  return Math.hypot(x2 - x, y2 - y) > NO_HANDLE ? Math.atan2(y2 - y, x2 - x) : Math.atan2(y3 - y, x3 - x);
}

const STEPS = 32;

/**
 * The angles at which curves that leave a vertex reach a circle around it, as wide as the shortest of them allows.
 * Curves often set out alike, and how they do tells little; but they don't cross, so that up to there they keep
 * their order.
 */
function exitAngles({ x, y }: PlanarVertex, curves: readonly Segment[]): number[] {
  const distanceAt = (c: Segment, t: number) => {
    const point = cubicPoint(c, t);
    return Math.hypot(point.x - x, point.y - y);
  };
  const distances = curves.map(c => Array.from({ length: STEPS + 1 }, (_, k) => distanceAt(c, k / STEPS)));
  const radius = 0.9 * Math.min(...distances.map(list => Math.max(...list)));
  return curves.map((c, i) => {
    const beyond = distances[i].findIndex(distance => distance >= radius);
    let low = (beyond - 1) / STEPS;
    let high = beyond / STEPS;
    for (let step = 0; step < 40; step++) {
      const middle = (low + high) / 2;
      if (distanceAt(c, middle) < radius) low = middle;
      else high = middle;
    }
    const point = cubicPoint(c, high);
    return Math.atan2(point.y - y, point.x - x);
  });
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
