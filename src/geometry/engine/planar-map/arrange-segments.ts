import { cubicPoint, nearestOnSegment, splitCubic } from '../../../core/geometry/curves';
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

/** Two edges between the same vertices are one when their middles lie closer than this to the other one. */
const SAME_EDGE = 5 * PLANAR_EPS;
const MOST_ROUNDS = 4;
/** Ends that move by no more than this change nothing about what crosses. */
const SETTLED = 1e-4;
/** A piece that ends where it starts is dropped below this length of chord and handles. */
const SPECK = 0.04;

export interface Arrangement {
  vertices: PlanarVertex[];
  edges: PlanarEdge[];
}

/** An outline on its way: a segment, or an edge of an earlier round that may be cut once more. */
interface Outline extends Pick<PlanarEdge, 'c' | 'owner' | 'owners' | 'kind'> {
  /** Whether it may cross others where it didn't before. */
  isMoved: boolean;
}

/** Cuts the segments where they meet and joins what then lies on each other. */
export function arrangeSegments(segments: readonly PlanarSegment[]): Arrangement {
  let outlines: readonly Outline[] = segments.map(({ c, owner, kind }) => {
    return { c, owner, kind, owners: owner === null ? [] : [owner], isMoved: true };
  });
  // Outlines that all but touch may come to cross when their ends are moved onto one vertex. What then crosses near
  // an end is cut there too: it may belong to another vertex, a little further off.
  for (let round = 0; ; round++) {
    const cuts = findCuts(outlines).map((list, i) => list.filter(t => isInner(outlines[i].c, t)));
    const shortest = round ? PLANAR_EPS / 4 : PLANAR_EPS;
    const pieces = outlines.map(({ c }, i) => cutSegment(c, cuts[i], shortest));
    const arrangement = joinPieces(outlines, cuts, pieces, round > 0);
    const { edges, moved } = arrangement;
    if (!moved.size || round === MOST_ROUNDS) return arrangement;
    outlines = edges.map(edge => ({ ...edge, isMoved: moved.has(edge) }));
  }
}

/** Puts the ends of all pieces onto common vertices and lets one edge stand for those that lie on each other. */
function joinPieces(
  outlines: readonly Outline[],
  cuts: readonly number[][],
  pieces: readonly Segment[][],
  endsAreVertices: boolean,
): Arrangement & { moved: Set<PlanarEdge> } {
  const grid = new VertexGrid(PLANAR_EPS);
  // A new cut goes to the nearest vertex, wherever that comes in the order.
  for (const { c } of endsAreVertices ? outlines : []) {
    grid.add(c[0], c[1]);
    grid.add(c[6], c[7]);
  }
  const edges: PlanarEdge[] = [];
  const byEnds = new Map<string, PlanarEdge[]>();
  const moved = new Set<PlanarEdge>();
  outlines.forEach((outline, i) => {
    for (const piece of pieces[i]) {
      const a = grid.add(piece[0], piece[1]);
      const b = grid.add(piece[6], piece[7]);
      const c = moveEnds(piece, a, b);
      if (a === b && isSpeck(c)) continue;
      const ends = a.id < b.id ? `${a.id},${b.id}` : `${b.id},${a.id}`;
      const beside = byEnds.get(ends) ?? [];
      const known = beside.find(edge => runsAlong(edge.c, c) && runsAlong(c, edge.c));
      if (known) {
        mergeInto(known, outline);
        continue;
      }
      const { owner, owners, kind } = outline;
      const edge = { id: edges.length, c, a: a.id, b: b.id, owner, owners: [...owners], kind };
      edges.push(edge);
      const isCrowded = pieces[i].length <= cuts[i].length;
      const way = Math.abs(c[0] - piece[0]) + Math.abs(c[1] - piece[1]);
      const endWay = Math.abs(c[6] - piece[6]) + Math.abs(c[7] - piece[7]);
      if (isCrowded || way + endWay > SETTLED) moved.add(edge);
      beside.push(edge);
      byEnds.set(ends, beside);
    }
  });
  return { vertices: grid.vertices, edges, moved };
}

/** The parameters at which each segment meets another or itself. */
function findCuts(segments: readonly Outline[]): number[][] {
  const boxes = segments.map(({ c }) => controlBox(c));
  const order = segments.map((_, i) => i).sort((i, k) => boxes[i][0] - boxes[k][0]);
  const cuts: number[][] = segments.map(() => []);
  for (const [place, i] of order.entries()) {
    for (let next = place + 1; next < order.length; next++) {
      const k = order[next];
      if (boxes[k][0] > boxes[i][2] + SEGMENT_EPS) break;
      if (!segments[i].isMoved && !segments[k].isMoved) continue;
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
function cutSegment(c: Segment, cuts: readonly number[], shortest: number): Segment[] {
  const kept: number[] = [];
  let last = 0;
  for (const t of [...cuts].sort((a, b) => a - b)) {
    if (isShort(c, last, t, shortest) || isShort(c, t, 1, shortest)) continue;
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

const isInner = (c: Segment, t: number) => !isShort(c, 0, t, SETTLED) && !isShort(c, t, 1, SETTLED);

/** Whether the stretch between two parameters never leaves its start; a loop ends there too, but has been away. */
function isShort(c: Segment, from: number, to: number, shortest: number): boolean {
  const start = cubicPoint(c, from);
  return [0.5, 1].every(share => {
    const { x, y } = cubicPoint(c, from + (to - from) * share);
    return Math.hypot(x - start.x, y - start.y) <= shortest;
  });
}

/** Moves the ends of a piece onto its vertices, each with its handle. */
function moveEnds([x0, y0, x1, y1, x2, y2, x3, y3]: Segment, a: PlanarVertex, b: PlanarVertex): Segment {
  return [a.x, a.y, x1 + a.x - x0, y1 + a.y - y0, x2 + b.x - x3, y2 + b.y - y3, b.x, b.y];
}

/** Whether the middle of a piece lies on another. One line may be drawn at different speeds, so places don't pair up. */
function runsAlong(c: Segment, other: Segment): boolean {
  const { x, y } = cubicPoint(c, 0.5);
  return nearestOnSegment(other, x, y).d <= SAME_EDGE;
}

function isSpeck([x0, y0, x1, y1, x2, y2, x3, y3]: Segment): boolean {
  const length = Math.hypot(x3 - x0, y3 - y0) + Math.hypot(x1 - x0, y1 - y0) + Math.hypot(x3 - x2, y3 - y2);
  return length < SPECK;
}

/** Lets an edge stand for one more segment; the last source along it gives it its stroke. */
function mergeInto(edge: PlanarEdge, { owner, owners, kind }: Outline): void {
  if (kind === 'gap') return;
  edge.kind = kind;
  edge.owner = owner;
  for (const source of owners) if (!edge.owners.includes(source)) edge.owners.push(source);
}
