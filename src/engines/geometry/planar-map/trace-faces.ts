import type { Arrangement } from './arrange-segments';
import { type EdgeLine, lineAlong, outlineOf } from './face-outlines';
import type { PlanarFace } from './planar-types';

/** Smaller faces are leftovers where three outlines nearly meet. */
const SMALLEST_FACE = 1e-4;

interface Cycle {
  halves: number[];
  border: EdgeLine;
}

/**
 * Collects the borders of each face: the outer one and one for each component inside. An edge with the same
 * face on both sides, such as an overhang, is no border; otherwise a cutter would follow it.
 */
export function traceFaces({ edges, next, faceAlong }: Arrangement): {
  faces: PlanarFace[];
  faceOfHalf: Int32Array;
} {
  const isBorder = (half: number) => faceAlong[half] !== faceAlong[half ^ 1];
  const after = (half: number) => {
    let following = next[half];
    while (!isBorder(following)) following = next[following ^ 1];
    return following;
  };
  const cycles = new Map<number, Cycle[]>();
  const visited = new Uint8Array(next.length);
  for (let start = 0; start < next.length; start++) {
    const face = faceAlong[start];
    if (!face || visited[start] || !isBorder(start)) continue;
    const halves: number[] = [];
    for (let half = start; !visited[half]; half = after(half)) {
      visited[half] = 1;
      halves.push(half);
    }
    const around = cycles.get(face);
    const cycle = { halves, border: lineAlong(edges, halves) };
    if (around) around.push(cycle);
    else cycles.set(face, [cycle]);
  }
  const faces: PlanarFace[] = [];
  const ids = new Map<number, number>();
  for (const [face, around] of cycles) {
    // The outer border has a positive area, inner ones a negative area.
    if (around.length > 1) around.sort((a, b) => b.border.area - a.border.area);
    const outline = outlineOf(around.map(({ border }) => border));
    const { polys, area, bounds } = outline;
    if (area <= SMALLEST_FACE) continue;
    const id = faces.length;
    faces.push({ id, outline, polys, cycles: around.map(({ halves }) => halves), area, bounds });
    ids.set(face, id);
  }
  return { faces, faceOfHalf: faceAlong.map(face => ids.get(face) ?? -1) };
}
