import { cubicDerivative, cubicPoint, flattenSegment } from '../../../core/geometry/curves';
import type { Rect, Segment } from '../../../core/geometry/types';
import type { Arrangement } from './arrange-segments';
import { isInside } from './inside';
import type { Pair, PlanarEdge, PlanarFace, PlanarVertex } from './planar-types';

const POLYGON_TOLERANCE = 0.1;
const SMALLEST_CYCLE = 1e-9;
const SMALLEST_FACE = 1e-6;
/** Half-edges whose directions differ by less than this, in radians, may still lie the other way round. */
const ALIKE = 0.05;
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
    let around: PlanarFace | null = null;
    let least = Number.POSITIVE_INFINITY;
    faces.forEach((face, i) => {
      if (face.comp === cycle.comp || outer[i].area >= least || !surrounds(face, cycle.poly)) return;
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
    const poly: Pair[] = [];
    let area = 0;
    for (const half of halves) {
      const { line, swept } = curveOf(edges[half >> 1].c);
      // The last point of each curve is the first of the next.
      if (half & 1) for (let i = line.length - 1; i > 0; i--) poly.push(line[i]);
      else for (let i = 0; i < line.length - 1; i++) poly.push(line[i]);
      area += half & 1 ? -swept : swept;
    }
    poly.push(poly[0]);
    cycles.push({ halves, poly, area, comp: comps[originOf(edges, start)] });
  }
  return cycles;
}

/** What stays the same about an edge for as long as its curve is the same list. */
interface Curve {
  line: Pair[];
  swept: number;
  /** As it leaves its start, and its end. */
  spokes: [Spoke | null, Spoke | null];
}

const curves = new WeakMap<Segment, Curve>();

function curveOf(c: Segment): Curve {
  let curve = curves.get(c);
  if (!curve) {
    const line: Pair[] = [[c[0], c[1]]];
    flattenSegment(c, POLYGON_TOLERANCE, (_x0, _y0, x, y) => void line.push([x, y]));
    curves.set(c, (curve = { line, swept: sweptArea(c), spokes: [null, null] }));
  }
  return curve;
}

/** The edge as straight pieces. */
export function edgePolyline({ c }: PlanarEdge): readonly Pair[] {
  return curveOf(c).line;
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

/** The half-edges that leave a vertex in order of their angle. */
function orderAround(vertex: PlanarVertex, edges: readonly PlanarEdge[], around: number[]): number[] {
  const spokes = around
    .map(half => ({ half, ...spokeOf(vertex, edges, half) }))
    .sort((g, h) => g.angle - h.angle);
  // The list begins after a clear gap, so that those which set out alike stand next to each other.
  const start = spokes.findIndex(({ angle }, i) => angle - (spokes[i - 1]?.angle ?? angle) > ALIKE);
  if (start > 0) spokes.push(...spokes.splice(0, start));
  for (let i = 1; i < spokes.length; i++) {
    for (let k = i; k > 0 && isTurned(vertex, spokes[k - 1], spokes[k]); k--) {
      [spokes[k - 1], spokes[k]] = [spokes[k], spokes[k - 1]];
    }
  }
  return spokes.map(({ half }) => half);
}

/** A curve that leaves a vertex: the direction in which it sets out, and how far it gets. */
interface Spoke {
  c: Segment;
  angle: number;
  reach: number;
}

const STEPS = 32;

function spokeOf(vertex: PlanarVertex, edges: readonly PlanarEdge[], half: number): Spoke {
  const { spokes } = curveOf(edges[half >> 1].c);
  const way = half & 1;
  return (spokes[way] ??= measureSpoke(vertex, halfEdgeCubic(edges, half)));
}

function measureSpoke({ x, y }: PlanarVertex, c: Segment): Spoke {
  const [, , x1, y1, x2, y2, x3, y3] = c;
  const first = Math.hypot(x1 - x, y1 - y);
  const second = Math.hypot(x2 - x, y2 - y);
  const last = Math.hypot(x3 - x, y3 - y);
  let [toX, toY] = [x1, y1];
  if (first <= NO_HANDLE) [toX, toY] = second > NO_HANDLE ? [x2, y2] : [x3, y3];
  else if (first < (second + last) * SHORTEST_HANDLE) ({ x: toX, y: toY } = cubicPoint(c, 0.05));
  return { c, angle: Math.atan2(toY - y, toX - x), reach: Math.max(last, distanceAt(x, y, c, 0.5)) };
}

function distanceAt(x: number, y: number, c: Segment, t: number): number {
  const point = cubicPoint(c, t);
  return Math.hypot(point.x - x, point.y - y);
}

/**
 * Whether two neighbours stand the wrong way round. Curves often set out alike, and how they do tells little; but
 * they don't cross, so that they keep their order up to any circle which both reach.
 */
function isTurned(vertex: PlanarVertex, first: Spoke, second: Spoke): boolean {
  if (Math.abs(turnBetween(first.angle, second.angle)) > ALIKE) return false;
  const radius = 0.9 * Math.min(first.reach, second.reach);
  return turnBetween(exitAngle(vertex, first.c, radius), exitAngle(vertex, second.c, radius)) < 0;
}

/** The turn from one direction to another, at most half a turn either way. */
function turnBetween(from: number, to: number): number {
  return Math.atan2(Math.sin(to - from), Math.cos(to - from));
}

/** The angle at which a curve that leaves a vertex first reaches a circle around it. */
function exitAngle({ x, y }: PlanarVertex, c: Segment, radius: number): number {
  let high = 1 / STEPS;
  while (high < 1 && distanceAt(x, y, c, high) < radius) high += 1 / STEPS;
  let low = high - 1 / STEPS;
  for (let step = 0; step < 40; step++) {
    const middle = (low + high) / 2;
    if (distanceAt(x, y, c, middle) < radius) low = middle;
    else high = middle;
  }
  const point = cubicPoint(c, high);
  return Math.atan2(point.y - y, point.x - x);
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

const PROBES = 7;

/**
 * Whether a face lies around an outline that doesn't cross its border. Where both come close, their polygons may
 * cross all the same, so most of a few places decide.
 */
function surrounds({ bounds: { x, y, w, h }, polys }: PlanarFace, outline: readonly Pair[]): boolean {
  let inside = 0;
  for (let k = 0; k < PROBES; k++) {
    const [px, py] = outline[Math.floor((k * outline.length) / PROBES)];
    const isNear = px >= x && px <= x + w && py >= y && py <= y + h;
    if (isNear && isInside(polys[0], px, py)) inside++;
  }
  return inside > PROBES / 2;
}
