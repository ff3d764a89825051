import { gradientGeometry, hasGradientVector } from '../../engines/paint/gradient';
import type { Node } from '../document/node';
import type { RadialPaint } from '../document/paint-types';
import { invertMatrix, keepsAngles, multiplyMatrix, translateMatrix } from '../geometry/matrix';
import type { Matrix, Rect } from '../geometry/types';
import { withStops } from './canvas-colors';
import { contextMatrix, devicePixelRect } from './device-rect';
import type { DeviceRect } from './draw-hooks';
import { newLayer } from './offscreen-layers';

/** Whether a radial gradient is an ellipse, which canvas gradients can't be. */
export function isElliptical(paint: RadialPaint): boolean {
  const aspect = paint.aspect ?? 1;
  return aspect > 0 && Math.abs(aspect - 1) > 0.001;
}

/**
 * Whether a gradient needs its own coordinate system: as an ellipse, or in a text, since rotated or stretched
 * letters would distort its circles and its focal point. `space` maps the coordinates of the letters to the
 * document.
 */
export function needsFrame(paint: RadialPaint, { type }: Node, space: Matrix | null): boolean {
  return isElliptical(paint) || (type === 'text' && (!!paint.focal || !!(space && !keepsAngles(space))));
}

/** Returns the matrix from a space in which the gradient is a circle around the origin to the document. */
export function ellipseFrame(paint: RadialPaint, bounds: Rect): { frame: Matrix; r: number } {
  const { x1, y1, x2, y2, r } = gradientGeometry(paint, bounds);
  const direction = hasGradientVector(paint)
    ? Math.atan2(y2 - y1, x2 - x1)
    : (-(paint.angle ?? 0) * Math.PI) / 180;
  const [cos, sin] = [Math.cos(direction), Math.sin(direction)];
  const aspect = paint.aspect ?? 1;
  return { frame: [cos, sin, -sin * aspect, cos * aspect, x1, y1], r };
}

/** Fills an area with the gradient for an object with these `bounds`. */
export function paintEllipse(
  context: CanvasRenderingContext2D,
  paint: RadialPaint,
  bounds: Rect,
  { x, y, w, h }: Rect,
): void {
  const { frame, r } = ellipseFrame(paint, bounds);
  const [fx, fy] = paint.focal ?? [0, 0];
  const focalRadius = Math.max(0, (paint.focalRadius ?? 0) * r);
  const aspect = paint.aspect ?? 1;
  const away = Math.hypot(frame[4] - x - w / 2, frame[5] - y - h / 2);
  const reach = (Math.hypot(w, h) + away) / Math.min(1, aspect) + 1;
  context.save();
  try {
    context.transform(...frame);
    const circle = context.createRadialGradient(fx * r, fy * r, focalRadius, 0, 0, Math.max(r, 0.0001));
    context.fillStyle = withStops(circle, paint);
    context.fillRect(-reach, -reach / aspect, 2 * reach, (2 * reach) / aspect);
  } finally {
    context.restore();
  }
}

interface GradientPicture {
  bounds: Rect;
  matrix: Matrix;
  rect: DeviceRect;
  canvas: HTMLCanvasElement;
}

/** The last picture of each gradient, since a text needs it for each word. */
const pictures = new WeakMap<RadialPaint, GradientPicture>();

/**
 * Returns the gradient as a canvas style for strokes and letters: a picture with the resolution of the bitmap
 * and the size of `area`. `matrix` maps the document to the space that is drawn in.
 */
export function ellipticalStyle(
  context: CanvasRenderingContext2D,
  paint: RadialPaint,
  bounds: Rect,
  area: Rect | null,
  matrix: Matrix,
): CanvasPattern | null {
  const own = contextMatrix(context);
  const device = multiplyMatrix(own, matrix);
  let picture = pictures.get(paint);
  const isKnown = picture?.bounds === bounds && isNear(picture.matrix, device);
  if (!picture || !isKnown) {
    context.setTransform(...device);
    const rect = area && devicePixelRect(context, area, 8);
    context.setTransform(...own);
    if (!rect) return null;
    const layer = newLayer(rect.w, rect.h);
    layer.context.setTransform(...multiplyMatrix(translateMatrix(-rect.x, -rect.y), device));
    paintEllipse(layer.context, paint, bounds, area);
    pictures.set(paint, (picture = { bounds, matrix: device, rect, canvas: layer.canvas }));
  }
  const { rect, canvas } = picture;
  const pattern = context.createPattern(canvas, 'no-repeat');
  const place = multiplyMatrix(invertMatrix(own), translateMatrix(rect.x, rect.y));
  pattern?.setTransform(new DOMMatrix(place));
  return pattern;
}

function isNear(a: Matrix, b: Matrix): boolean {
  return a.every((value, i) => Math.abs(value - b[i]) < 1e-6);
}
