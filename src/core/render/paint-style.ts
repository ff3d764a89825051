import { hexToRgb } from '../../paint/model/color';
import {
  expandedGradientStops,
  gradientGeometry,
  isGradientPaint,
  radialFocalOffset,
  transformGradientGeometry,
} from '../../paint/model/gradient';
import { sharedBounds } from '../bounds/node-bounds';
import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import type { GradientPaint, Paint, RadialPaint } from '../document/paint-types';
import { multiplyMatrix } from '../geometry/matrix';
import type { Matrix, Rect } from '../geometry/types';
import { drawHooks } from './draw-hooks';

export type CanvasStyle = string | CanvasGradient | CanvasPattern;

const HEX_COLOR = /^#[0-9a-f]{6}$/i;
const UNIT_SQUARE: Rect = { x: 0, y: 0, w: 1, h: 1 };

/**
 * A paint as the drawing surface's fill or stroke style, or null when there is nothing to paint with. In a text,
 * `glyphMatrix` leads from the space that is drawn in to the text's own.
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
  const placed = gradientGeometry(paint, gradientBounds(doc, node));
  const geometry =
    node.type === 'text'
      ? transformGradientGeometry(
          placed,
          glyphMatrix ? multiplyMatrix(node.transform, glyphMatrix) : node.transform,
        )
      : placed;
  const { x1, y1, x2, y2 } = geometry;
  if (paint.type === 'linear') return withStops(context.createLinearGradient(x1, y1, x2, y2), paint);
  const focal = radialFocalOffset(paint, geometry, 1);
  const radius = Math.max(geometry.r, 0.0001);
  return withStops(context.createRadialGradient(x1 + focal.x, y1 + focal.y, focal.r, x1, y1, radius), paint);
}

/** Fills a path; a radial gradient with an aspect of its own becomes an ellipse here. */
export function fillWithPaint(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  paint: Paint,
  path: Path2D,
  fillRule: CanvasFillRule,
): void {
  if (paint.type === 'radial' && isElliptical(paint)) {
    fillEllipticalGradient(context, paint, gradientBounds(doc, node), path, fillRule);
    return;
  }
  const style = resolvePaint(context, doc, node, paint);
  if (!style) return;
  context.fillStyle = style;
  context.fill(path, fillRule);
}

/** Whether a radial gradient is drawn as an ellipse, which no plain style can be. */
export function isElliptical(paint: RadialPaint): boolean {
  const aspect = paint.aspect ?? 1;
  return aspect > 0 && Math.abs(aspect - 1) > 0.001;
}

/** Whether a paint surely hides what lies beneath it. */
export function isOpaquePaint(paint: Paint | null | undefined): boolean {
  if (paint?.type === 'solid') return !(paint.opacity! < 1);
  return isGradientPaint(paint) && paint.stops.every(({ opacity = 1 }) => opacity >= 1);
}

/** A colour that lets through what its opacity says. One that can't be read is an error: the surface ignores it. */
export function translucent(color: string, opacity = 1): string {
  if (!HEX_COLOR.test(color) && !CSS.supports('color', color)) throw new Error(`Unreadable colour ${color}`);
  if (!(opacity < 1)) return color;
  const { r, g, b } = hexToRgb(color);
  return `rgba(${r},${g},${b},${opacity})`;
}

function gradientBounds(doc: DocumentView, node: Node): Rect {
  return sharedBounds(doc, node, 'geometric') ?? UNIT_SQUARE;
}

function withStops(gradient: CanvasGradient, paint: GradientPaint): CanvasGradient {
  for (const { offset, color, opacity } of expandedGradientStops(paint.stops))
    gradient.addColorStop(offset, translucent(color, opacity));
  return gradient;
}

/** Draws a circular gradient in a space that is turned and squeezed, clipped to the path. */
function fillEllipticalGradient(
  context: CanvasRenderingContext2D,
  paint: RadialPaint,
  bounds: Rect,
  path: Path2D,
  fillRule: CanvasFillRule,
): void {
  const aspect = paint.aspect ?? 1;
  const { x1, y1, x2, y2, r } = gradientGeometry(paint, bounds);
  const [fx, fy] = paint.focal ?? [0, 0];
  const radius = Math.max(r, 0.0001);
  const direction =
    paint.x1 === undefined ? (-(paint.angle ?? 0) * Math.PI) / 180 : Math.atan2(y2 - y1, x2 - x1);
  const away = Math.hypot(x1 - bounds.x - bounds.w / 2, y1 - bounds.y - bounds.h / 2);
  const reach = (Math.hypot(bounds.w, bounds.h) + away) / Math.min(1, aspect) + 1;
  context.save();
  try {
    context.clip(path, fillRule);
    context.translate(x1, y1);
    context.rotate(direction);
    context.scale(1, aspect);
    const focalRadius = Math.max(0, (paint.focalRadius ?? 0) * r);
    context.fillStyle = withStops(
      context.createRadialGradient(fx * r, fy * r, focalRadius, 0, 0, radius),
      paint,
    );
    context.fillRect(-reach, -reach / aspect, 2 * reach, (2 * reach) / aspect);
  } finally {
    context.restore();
  }
}
