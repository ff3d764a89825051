import { isStraightSegment, nearestOnSegment, reverseSegment } from '../../../core/geometry/curves';
import type { Rect, Segment } from '../../../core/geometry/types';
import { BoxGrid } from './box-grid';
import { mayReach } from './edge-curves';
import { PLANAR_EPS, type PlanarSegment, type PlanarVertex } from './planar-types';
import { controlRect, stretchOf } from './segment-parts';
import { VertexGrid } from './vertex-grid';

/**
 * Pieces that start and end at the same vertex are dropped if chord and handles together are shorter than
 * this.
 */
const SPECK = 0.04;
/** Curves whose coordinates differ by less than this count as the same edge. */
const SAME_EDGE = 5 * PLANAR_EPS;

/** A piece of a segment between two vertices. */
export interface SettledPiece extends Stretch {
  segment: PlanarSegment;
}

interface Stretch {
  c: Segment;
  a: PlanarVertex;
  b: PlanarVertex;
}

/** A segment with its ends moved onto vertices, and the pieces between the vertices that it passes. */
interface SettledCurve extends Stretch {
  passed: readonly PassedVertex[];
  stretches: readonly Stretch[];
}

interface PassedVertex {
  t: number;
  vertex: PlanarVertex;
}

/** The pieces, with intermediate results that the next call reuses. */
export interface Settlement {
  pieces: readonly SettledPiece[];
  grid: VertexGrid;
  curves: ReadonlyMap<Segment, SettledCurve>;
}

/**
 * Joins outlines that nearly touch. Ends that are close together become one vertex, and a segment that passes
 * close to an end is led through it. Nothing moves by more than `PLANAR_EPS`. With the result for nearly the
 * same segments, only new ones are compared with the others.
 */
export function settleEnds(segments: readonly PlanarSegment[], before?: Settlement): Settlement {
  const grid = new VertexGrid(PLANAR_EPS);
  const ends = segments.map(({ c }) => [
    grid.add(c[0], c[1], before?.grid),
    grid.add(c[6], c[7], before?.grid),
  ]);
  const all = new VertexPlaces(grid.vertices);
  const added = before ? new VertexPlaces(grid.vertices.filter(vertex => !before.grid.has(vertex))) : all;
  const curves = new Map<Segment, SettledCurve>();
  const pieces: SettledPiece[] = [];
  const sameCurve = alikeCurves();
  segments.forEach((segment, i) => {
    const [a, b] = ends[i];
    const known = before?.curves.get(segment.c);
    let curve = known;
    if (known?.a === a && known.b === b) {
      const kept = known.passed.every(({ vertex }) => grid.has(vertex))
        ? known.passed
        : known.passed.filter(({ vertex }) => grid.has(vertex));
      const others = passedVertices(known.c, a, b, added);
      if (others.length || kept !== known.passed) curve = settledCurve(known, [...kept, ...others]);
    } else {
      const c = moveEnds(segment.c, a, b);
      curve = settledCurve({ c, a, b }, passedVertices(c, a, b, all));
    }
    curves.set(segment.c, curve!);
    for (const stretch of curve!.stretches)
      pieces.push({ segment, c: sameCurve(stretch), a: stretch.a, b: stretch.b });
  });
  return { pieces, grid, curves };
}

function settledCurve({ c, a, b }: Stretch, passed: PassedVertex[]): SettledCurve {
  const stretches: Stretch[] = [];
  if (a !== b || !isSpeck(c)) {
    let [from, start] = [0, a];
    for (const { t, vertex } of passed.sort((p, q) => p.t - q.t)) {
      stretches.push({ c: moveEnds(stretchOf(c, from, t), start, vertex), a: start, b: vertex });
      [from, start] = [t, vertex];
    }
    stretches.push({ c: from ? moveEnds(stretchOf(c, from, 1), start, b) : c, a: start, b });
  }
  return { c, a, b, passed, stretches };
}

/** Returns a function that maps each piece to the first one with the same course and vertices. */
function alikeCurves(): (stretch: Stretch) => Segment {
  const known = new Map<number, Segment[]>();
  return ({ c, a, b }) => {
    // Different pairs may share a key. Their curves still differ.
    const key = Math.min(a.id, b.id) * 2 ** 26 + Math.max(a.id, b.id);
    const others = known.get(key);
    const same = others?.find(other => isAlike(c, other) || isAlike(c, reverseSegment(other)));
    if (!others) known.set(key, [c]);
    else if (!same) others.push(c);
    return same ?? c;
  };
}

/** Whether two segments with the same ends are practically identical. */
function isAlike(c: Segment, other: Segment): boolean {
  return c.every((value, i) => Math.abs(value - other[i]) <= SAME_EDGE);
}

/** Finds vertices by position. */
class VertexPlaces {
  private readonly vertices: readonly PlanarVertex[];
  private grid: BoxGrid | null = null;

  constructor(vertices: readonly PlanarVertex[]) {
    this.vertices = vertices;
  }

  within(box: Rect, reach: number): PlanarVertex[] {
    const found: PlanarVertex[] = [];
    if (!this.vertices.length) return found;
    this.grid ??= new BoxGrid(this.vertices.map(({ x, y }) => ({ x, y, w: 0, h: 0 })));
    const near = this.grid.near(box, reach);
    for (let i = 0; i < near.length; i++) {
      const vertex = this.vertices[near[i]];
      const { x, y } = vertex;
      if (x < box.x - reach || x > box.x + box.w + reach) continue;
      if (y >= box.y - reach && y <= box.y + box.h + reach) found.push(vertex);
    }
    return found;
  }
}

/** Returns the vertices close to a segment, without its ends. */
function passedVertices(c: Segment, a: PlanarVertex, b: PlanarVertex, places: VertexPlaces): PassedVertex[] {
  const passed: PassedVertex[] = [];
  for (const vertex of places.within(controlRect(c), PLANAR_EPS)) {
    const { x, y } = vertex;
    if (vertex === a || vertex === b || !mayReach(c, x, y, PLANAR_EPS)) continue;
    const place = nearestOnSegment(c, x, y);
    if (place.d > PLANAR_EPS) continue;
    const chord = Math.hypot(c[6] - c[0], c[7] - c[1]);
    const t = isStraightSegment(c) ? Math.hypot(place.x - c[0], place.y - c[1]) / chord : place.t;
    if (t > 0 && t < 1) passed.push({ t, vertex });
  }
  return passed;
}

/** Moves the ends of a segment and their handles onto vertices. Straight segments stay exactly straight. */
export function moveEnds(c: Segment, a: PlanarVertex, b: PlanarVertex): Segment {
  const [x0, y0, x1, y1, x2, y2, x3, y3] = c;
  if (x0 === a.x && y0 === a.y && x3 === b.x && y3 === b.y) return c;
  if (isStraightSegment(c)) return [a.x, a.y, a.x, a.y, b.x, b.y, b.x, b.y];
  return [a.x, a.y, x1 + a.x - x0, y1 + a.y - y0, x2 + b.x - x3, y2 + b.y - y3, b.x, b.y];
}

/** Whether a piece is so short that it is dropped if it starts and ends at the same vertex. */
export function isSpeck([x0, y0, x1, y1, x2, y2, x3, y3]: Segment): boolean {
  const length = Math.hypot(x3 - x0, y3 - y0) + Math.hypot(x1 - x0, y1 - y0) + Math.hypot(x3 - x2, y3 - y2);
  return length < SPECK;
}
