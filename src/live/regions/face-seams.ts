import type { Paint } from '../../core/document/paint-types';
import { isGradientPaint } from '../../engines/paint/gradient';
import type { RegionPaint } from './region-paint';
import type { EdgeStyle } from './region-records';
import { type StrokeChain, strokeChains } from './stroke-chains';

/** In points. */
const SEAM_WIDTH = 1.5;

/** A line below the border between painted faces. */
export interface Seam extends StrokeChain {
  /** The lengths left out at its ends. */
  insets: readonly [start: number, end: number];
}

/**
 * Returns lines to draw below the borders between opaque faces, in the color of one of them. Without them,
 * antialiasing would let the page show through. The lines stop short of the outer edge of the painted area,
 * where they would stick out.
 */
export function faceSeams({ map, fills, strokes }: RegionPaint): Seam[] {
  const { edges, vertices, faceOfHalf } = map;
  const isCovered = fills.map(isOpaque);
  const covers = (half: number) => faceOfHalf[half] >= 0 && isCovered[faceOfHalf[half]];
  const insets = new Float64Array(vertices.length);
  for (const { id, a, b } of edges)
    if (!covers(2 * id) || !covers(2 * id + 1)) insets[a] = insets[b] = SEAM_WIDTH;
  const styles = new Map<string, EdgeStyle>();
  const seams = edges.map(({ id }) => {
    const [left, right] = [faceOfHalf[2 * id], faceOfHalf[2 * id + 1]];
    if (strokes[id] || left === right || !covers(2 * id) || !covers(2 * id + 1)) return null;
    const solid = [fills[left], fills[right]].find(fill => fill?.type === 'solid');
    if (solid?.type !== 'solid') return null;
    const { color } = solid;
    if (!styles.has(color)) styles.set(color, { stroke: { type: 'solid', color }, strokeWidth: SEAM_WIDTH });
    return styles.get(color)!;
  });
  if (!styles.size) return [];

  const startOf = (half: number) => (half & 1 ? edges[half >> 1].b : edges[half >> 1].a);
  return strokeChains(map, seams).flatMap((chain): Seam[] => {
    const first = chain.closed ? chain.halves.findIndex(half => insets[startOf(half)]) : 0;
    if (first < 0) return [{ ...chain, insets: [0, 0] }];
    const parts: number[][] = [];
    for (const half of [...chain.halves.slice(first), ...chain.halves.slice(0, first)]) {
      if (!parts.length || insets[startOf(half)]) parts.push([half]);
      else parts.at(-1)!.push(half);
    }
    return parts.map(halves => {
      const ends = [insets[startOf(halves[0])], insets[startOf(halves.at(-1)! ^ 1)]] as const;
      return { ...chain, halves, closed: false, insets: ends };
    });
  });
}

function isOpaque(fill: Paint | null): boolean {
  if (fill?.type === 'solid') return (fill.opacity ?? 1) === 1;
  return isGradientPaint(fill) && fill.stops.every(({ opacity = 1 }) => opacity === 1);
}
