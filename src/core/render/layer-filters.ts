import { clamp } from '../../base/numbers';
import type { LayerPool, OffscreenLayer } from './offscreen-layers';

/** A layer of the same size with the same content. */
export function copyLayer(layer: OffscreenLayer, pool: LayerPool): OffscreenLayer {
  const copy = pool.acquire(layer.canvas.width, layer.canvas.height);
  copy.context.drawImage(layer.canvas, 0, 0);
  return copy;
}

/**
 * Draws the blurred silhouette of a picture and not the picture itself: that one lies left of the surface, and its
 * shadow is thrown back. `blur` is twice the standard deviation, in pixels.
 */
export function drawShadowOnly(
  context: CanvasRenderingContext2D,
  image: HTMLCanvasElement,
  color: string,
  blur: number,
  dx: number,
  dy: number,
  x: number,
  y: number,
): void {
  const aside = Math.ceil(image.width + Math.abs(dx) + Math.abs(x) + 3 * blur + 64);
  context.save();
  context.shadowColor = color;
  context.shadowBlur = blur;
  context.shadowOffsetX = dx + aside;
  context.shadowOffsetY = dy;
  context.drawImage(image, x - aside, y);
  context.restore();
}

/** A blurred copy; `sigma` is the standard deviation in pixels. */
export function blurLayer(layer: OffscreenLayer, sigma: number, pool: LayerPool): OffscreenLayer {
  if (!(sigma > 0.01)) return copyLayer(layer, pool);
  const { width, height } = layer.canvas;
  const result = pool.acquire(width, height);
  const { context } = result;
  if (hasFilters(context)) {
    context.filter = `blur(${sigma}px)`;
    context.drawImage(layer.canvas, 0, 0);
    context.filter = 'none';
    return result;
  }
  // Shrinking and enlarging with smoothing comes close where the surface has no filters.
  const factor = clamp(sigma / 1.5, 1, 32);
  const w = Math.max(1, Math.round(width / factor));
  const h = Math.max(1, Math.round(height / factor));
  const small = pool.acquire(w, h);
  const smaller = pool.acquire(w, h);
  for (const each of [small, smaller, result]) each.context.imageSmoothingQuality = 'high';
  small.context.drawImage(layer.canvas, 0, 0, w, h);
  smaller.context.drawImage(small.canvas, 0, 0, w, h, -0.5, -0.5, w + 1, h + 1);
  context.drawImage(smaller.canvas, 0, 0, w, h, 0, 0, width, height);
  pool.release(small);
  pool.release(smaller);
  return result;
}

/** A copy whose edges fade inwards over `radius` pixels. */
export function featherLayer(layer: OffscreenLayer, radius: number, pool: LayerPool): OffscreenLayer {
  const silhouette = pool.acquire(layer.canvas.width, layer.canvas.height);
  drawShadowOnly(silhouette.context, layer.canvas, '#000', 2 * radius, 0, 0, 0, 0);
  const result = copyLayer(layer, pool);
  result.context.globalCompositeOperation = 'destination-in';
  result.context.drawImage(silhouette.canvas, 0, 0);
  pool.release(silhouette);
  return result;
}

/** A copy with light falling in from its edges, or spreading from its middle. */
export function innerGlowLayer(
  layer: OffscreenLayer,
  pool: LayerPool,
  glow: { blur: number; color: string; fromCenter: boolean; operation: GlobalCompositeOperation },
): OffscreenLayer {
  const { width, height } = layer.canvas;
  const light = pool.acquire(width, height);
  if (glow.fromCenter) drawShadowOnly(light.context, layer.canvas, glow.color, glow.blur, 0, 0, 0, 0);
  else {
    const margin = Math.ceil(1.5 * glow.blur) + 2;
    const around = pool.acquire(width + 2 * margin, height + 2 * margin);
    around.context.fillRect(0, 0, around.canvas.width, around.canvas.height);
    around.context.globalCompositeOperation = 'destination-out';
    around.context.drawImage(layer.canvas, margin, margin);
    drawShadowOnly(light.context, around.canvas, glow.color, glow.blur, 0, 0, -margin, -margin);
    pool.release(around);
  }
  light.context.globalCompositeOperation = 'destination-in';
  light.context.drawImage(layer.canvas, 0, 0);
  const result = copyLayer(layer, pool);
  result.context.globalCompositeOperation = glow.operation;
  result.context.drawImage(light.canvas, 0, 0);
  pool.release(light);
  return result;
}

let filters: boolean | null = null;

/** Whether the drawing surface applies filters; found out once. */
function hasFilters(context: CanvasRenderingContext2D): boolean {
  if (filters === null) {
    context.filter = 'blur(2px)';
    filters = context.filter === 'blur(2px)';
    context.filter = 'none';
  }
  return filters;
}
