import type { Rect, Segment } from '../../../core/geometry/types';
import type { Arrangement } from './arrange-pieces';
import { curveOf } from './edge-curves';
import type { Pair, PlanarEdge, PlanarFace } from './planar-types';

/** Smaller ones are left over where three outlines all but meet. */
const SMALLEST_FACE = 1e-4;

interface Border {
  halves: number[];
  poly: Pair[];
  area: number;
}

/** The cubic of a half-edge in the direction in which it runs. */
export function halfEdgeCubic(edges: readonly PlanarEdge[], half: number): Segment {
  const { c } = edges[half >> 1];
  return half & 1 ? [c[6], c[7], c[4], c[5], c[2], c[3], c[0], c[1]] : c;
}

/** Gathers the borders of each face: one around it, and one for every part of the drawing that lies within. */
export function traceFaces({ edges, next, faceAlong, parts }: Arrangement): {
  faces: PlanarFace[];
  faceOfHalf: Int32Array;
} {
  const borders = new Map<number, Border[]>();
  const visited = new Uint8Array(next.length);
  for (let start = 0; start < next.length; start++) {
    if (visited[start]) continue;
    const halves: number[] = [];
    for (let half = start; !visited[half]; half = next[half]) {
      visited[half] = 1;
      halves.push(half);
    }
    const face = faceAlong[start];
    if (!face) continue;
    const around = borders.get(face);
    const border = { halves, ...measure(edges, halves) };
    if (around) around.push(border);
    else borders.set(face, [border]);
  }
  const faces: PlanarFace[] = [];
  for (const around of borders.values()) {
    // Inside it others run the other way round, and what encloses nothing has next to no area.
    around.sort((a, b) => b.area - a.area);
    const [outer] = around;
    const area = around.reduce((sum, border) => sum + border.area, 0);
    if (area <= SMALLEST_FACE) continue;
    faces.push({
      id: faces.length,
      polys: around.map(({ poly }) => poly),
      cycles: around.map(({ halves }) => halves),
      area,
      bounds: boundsOf(outer.poly),
      comp: parts[outer.halves[0] >> 1],
    });
  }
  const faceOfHalf = new Int32Array(next.length).fill(-1);
  for (const { id, cycles } of faces) {
    for (const halves of cycles) for (const half of halves) faceOfHalf[half] = id;
  }
  return { faces, faceOfHalf };
}

/** The polygon along some half-edges and the signed area inside it. */
function measure(edges: readonly PlanarEdge[], halves: readonly number[]): Omit<Border, 'halves'> {
  const poly: Pair[] = [];
  let area = 0;
  for (const half of halves) {
    const { line, swept } = curveOf(edges[half >> 1].c);
    // The last point of each curve is the first of the next.
    if (half & 1) for (let i = line.length - 1; i > 0; i--) poly.push(line[i]);
    else for (let i = 0; i < line.length - 1; i++) poly.push(line[i]);
    area += half & 1 ? -swept : swept;
  }
  poly.push(poly[0]);
  return { poly, area };
}

function boundsOf(poly: readonly Pair[]): Rect {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const [x, y] of poly) {
    left = Math.min(left, x);
    top = Math.min(top, y);
    right = Math.max(right, x);
    bottom = Math.max(bottom, y);
  }
  return { x: left, y: top, w: right - left, h: bottom - top };
}
