import { nearestOnSegment, segmentBounds } from '../../core/geometry/curves';
import type { Point, Rect } from '../../core/geometry/types';
import { invertCoonsPatch } from './coons';
import {
  type BareGrid,
  hasMeshHandle,
  type MeshDirection,
  type MeshGridCurve,
  meshGridCurves,
  meshHandle,
  meshHandleDirections,
  meshPatch,
} from './mesh-node';

/** Converts document coordinates for hit testing, for example to screen pixels. */
export type PointMapping = (x: number, y: number) => Point;

const asItIs: PointMapping = (x, y) => ({ x, y });

/** A position on an edge of the grid. */
export interface MeshLineHit extends Omit<MeshGridCurve, 'curve'>, Point {
  t: number;
  /** Distance from the tested position. */
  d: number;
}

/** Returns the patch at a point and the position in it. If patches overlap, returns the topmost one. */
export function meshPatchAt(
  mesh: BareGrid,
  x: number,
  y: number,
): { i: number; j: number; s: number; t: number } | null {
  for (let i = mesh.rows - 1; i >= 0; i--)
    for (let j = mesh.cols - 1; j >= 0; j--) {
      const patch = meshPatch(mesh, i, j);
      const edges = [patch.top, patch.bottom, patch.left, patch.right].map(segmentBounds);
      const left = Math.min(...edges.map(box => box.x));
      const top = Math.min(...edges.map(box => box.y));
      const w = Math.max(...edges.map(box => box.x + box.w)) - left;
      const h = Math.max(...edges.map(box => box.y + box.h)) - top;
      if (!isNear({ x: left, y: top, w, h }, x, y, 1e-6)) continue;
      const at = invertCoonsPatch(patch, x, y);
      if (at) return { i, j, ...at };
    }
  return null;
}

/**
 * Returns the index of the nearest point within `tolerance`, or -1. If several points are at the same
 * position, returns the last one.
 */
export function hitMeshPoint(
  { points }: BareGrid,
  x: number,
  y: number,
  tolerance: number,
  map = asItIs,
): number {
  let best = -1;
  let least = tolerance;
  points.forEach((point, index) => {
    const at = map(point.x, point.y);
    const distance = Math.hypot(at.x - x, at.y - y);
    if (distance > least) return;
    least = distance;
    best = index;
  });
  return best;
}

/** Returns the nearest handle of the given points within `tolerance`. */
export function hitMeshHandle(
  mesh: BareGrid,
  indexes: Iterable<number>,
  x: number,
  y: number,
  tolerance: number,
  map = asItIs,
): { k: number; dir: MeshDirection } | null {
  let best: { k: number; dir: MeshDirection } | null = null;
  let least = tolerance;
  for (const k of indexes)
    for (const dir of meshHandleDirections(mesh, k)) {
      if (!hasMeshHandle(mesh.points[k], dir)) continue;
      const end = meshHandle(mesh.points[k], dir);
      const at = map(end.x, end.y);
      const distance = Math.hypot(at.x - x, at.y - y);
      if (distance > least) continue;
      least = distance;
      best = { k, dir };
    }
  return best;
}

/** Returns the nearest position on a grid line within `tolerance`. */
export function hitMeshLine(mesh: BareGrid, x: number, y: number, tolerance: number): MeshLineHit | null {
  let best: MeshLineHit | null = null;
  for (const { curve, ...edge } of meshGridCurves(mesh)) {
    if (!isNear(segmentBounds(curve), x, y, tolerance)) continue;
    const nearest = nearestOnSegment(curve, x, y);
    if (nearest.d <= tolerance && (!best || nearest.d < best.d)) best = { ...edge, ...nearest };
  }
  return best;
}

function isNear(box: Rect, x: number, y: number, reach: number): boolean {
  return x >= box.x - reach && x <= box.x + box.w + reach && y >= box.y - reach && y <= box.y + box.h + reach;
}
