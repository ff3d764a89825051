import { isStraightSegment, nearestOnSegment } from '../../../core/geometry/curves';
import type { Segment } from '../../../core/geometry/types';
import { BoxGrid } from './box-grid';
import { mayReach } from './edge-curves';
import { PLANAR_EPS, type PlanarSegment, type PlanarVertex } from './planar-types';
import { controlRect, stretchOf } from './segment-parts';
import { VertexGrid } from './vertex-grid';

/** A piece that ends where it starts is dropped below this length of chord and handles. */
const SPECK = 0.04;
/** Handles closer together than this make no difference. */
const SAME_EDGE = 5 * PLANAR_EPS;
const MOST_VERTICES = 2 ** 26;

/** A piece of a segment, led through the points that the segment passes closely. */
export interface SettledPiece {
  segment: PlanarSegment;
  c: Segment;
  a: PlanarVertex;
  b: PlanarVertex;
}

/**
 * Joins what all but touches, as it does where somebody drew: ends that lie next to each other come to lie on one point,
 * and a segment that passes an end is led through it. Nothing moves by more than `PLANAR_EPS`.
 */
export function settleEnds(segments: readonly PlanarSegment[]): SettledPiece[] {
  const grid = new VertexGrid(PLANAR_EPS);
  const ends = segments.map(({ c }) => [grid.add(c[0], c[1]), grid.add(c[6], c[7])]);
  const { vertices } = grid;
  const places = new BoxGrid(vertices.map(({ x, y }) => ({ x, y, w: 0, h: 0 })));
  const pieces: SettledPiece[] = [];
  /** The pieces between two vertices. */
  const known = new Map<number, Segment[]>();
  const add = (segment: PlanarSegment, c: Segment, a: PlanarVertex, b: PlanarVertex) => {
    const key = Math.min(a.id, b.id) * MOST_VERTICES + Math.max(a.id, b.id);
    const others = known.get(key);
    const same = others?.find(other => isAlike(c, other) || isAlike(c, turned(other)));
    if (!others) known.set(key, [c]);
    else if (!same) others.push(c);
    pieces.push({ segment, c: same ?? c, a, b });
  };
  segments.forEach((segment, i) => {
    const [a, b] = ends[i];
    const c = moveEnds(segment.c, a, b);
    if (a === b && isSpeck(c)) return;
    let [from, start] = [0, a];
    for (const { t, vertex } of passedVertices(c, a, b, vertices, places)) {
      add(segment, moveEnds(stretchOf(c, from, t), start, vertex), start, vertex);
      [from, start] = [t, vertex];
    }
    add(segment, from ? moveEnds(stretchOf(c, from, 1), start, b) : c, start, b);
  });
  return pieces;
}

/** Whether two segments with the same ends are hardly to be told apart, so that one can stand for both. */
function isAlike(c: Segment, other: Segment): boolean {
  return c.every((value, i) => Math.abs(value - other[i]) <= SAME_EDGE);
}

const turned = ([x0, y0, x1, y1, x2, y2, x3, y3]: Segment): Segment => [x3, y3, x2, y2, x1, y1, x0, y0];

/** The vertices other than its ends that a segment passes closely, in order along it. */
function passedVertices(
  c: Segment,
  a: PlanarVertex,
  b: PlanarVertex,
  vertices: readonly PlanarVertex[],
  places: BoxGrid,
): { t: number; vertex: PlanarVertex }[] {
  const box = controlRect(c);
  const passed: { t: number; vertex: PlanarVertex }[] = [];
  const near = places.near(box, PLANAR_EPS);
  for (let i = 0; i < near.length; i++) {
    const vertex = vertices[near[i]];
    const { x, y } = vertex;
    if (vertex === a || vertex === b || x < box.x - PLANAR_EPS || x > box.x + box.w + PLANAR_EPS) continue;
    if (y < box.y - PLANAR_EPS || y > box.y + box.h + PLANAR_EPS || !mayReach(c, x, y, PLANAR_EPS)) continue;
    const place = nearestOnSegment(c, x, y);
    if (place.d > PLANAR_EPS) continue;
    const chord = Math.hypot(c[6] - c[0], c[7] - c[1]);
    const t = isStraightSegment(c) ? Math.hypot(place.x - c[0], place.y - c[1]) / chord : place.t;
    if (t > 0 && t < 1) passed.push({ t, vertex });
  }
  return passed.sort((p, q) => p.t - q.t);
}

/** Moves the ends of a segment onto vertices, each with its handle. */
function moveEnds(c: Segment, a: PlanarVertex, b: PlanarVertex): Segment {
  const [x0, y0, x1, y1, x2, y2, x3, y3] = c;
  if (x0 === a.x && y0 === a.y && x3 === b.x && y3 === b.y) return c;
  return [a.x, a.y, x1 + a.x - x0, y1 + a.y - y0, x2 + b.x - x3, y2 + b.y - y3, b.x, b.y];
}

function isSpeck([x0, y0, x1, y1, x2, y2, x3, y3]: Segment): boolean {
  const length = Math.hypot(x3 - x0, y3 - y0) + Math.hypot(x1 - x0, y1 - y0) + Math.hypot(x3 - x2, y3 - y2);
  return length < SPECK;
}
