import type { PaintedSubpath } from '../../core/document/styled-outlines';
import { ellipseAnchors, roundedRectAnchors } from '../../core/geometry/shapes';
import type { Rect } from '../../core/geometry/types';
import type { ConvertShapeOptions } from './effect-options';

/** Returns a basic shape centered in the bounding box, which replaces the original paths. */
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
