import type { Anchor } from '../../core/geometry/types';

/** Aligns both handles of an anchor to a direction. They keep their lengths. */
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
