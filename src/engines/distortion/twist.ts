import type { Rect, Subpath } from '../../core/geometry/types';
import { distortSubpaths } from './distort-subpaths';

/**
 * Rotates outlines around the center of their bounding box. The angle is largest in the center, in degrees
 * counterclockwise, and decreases outwards.
 */
export function twistSubpaths<S extends Subpath>(
  subpaths: S[],
  { angle }: { angle: number },
  { x, y, w, h }: Rect,
): S[] {
  if (!angle) return subpaths;
  const full = (-angle * Math.PI) / 180;
  const cx = x + w / 2;
  const cy = y + h / 2;
  const reach = Math.hypot(w, h) / 2 || 1;
  const mapping = (px: number, py: number, to: { x: number; y: number }) => {
    const dx = px - cx;
    const dy = py - cy;
    const turn = full * Math.max(0, 1 - Math.sqrt(dx * dx + dy * dy) / reach);
    const cos = Math.cos(turn);
    const sin = Math.sin(turn);
    to.x = cx + dx * cos - dy * sin;
    to.y = cy + dx * sin + dy * cos;
  };
  return distortSubpaths(subpaths, mapping, { tolerance: 0.05 });
}
