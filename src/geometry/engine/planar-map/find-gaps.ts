import { nearestOnSegment } from '../../../core/geometry/curves';
import type { Arrangement } from './arrange-segments';
import { controlBox } from './intersect-cubics';
import { PLANAR_EPS, type PlanarSegment } from './planar-types';

interface Target {
  /** The same for both ends of one gap, so that it is closed once. */
  key: string;
  x: number;
  y: number;
  distance: number;
}

/** Joins each loose end to the nearest other one, or to the nearest edge, when that lies within `size`. */
export function findGapSegments({ vertices, edges }: Arrangement, size: number): PlanarSegment[] {
  const degrees = new Int32Array(vertices.length);
  for (const { a, b } of edges) {
    degrees[a]++;
    degrees[b]++;
  }
  const loose = vertices.filter(({ id }) => degrees[id] === 1);
  const boxes = edges.map(({ c }) => controlBox(c));
  const closed = new Set<string>();
  const gaps: PlanarSegment[] = [];
  for (const { id, x, y } of loose) {
    let target: Target | null = null;
    for (const other of loose) {
      const distance = Math.hypot(other.x - x, other.y - y);
      if (other.id === id || distance > size || (target && distance >= target.distance)) continue;
      target = {
        key: `${Math.min(id, other.id)},${Math.max(id, other.id)}`,
        x: other.x,
        y: other.y,
        distance,
      };
    }
    for (const edge of edges) {
      const [left, top, right, bottom] = boxes[edge.id];
      if (edge.a === id || edge.b === id) continue;
      if (x < left - size || x > right + size || y < top - size || y > bottom + size) continue;
      const near = nearestOnSegment(edge.c, x, y);
      if (near.d <= PLANAR_EPS || near.d > size || (target && near.d >= target.distance - 1e-9)) continue;
      target = { key: `${id}:${edge.id}:${near.t.toFixed(4)}`, x: near.x, y: near.y, distance: near.d };
    }
    if (!target || closed.has(target.key)) continue;
    closed.add(target.key);
    const c: PlanarSegment['c'] = [x, y, x, y, target.x, target.y, target.x, target.y];
    gaps.push({ c, owner: null, kind: 'gap', length: target.distance });
  }
  return gaps;
}
