import type { Anchor } from '../../core/geometry/types';

/** The sine of the largest turn at which an anchor still counts as smooth. */
const SMOOTH = 0.02;

/** Whether an outline runs on through an anchor without a bend. */
export function isSmooth({ x, y, ix, iy, ox, oy }: Anchor): boolean {
  const size = Math.hypot(x - ix, y - iy) * Math.hypot(ox - x, oy - y);
  const turn = (x - ix) * (oy - y) - (y - iy) * (ox - x);
  const ahead = (x - ix) * (ox - x) + (y - iy) * (oy - y);
  return size > 0 && ahead >= 0 && Math.abs(turn) <= SMOOTH * size;
}

/** Turns both handles of an anchor into one direction; they keep their lengths. */
export function alignHandles(anchor: Anchor, dx: number, dy: number): void {
  const { x, y, ix, iy, ox, oy } = anchor;
  const length = Math.sqrt(dx * dx + dy * dy);
  if (!length) return;
  const into = Math.sqrt((x - ix) ** 2 + (y - iy) ** 2) / length;
  const out = Math.sqrt((ox - x) ** 2 + (oy - y) ** 2) / length;
  anchor.ix = x - dx * into;
  anchor.iy = y - dy * into;
  anchor.ox = x + dx * out;
  anchor.oy = y + dy * out;
}
