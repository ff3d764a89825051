import type { Segment } from '../../../core/geometry/types';
import type { Arrangement } from './arrange-segments';
import { PLANAR_EPS, type PlanarEdge, type PlanarVertex } from './planar-types';
import { isSpeck, moveEnds } from './settle-ends';

/**
 * Merges vertices that are close together along an edge. Coordinates in files are rounded, so three lines
 * through one point meet in several vertices after loading, and the faces between them would lose their tips.
 */
export function tieKnots(arrangement: Arrangement): Arrangement {
  const { vertices, edges, next, faceAlong } = arrangement;
  const short = edges.filter(isShort);
  if (!short.length) return arrangement;

  const knots = Int32Array.from(vertices, ({ id }) => id);
  const knotOf = (id: number): number => (knots[id] === id ? id : knotOf(knots[id]));
  for (const { a, b } of short) {
    const [one, other] = [knotOf(a), knotOf(b)];
    knots[Math.max(one, other)] = Math.min(one, other);
  }

  const kept: PlanarEdge[] = [];
  const places = new Int32Array(edges.length).fill(-1);
  for (const edge of edges) {
    const [a, b] = [knotOf(edge.a), knotOf(edge.b)];
    if (a === b && isSpeck(edge.c)) continue;
    places[edge.id] = kept.length;
    const c = a === edge.a && b === edge.b ? edge.c : tiedCurve(edge.c, vertices[a], vertices[b]);
    kept.push({ ...edge, id: kept.length, c, a, b });
  }
  const tied: Arrangement = {
    vertices,
    edges: kept,
    next: new Int32Array(kept.length * 2),
    faceAlong: new Int32Array(kept.length * 2),
  };
  for (let half = 0; half < next.length; half++) {
    const place = places[half >> 1];
    if (place < 0) continue;
    // Skips dropped edges on the way around the face.
    let after = next[half];
    while (places[after >> 1] < 0) after = next[after];
    tied.next[2 * place + (half & 1)] = 2 * places[after >> 1] + (after & 1);
    tied.faceAlong[2 * place + (half & 1)] = faceAlong[half];
  }
  return tied;
}

function isShort({ a, b, c }: PlanarEdge): boolean {
  return a !== b && Math.hypot(c[6] - c[0], c[7] - c[1]) <= PLANAR_EPS && isSpeck(c);
}

const tiedCurves = new WeakMap<Segment, Segment>();

/**
 * Returns the same array as last time if the edge hasn't changed, so that caches by curve stay valid while
 * something is dragged.
 */
function tiedCurve(c: Segment, a: PlanarVertex, b: PlanarVertex): Segment {
  const known = tiedCurves.get(c);
  if (known && known[0] === a.x && known[1] === a.y && known[6] === b.x && known[7] === b.y) return known;
  const curve = moveEnds(c, a, b);
  tiedCurves.set(c, curve);
  return curve;
}
