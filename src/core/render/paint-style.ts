import {
  gradientGeometry,
  isGradientPaint,
  radialFocalOffset,
  transformGradientGeometry,
} from '../../engines/paint/gradient';
import { sharedBounds } from '../bounds/node-bounds';
import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import type { Paint } from '../document/paint-types';
import { identityMatrix } from '../geometry/matrix';
import type { Matrix, Rect } from '../geometry/types';
import { translucent, withStops } from './canvas-colors';
import { drawHooks } from './draw-hooks';
import { ellipticalStyle, isElliptical, needsFrame, paintEllipse } from './elliptical-gradient';
import { inSpaceOf, spaceOf } from './paint-space';

export type CanvasStyle = string | CanvasGradient | CanvasPattern;

const UNIT_SQUARE: Rect = { x: 0, y: 0, w: 1, h: 1 };

/**
 * Returns a paint as a fill or stroke style of the canvas, or null if there is nothing to paint. In texts,
 * `glyphMatrix` maps the current space to that of the text.
 */
export function resolvePaint(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  paint: Paint | null | undefined,
  glyphMatrix: Matrix | null = null,
): CanvasStyle | null {
  if (!paint) return null;
  if (paint.type === 'solid') return translucent(paint.color, paint.opacity);
  if (paint.type !== 'linear' && paint.type !== 'radial')
    return drawHooks.paintStyle?.(context, doc, node, paint, glyphMatrix) ?? null;
  const space = spaceOf(node, glyphMatrix);
  if (paint.type === 'radial' && needsFrame(paint, node, space)) {
    const matrix = inSpaceOf(node, identityMatrix(), glyphMatrix);
    return ellipticalStyle(
      context,
      paint,
      gradientBounds(doc, node),
      sharedBounds(doc, node, 'painted'),
      matrix,
    );
  }
  const placed = gradientGeometry(paint, gradientBounds(doc, node));
  const geometry = transformGradientGeometry(placed, space);
  const { x1, y1, x2, y2 } = geometry;
  if (paint.type === 'linear') return withStops(context.createLinearGradient(x1, y1, x2, y2), paint);
  const focal = radialFocalOffset(paint, geometry, 1);
  const radius = Math.max(geometry.r, 0.0001);
  return withStops(context.createRadialGradient(x1 + focal.x, y1 + focal.y, focal.r, x1, y1, radius), paint);
}

/** Fills a path. Draws elliptical gradients, which canvas styles can't represent. */
export function fillWithPaint(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  paint: Paint,
  path: Path2D,
  fillRule: CanvasFillRule,
): void {
  if (paint.type === 'radial' && isElliptical(paint)) {
    const bounds = gradientBounds(doc, node);
    context.save();
    context.clip(path, fillRule);
    paintEllipse(context, paint, bounds, bounds);
    context.restore();
    return;
  }
  const style = resolvePaint(context, doc, node, paint);
  if (!style) return;
  context.fillStyle = style;
  context.fill(path, fillRule);
}

/** Whether a paint is sure to hide what is below. */
export function isOpaquePaint(paint: Paint | null | undefined): boolean {
  if (paint?.type === 'solid') return !(paint.opacity! < 1);
  return isGradientPaint(paint) && paint.stops.every(({ opacity = 1 }) => opacity >= 1);
}

function gradientBounds(doc: DocumentView, node: Node): Rect {
  return sharedBounds(doc, node, 'geometric') ?? UNIT_SQUARE;
}
