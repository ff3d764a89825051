import { cubicPoint, splitCubic } from '../../../core/geometry/curves';
import type { Segment } from '../../../core/geometry/types';
import { boxesMeet, controlBox, intersectCubics, selfIntersections } from './intersect-cubics';
import {
  PLANAR_EPS,
  type PlanarEdge,
  type PlanarSegment,
  type PlanarVertex,
  SEGMENT_EPS,
} from './planar-types';
import { VertexGrid } from './vertex-grid';

/** Two edges between the same vertices are one when their middles lie closer than this. */
const SAME_EDGE = 5 * PLANAR_EPS;
/** A piece that ends where it starts is dropped below this length of chord and handles. */
const SPECK = 0.04;

export interface Arrangement {
  vertices: PlanarVertex[];
  edges: PlanarEdge[];
}

/** Cuts the segments where they meet and joins what then lies on each other. */
export function arrangeSegments(segments: readonly PlanarSegment[]): Arrangement {
  const cuts = findCuts(segments);
  const grid = new VertexGrid(PLANAR_EPS);
  const edges: PlanarEdge[] = [];
  const byEnds = new Map<string, PlanarEdge[]>();
  segments.forEach((segment, i) => {
    for (const piece of cutSegment(segment.c, cuts[i])) {
      const a = grid.add(piece[0], piece[1]);
      const b = grid.add(piece[6], piece[7]);
      const c = moveEnds(piece, a, b);
      if (a === b && isSpeck(c)) continue;
      const ends = a.id < b.id ? `${a.id},${b.id}` : `${b.id},${a.id}`;
      const beside = byEnds.get(ends) ?? [];
      const middle = cubicPoint(c, 0.5);
      const known = beside.find(edge => {
        const other = cubicPoint(edge.c, 0.5);
        return Math.hypot(other.x - middle.x, other.y - middle.y) <= SAME_EDGE;
      });
      if (known) {
        mergeInto(known, segment);
        continue;
      }
      const owners = segment.owner === null ? [] : [segment.owner];
      const edge = {
        id: edges.length,
        c,
        a: a.id,
        b: b.id,
        owner: segment.owner,
        owners,
        kind: segment.kind,
      };
      edges.push(edge);
      beside.push(edge);
      byEnds.set(ends, beside);
    }
  });
  return { vertices: grid.vertices, edges };
}

/** The parameters at which each segment meets another or itself. */
function findCuts(segments: readonly PlanarSegment[]): number[][] {
  const boxes = segments.map(({ c }) => controlBox(c));
  const order = segments.map((_, i) => i).sort((i, k) => boxes[i][0] - boxes[k][0]);
  const cuts: number[][] = segments.map(() => []);
  for (const [place, i] of order.entries()) {
    for (let next = place + 1; next < order.length; next++) {
      const k = order[next];
      if (boxes[k][0] > boxes[i][2] + SEGMENT_EPS) break;
      if (!boxesMeet(boxes[i], boxes[k], SEGMENT_EPS)) continue;
      for (const [onFirst, onSecond] of intersectCubics(segments[i].c, segments[k].c)) {
        cuts[i].push(onFirst);
        cuts[k].push(onSecond);
      }
    }
    cuts[i].push(...selfIntersections(segments[i].c));
  }
  return cuts;
}

/** The pieces between the cuts, without those cuts that lie too close to another one or to an end. */
function cutSegment(c: Segment, cuts: readonly number[]): Segment[] {
  const kept: number[] = [];
  let last = 0;
  for (const t of [...new Set(cuts)].sort((a, b) => a - b)) {
    if (t <= 1e-9 || t >= 1 - 1e-9 || isShort(c, last, t) || isShort(c, t, 1)) continue;
    kept.push(t);
    last = t;
  }
  const pieces: Segment[] = [];
  let rest = c;
  let from = 0;
  for (const t of kept) {
    const [piece, other] = splitCubic(rest, (t - from) / (1 - from));
    pieces.push(piece);
    rest = other;
    from = t;
  }
  pieces.push(rest);
  return pieces;
}

/** Whether the stretch between two parameters never leaves its start; a loop ends there too, but has been away. */
function isShort(c: Segment, from: number, to: number): boolean {
  const start = cubicPoint(c, from);
  return [0.5, 1].every(share => {
    const { x, y } = cubicPoint(c, from + (to - from) * share);
    return Math.hypot(x - start.x, y - start.y) <= PLANAR_EPS;
  });
}

/** Moves the ends of a piece onto its vertices, each with its handle. */
function moveEnds([x0, y0, x1, y1, x2, y2, x3, y3]: Segment, a: PlanarVertex, b: PlanarVertex): Segment {
  return [a.x, a.y, x1 + a.x - x0, y1 + a.y - y0, x2 + b.x - x3, y2 + b.y - y3, b.x, b.y];
}

function isSpeck([x0, y0, x1, y1, x2, y2, x3, y3]: Segment): boolean {
  const length = Math.hypot(x3 - x0, y3 - y0) + Math.hypot(x1 - x0, y1 - y0) + Math.hypot(x3 - x2, y3 - y2);
  return length < SPECK;
}

/** Lets an edge stand for one more segment; the last source along it gives it its stroke. */
function mergeInto(edge: PlanarEdge, { owner, kind }: PlanarSegment): void {
  if (kind === 'gap') return;
  edge.kind = kind;
  edge.owner = owner;
  if (owner !== null && !edge.owners.includes(owner)) edge.owners.push(owner);
}
