import type { ImageNode } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';

/** How long a unit of the picture is on the page, across and down. */
export function unitLengths({ transform: [a, b, c, d] }: ImageNode): { x: number; y: number } {
  return { x: Math.hypot(a, b) || 1, y: Math.hypot(c, d) || 1 };
}

/** How wide and high a part of a picture is on the page, however that is turned. */
export function cropSides(image: ImageNode, { w, h }: Rect): { w: number; h: number } {
  const unit = unitLengths(image);
  return { w: w * unit.x, h: h * unit.y };
}
