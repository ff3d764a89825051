import type { Matrix } from '../../core/geometry/types';

/** Returns the matrix that fits a view box into a rectangle according to `preserveAspectRatio`. */
export function viewBoxTransform(
  [vx, vy, vw, vh]: readonly [number, number, number, number],
  x: number,
  y: number,
  w: number,
  h: number,
  preserveAspectRatio = 'xMidYMid meet',
): Matrix {
  const words = preserveAspectRatio.split(/\s+/).filter(Boolean);
  if (words[0] === 'defer') words.shift();
  const [align = 'xMidYMid', fit] = words;
  const [sx, sy] = [w / vw, h / vh];
  if (align === 'none') return [sx, 0, 0, sy, x - vx * sx, y - vy * sy];
  const s = fit === 'slice' ? Math.max(sx, sy) : Math.min(sx, sy);
  const share = (axis: 'x' | 'Y') =>
    align.includes(`${axis}Mid`) ? 0.5 : align.includes(`${axis}Max`) ? 1 : 0;
  return [s, 0, 0, s, x - vx * s + (w - vw * s) * share('x'), y - vy * s + (h - vh * s) * share('Y')];
}
