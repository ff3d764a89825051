import { cubicPoint, nearestOnSegment, splitCubic } from '../../../core/geometry/curves';
import type { Segment } from '../../../core/geometry/types';
import { BoxGrid } from './box-grid';
import { boxesMeet, controlRect, crossingsOf, selfIntersections } from './intersect-cubics';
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
type Outline = Pick<PlanarEdge, 'c' | 'owner' | 'owners' | 'kind'>;

/** Cuts the segments where they meet and joins what then lies on each other. */
export function arrangeSegments(segments: readonly PlanarSegment[]): Arrangement {
  let outlines: readonly Outline[] = segments.map(({ c, owner, kind }) => {
    return { c, owner, kind, owners: owner === null ? [] : [owner] };
  });
  /** The outlines that may cross others where they didn't before. */
  let moved: ReadonlySet<Outline> = new Set(outlines);
  // Outlines that all but touch may come to cross when their ends are moved onto one vertex. What then crosses near
  // an end is cut there too: it may belong to another vertex, a little further off.
  let before: Arrangement | null = null;
  for (let round = 0; ; round++) {
    const shortest = round ? PLANAR_EPS / 4 : PLANAR_EPS;
    const places = findCuts(outlines, moved);
    if (before && places.every((list, i) => !list.some(t => isInner(outlines[i].c, t)))) return before;
    const cuts = places.map((list, i) => cutSegment(outlines[i].c, list, shortest));
    const { vertices, edges, ...joined } = joinPieces(outlines, cuts, round > 0);
    before = { vertices, edges };
    moved = joined.moved;
    if (!moved.size || round === MOST_ROUNDS) return before;
    outlines = edges;
  }
}

/** Puts the ends of all pieces onto common vertices and lets one edge stand for those that lie on each other. */
function joinPieces(
  outlines: readonly Outline[],
  cuts: readonly Cut[],
  endsAreVertices: boolean,
): Arrangement & { moved: Set<PlanarEdge> } {
  const grid = new VertexGrid(PLANAR_EPS);
  // A new cut goes to the nearest vertex, wherever that comes in the order.
  for (const { c } of endsAreVertices ? outlines : []) {
    grid.add(c[0], c[1]);
    grid.add(c[6], c[7]);
  }
  const edges: PlanarEdge[] = [];
  /** By the end with the lower number. */
  const byEnd: PlanarEdge[][] = [];
  const moved = new Set<PlanarEdge>();
  outlines.forEach((outline, i) => {
    const { pieces, isCrowded } = cuts[i];
    for (const each of pieces) {
      const piece = each.c;
      const a = grid.add(piece[0], piece[1]);
      const b = grid.add(piece[6], piece[7]);
      const c = moveEnds(each, a, b);
      if (a === b && isSpeck(c)) continue;
      const low = Math.min(a.id, b.id);
      const high = Math.max(a.id, b.id);
      const beside = (byEnd[low] ??= []);
      const known = beside.find(
        edge => Math.max(edge.a, edge.b) === high && runsAlong(edge.c, c) && runsAlong(c, edge.c),
      );
      if (known) {
        mergeInto(known, outline);
        continue;
      }
      const { owner, owners, kind } = outline;
      const edge = { id: edges.length, c, a: a.id, b: b.id, owner, owners: [...owners], kind };
      edges.push(edge);
      const way = Math.abs(c[0] - piece[0]) + Math.abs(c[1] - piece[1]);
      const endWay = Math.abs(c[6] - piece[6]) + Math.abs(c[7] - piece[7]);
      if (isCrowded || way + endWay > SETTLED) moved.add(edge);
      beside.push(edge);
    }
  });
  return { vertices: grid.vertices, edges, moved };
}

const NONE: readonly number[] = [];

/** The parameters at which each segment meets another or itself, as far as one of them has moved. */
function findCuts(segments: readonly Outline[], moved: ReadonlySet<Outline>): (readonly number[])[] {
  const boxes = segments.map(({ c }) => controlRect(c));
  const movedPlaces = [...boxes.keys()].filter(i => moved.has(segments[i]));
  const isMoved = new Uint8Array(segments.length);
  for (const i of movedPlaces) isMoved[i] = 1;
  const grid = new BoxGrid(movedPlaces.map(i => boxes[i]));
  const cuts: (readonly number[])[] = segments.map(() => NONE);
  const add = (i: number, t: number): void => {
    if (cuts[i] === NONE) cuts[i] = [t];
    else (cuts[i] as number[]).push(t);
  };
  for (let i = 0; i < segments.length; i++) {
    const near = grid.near(boxes[i], 2 * SEGMENT_EPS);
    for (let at = 0; at < near.length; at++) {
      const k = movedPlaces[near[at]];
      // Of two that have moved each finds the other.
      if (k === i || (k < i && isMoved[i]) || !boxesMeet(boxes[i], boxes[k], SEGMENT_EPS)) continue;
      for (const [onFirst, onSecond] of crossingsOf(segments[i].c, segments[k].c)) {
        add(i, onFirst);
        add(k, onSecond);
      }
    }
    if (isMoved[i]) for (const t of selfIntersections(segments[i].c)) add(i, t);
  }
  return cuts;
}

interface Piece {
  c: Segment;
  /** As it was when its ends lay on their vertices. */
  placed?: Segment;
}

interface Cut {
  pieces: Piece[];
  /** Some places were too close to another one or to an end to cut there. */
  isCrowded: boolean;
}

interface KnownCut extends Cut {
  places: readonly number[];
  shortest: number;
}

/** A segment that is cut as before has the same pieces, by which in turn more is remembered. */
const knownCuts = new WeakMap<Segment, KnownCut[]>();
/** A segment is cut once without and once with the gaps that are closed. */
const CUTS_KEPT = 2;

/** The pieces between some places on a segment. */
function cutSegment(c: Segment, found: readonly number[], shortest: number): Cut {
  const places = found.length > 1 ? [...found].sort((a, b) => a - b) : found;
  const cuts = knownCuts.get(c) ?? [];
  const known = cuts.find(
    cut =>
      cut.shortest === shortest &&
      cut.places.length === places.length &&
      places.every((t, i) => t === cut.places[i]),
  );
  if (known) return known;
  const inner = places.filter(t => isInner(c, t));
  const kept: number[] = [];
  let last = 0;
  for (const t of inner) {
    if (isShort(c, last, t, shortest) || isShort(c, t, 1, shortest)) continue;
    kept.push(t);
    last = t;
  }
  const pieces: Piece[] = [];
  let rest = c;
  let from = 0;
  for (const t of kept) {
    const [piece, other] = splitCubic(rest, (t - from) / (1 - from));
    pieces.push({ c: piece });
    rest = other;
    from = t;
  }
  pieces.push({ c: rest });
  const cut = { places, shortest, pieces, isCrowded: kept.length < inner.length };
  knownCuts.set(c, [cut, ...cuts.slice(0, CUTS_KEPT - 1)]);
  return cut;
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

/** Moves the ends of a piece onto its vertices, each with its handle. The same move answers the same list. */
function moveEnds(piece: Piece, a: PlanarVertex, b: PlanarVertex): Segment {
  const known = piece.placed;
  if (known && known[0] === a.x && known[1] === a.y && known[6] === b.x && known[7] === b.y) return known;
  const [x0, y0, x1, y1, x2, y2, x3, y3] = piece.c;
  piece.placed = [a.x, a.y, x1 + a.x - x0, y1 + a.y - y0, x2 + b.x - x3, y2 + b.y - y3, b.x, b.y];
  return piece.placed;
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
