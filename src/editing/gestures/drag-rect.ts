import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point, Rect } from '../../core/geometry/types';

/**
 * Returns the rectangle drawn from one point to another. Shift makes it a square, Alt centers it on the first
 * point.
 */
export function dragRect(
  from: Point,
  to: Point,
  { shift, alt }: Partial<Pick<ToolEvent, 'shift' | 'alt'>> = {},
): Rect {
  let [dx, dy] = [to.x - from.x, to.y - from.y];
  if (shift) ({ x: dx, y: dy } = evenSides(dx, dy));
  const [w, h] = [Math.abs(dx), Math.abs(dy)];
  if (alt) return { x: from.x - w, y: from.y - h, w: 2 * w, h: 2 * h };
  return { x: Math.min(from.x, from.x + dx), y: Math.min(from.y, from.y + dy), w, h };
}

/** Makes both sides as long as the longer one and keeps their directions. */
export function evenSides(dx: number, dy: number): Point {
  const side = Math.max(Math.abs(dx), Math.abs(dy));
  return { x: dx < 0 ? -side : side, y: dy < 0 ? -side : side };
}
