import { nearestOnSegment } from '../../../core/geometry/curves';
import type { Segment } from '../../../core/geometry/types';
import { BoxGrid } from './box-grid';
import { mayReach } from './edge-curves';
import { PLANAR_EPS, type PlanarSegment, type PlanarVertex } from './planar-types';
import { controlRect } from './segment-parts';
import type { SettledPiece } from './settle-ends';

interface Target {
  /** The same for both ends of one gap, so that it is closed once. */
  key: string;
  x: number;
  y: number;
  distance: number;
}

/** Joins each loose end to the nearest other one, or to the nearest outline, when that lies within `size`. */
export function findGapSegments(pieces: readonly SettledPiece[], size: number): PlanarSegment[] {
  // Pieces that lie on each other have the same curve, and count as one.
  const outlines = [...new Map(pieces.map(piece => [piece.c, piece])).values()];
  const degrees = new Map<PlanarVertex, number>();
  for (const { a, b } of outlines) {
    degrees.set(a, (degrees.get(a) ?? 0) + 1);
    degrees.set(b, (degrees.get(b) ?? 0) + 1);
  }
  const loose = [...degrees.keys()].filter(vertex => degrees.get(vertex) === 1);
  if (!loose.length) return [];
  const looseGrid = new BoxGrid(loose.map(({ x, y }) => ({ x, y, w: 0, h: 0 })));
  const outlineGrid = new BoxGrid(outlines.map(({ c }) => controlRect(c)));
  const closed = new Set<string>();
  const gaps: PlanarSegment[] = [];
  for (const { id, x, y } of loose) {
    let target: Target | null = null;
    const here = { x, y, w: 0, h: 0 };
    for (const place of inOrder(looseGrid.near(here, size))) {
      const other = loose[place];
      const distance = Math.hypot(other.x - x, other.y - y);
      if (other.id === id || distance > size || (target && distance >= target.distance)) continue;
      target = {
        key: `${Math.min(id, other.id)},${Math.max(id, other.id)}`,
        x: other.x,
        y: other.y,
        distance,
      };
    }
    for (const place of inOrder(outlineGrid.near(here, size))) {
      const { a, b, c } = outlines[place];
      if (a.id === id || b.id === id || !mayReach(c, x, y, size)) continue;
      const near = nearestOnSegment(c, x, y);
      if (near.d <= PLANAR_EPS || near.d > size || (target && near.d >= target.distance - 1e-9)) continue;
      target = { key: `${id}:${place}:${near.t.toFixed(4)}`, x: near.x, y: near.y, distance: near.d };
    }
    if (!target || closed.has(target.key)) continue;
    closed.add(target.key);
    const c = sameLine([x, y, x, y, target.x, target.y, target.x, target.y]);
    gaps.push({ c, owner: null, kind: 'gap', length: target.distance });
  }
  return gaps;
}

/** Of equally near places the first counts. */
const inOrder = (found: ArrayLike<number>) => Int32Array.from(found).sort();

const MOST_LINES = 5000;
const lines = new Map<string, Segment>();

/** The very list that the same gap had before, by which all that is known about it is remembered. */
function sameLine(c: Segment): Segment {
  const key = c.join();
  const known = lines.get(key);
  if (known) return known;
  if (lines.size === MOST_LINES) lines.clear();
  lines.set(key, c);
  return c;
}
