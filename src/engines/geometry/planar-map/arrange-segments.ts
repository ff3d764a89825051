import type { Segment } from '../../../core/geometry/types';
import { STRING } from '../geometry-codec';
import { loadedGeometryEngine } from '../run-geometry';
import type { PlanarEdge, PlanarVertex } from './planar-types';
import { stretchOf } from './segment-parts';
import { moveEnds, type SettledPiece } from './settle-ends';

/** Operation code for a planar subdivision; see `engine/plane.as.ts`. */
const PLANE = 18;
/** Edges within half of this distance are merged. */
const TOLERANCE = 0.1;

/**
 * A subdivision of the plane by outlines. Half-edge 2k runs along edge k from `a` to `b`, half-edge 2k + 1
 * back.
 */
export interface Arrangement {
  vertices: PlanarVertex[];
  edges: PlanarEdge[];
  /** For each half-edge, the next one around the face on its left. */
  next: Int32Array;
  /** For each half-edge, the number of its face. The unbounded face is 0. */
  faceAlong: Int32Array;
}

/** Cuts pieces where they intersect and merges those that coincide. */
export function arrangeSegments(pieces: readonly SettledPiece[]): Arrangement {
  const engine = loadedGeometryEngine();
  if (!engine) throw new Error('The geometry engine is not loaded yet.');
  plan++;
  const sources = groupBySource(pieces);
  const answer = engine.runRaw(PLANE, encode(sources), TOLERANCE);
  let at = 0;
  const vertices: PlanarVertex[] = [];
  for (let left = answer[at++]; left > 0; left--) {
    vertices.push({ id: vertices.length, x: answer[at++], y: answer[at++] });
  }
  const count = answer[at++];
  const next = new Int32Array(count * 2);
  const faceAlong = new Int32Array(count * 2);
  const edges: PlanarEdge[] = [];
  for (let id = 0; id < count; id++) {
    const a = answer[at++];
    const b = answer[at++];
    const piece = pieces[answer[at++]];
    const from = answer[at++];
    const to = answer[at++];
    for (let half = 2 * id; half < 2 * id + 2; half++) {
      next[half] = answer[at++];
      faceAlong[half] = answer[at++];
    }
    const owners: string[] = [];
    for (let left = answer[at++]; left > 0; left--) {
      const { owner } = sources[answer[at++]][0].segment;
      if (owner !== null && !owners.includes(owner)) owners.push(owner);
    }
    const c = edgeCurve(piece, from, to, vertices[a], vertices[b]);
    edges.push({ id, c, a, b, owner: owners.at(-1) ?? null, owners });
  }
  return { vertices, edges, next, faceAlong };
}

/** Groups consecutive pieces of the same source. */
function groupBySource(pieces: readonly SettledPiece[]): SettledPiece[][] {
  const groups: SettledPiece[][] = [];
  for (const piece of pieces) {
    const last = groups.at(-1);
    if (last?.[0].segment.owner === piece.segment.owner) last.push(piece);
    else groups.push([piece]);
  }
  return groups;
}

/**
 * Packs each source as a shape that only cuts, with an open subpath of two anchors for each piece. See
 * `encodeGeomInput`.
 */
function encode(sources: readonly SettledPiece[][]): Float64Array {
  const count = sources.reduce((sum, pieces) => sum + pieces.length, 0);
  const data = new Float64Array(2 + 3 * sources.length + 14 * count);
  data[1] = sources.length;
  let at = 2;
  for (const pieces of sources) {
    data[at] = STRING;
    data[at + 1] = -1;
    data[at + 2] = pieces.length;
    at += 3;
    for (const { c } of pieces) {
      data[at + 1] = 2;
      // The format per anchor is: point, in-handle, out-handle.
      data[at + 2] = data[at + 4] = c[0];
      data[at + 3] = data[at + 5] = c[1];
      data.set([c[2], c[3], c[6], c[7], c[4], c[5], c[6], c[7]], at + 6);
      at += 14;
    }
  }
  return data;
}

interface KnownEdge {
  from: number;
  c: Segment;
}

/** The edges along a segment in the last two subdivisions, by their end. */
interface KnownEdges {
  plan: number;
  edges: Map<number, KnownEdge>;
  before: ReadonlyMap<number, KnownEdge>;
}

const knownEdges = new WeakMap<Segment, KnownEdges>();
let plan = 0;
/** Cutting a curve at other places as well changes the last digits of its coordinates. */
const NOISE = 1e-9;

/**
 * Returns the part of a piece between two vertices. Returns the same array as last time if the edge hasn't
 * changed, so that caches by curve stay valid while something is dragged.
 */
function edgeCurve(
  { c, segment }: SettledPiece,
  from: number,
  to: number,
  a: PlanarVertex,
  b: PlanarVertex,
): Segment {
  let known = knownEdges.get(segment.c);
  if (known?.plan !== plan) {
    known = { plan, edges: new Map(), before: known?.edges ?? new Map() };
    knownEdges.set(segment.c, known);
  }
  const key = Math.round((a.x + a.y * Math.SQRT2 + b.x * Math.E + b.y * Math.PI) * 1e5);
  const last = known.before.get(key);
  const isSame = last && Math.abs(last.from - from) < 1e-6 && isBetween(last.c, a, b);
  const edge = isSame ? last : { from, c: moveEnds(stretchOf(c, from, to), a, b) };
  known.edges.set(key, edge);
  return edge.c;
}

function isBetween(c: Segment, a: PlanarVertex, b: PlanarVertex): boolean {
  return (
    Math.abs(c[0] - a.x) <= NOISE &&
    Math.abs(c[1] - a.y) <= NOISE &&
    Math.abs(c[6] - b.x) <= NOISE &&
    Math.abs(c[7] - b.y) <= NOISE
  );
}
