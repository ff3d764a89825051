import type { ImageNode } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';

/** Returns the length of an image unit on the page, horizontally and vertically. */
export function unitLengths({ transform: [a, b, c, d] }: ImageNode): { x: number; y: number } {
  return { x: Math.hypot(a, b) || 1, y: Math.hypot(c, d) || 1 };
}

/** Returns the width and height of a part of an image on the page, regardless of its rotation. */
export function cropSides(image: ImageNode, { w, h }: Rect): { w: number; h: number } {
  const unit = unitLengths(image);
  return { w: w * unit.x, h: h * unit.y };
}
