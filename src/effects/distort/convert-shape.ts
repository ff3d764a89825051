import type { PaintedSubpath } from '../../core/document/styled-outlines';
import { ellipseAnchors, roundedRectAnchors } from '../../core/geometry/shapes';
import type { Rect } from '../../core/geometry/types';

/** The shapes to choose from, in the order of menus. */
export const CONVERT_SHAPE_KINDS = Object.freeze([
  { id: 'rectangle', label: 'Rectangle' },
  { id: 'roundedRectangle', label: 'Rounded Rectangle' },
  { id: 'ellipse', label: 'Ellipse' },
] as const);

export interface ConvertShapeOptions {
  shape: (typeof CONVERT_SHAPE_KINDS)[number]['id'];
  sizeMode: 'relative' | 'absolute';
  width: number;
  height: number;
  /** With `relative`, by how much the shape is larger than the box on each side. */
  extraW: number;
  extraH: number;
  radius: number;
}

/** A plain shape in the middle of the box, whatever stood there. */
export function convertShapeSubpaths(options: ConvertShapeOptions, bounds: Rect): PaintedSubpath[] {
  const { shape, sizeMode, extraW, extraH, radius } = options;
  const w = Math.max(0, sizeMode === 'absolute' ? options.width : bounds.w + 2 * extraW);
  const h = Math.max(0, sizeMode === 'absolute' ? options.height : bounds.h + 2 * extraH);
  const x = bounds.x + (bounds.w - w) / 2;
  const y = bounds.y + (bounds.h - h) / 2;
  const anchors =
    shape === 'ellipse'
      ? ellipseAnchors(x, y, w, h)
      : roundedRectAnchors(x, y, w, h, shape === 'roundedRectangle' ? radius : 0);
  return [{ anchors, closed: true }];
}
