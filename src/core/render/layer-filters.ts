import { gaussianBlur } from '../../engines/filters/gaussian-blur';
import type { Rect } from '../geometry/types';
import { type OffscreenLayer, offscreenLayerPool } from './offscreen-layers';

export function copyLayer(layer: OffscreenLayer): OffscreenLayer {
  const copy = offscreenLayerPool.acquire(layer.canvas.width, layer.canvas.height);
  copy.context.drawImage(layer.canvas, 0, 0);
  return copy;
}

/**
 * Standard deviation in pixels from which blurs are computed on a smaller copy. It loses no visible detail
 * and is many times as fast.
 */
const WIDE_SIGMA = 16;

/**
 * Draws the blurred silhouette of a picture at a place, without the picture itself. `blur` is twice the
 * standard deviation.
 */
export function drawShadowOnly(
  context: CanvasRenderingContext2D,
  image: HTMLCanvasElement,
  color: string,
  blur: number,
  x: number,
  y: number,
): void {
  const { width, height } = image;
  const factor = shrinkFactor(blur / 2);
  if (factor === 1) {
    throwShadow(context, image, color, blur, { x, y, w: width, h: height });
    return;
  }
  const margin = 3 * WIDE_SIGMA + 2;
  const [w, h] = [width / factor, height / factor];
  const small = offscreenLayerPool.acquire(w + 2 * margin, h + 2 * margin);
  throwShadow(small.context, image, color, blur / factor, { x: margin, y: margin, w, h });
  context.save();
  context.imageSmoothingQuality = 'high';
  const { canvas } = small;
  const [left, top] = [x - margin * factor, y - margin * factor];
  context.drawImage(canvas, left, top, canvas.width * factor, canvas.height * factor);
  context.restore();
  offscreenLayerPool.release(small);
}

/**
 * Draws only the shadow of a picture into a rectangle: the picture itself lands left of the canvas. The clip
 * keeps the browser from allocating a layer as large as the canvas, which it does in most blend modes.
 */
function throwShadow(
  context: CanvasRenderingContext2D,
  image: HTMLCanvasElement,
  color: string,
  blur: number,
  { x, y, w, h }: Rect,
): void {
  const aside = Math.ceil(w + Math.abs(x) + 3 * blur + 64);
  const margin = Math.ceil(1.5 * blur) + 2;
  context.save();
  context.beginPath();
  context.rect(
    Math.floor(x) - margin,
    Math.floor(y) - margin,
    Math.ceil(w) + 2 * margin + 1,
    Math.ceil(h) + 2 * margin + 1,
  );
  context.clip();
  context.shadowColor = color;
  context.shadowBlur = blur;
  context.shadowOffsetX = aside;
  context.drawImage(image, x - aside, y, w, h);
  context.restore();
}

/** Returns a blurred copy. `sigma` is the standard deviation in pixels. */
export function blurLayer(layer: OffscreenLayer, sigma: number): OffscreenLayer {
  if (!(sigma > 0.01)) return copyLayer(layer);
  const { width, height } = layer.canvas;
  const result = offscreenLayerPool.acquire(width, height);
  const { context } = result;
  if (sigma <= WIDE_SIGMA) {
    drawBlurred(context, layer.canvas, sigma);
    return result;
  }
  const factor = shrinkFactor(sigma);
  const w = Math.max(1, Math.round(width / factor));
  const h = Math.max(1, Math.round(height / factor));
  const small = offscreenLayerPool.acquire(w, h);
  const smooth = offscreenLayerPool.acquire(w, h);
  for (const each of [small, smooth, result]) each.context.imageSmoothingQuality = 'high';
  small.context.drawImage(layer.canvas, 0, 0, w, h);
  drawBlurred(smooth.context, small.canvas, WIDE_SIGMA);
  context.drawImage(smooth.canvas, 0, 0, w, h, 0, 0, width, height);
  offscreenLayerPool.release(small);
  offscreenLayerPool.release(smooth);
  return result;
}

/** Fills an empty canvas with a blurred picture of its size. */
function drawBlurred(context: CanvasRenderingContext2D, image: HTMLCanvasElement, sigma: number): void {
  if ('filter' in context) {
    context.filter = `blur(${sigma}px)`;
    context.drawImage(image, 0, 0);
    context.filter = 'none';
    return;
  }
  // Safari has no canvas filters.
  const { width, height } = image;
  const picture = image.getContext('2d')!.getImageData(0, 0, width, height);
  blurPixels(picture.data, width, height, sigma);
  (context as CanvasRenderingContext2D).putImageData(picture, 0, 0);
}

/** Weights colors by their alpha, so that transparent surroundings don't darken the edges of objects. */
function blurPixels(data: Uint8ClampedArray, width: number, height: number, sigma: number): void {
  const count = width * height;
  const plane = (valueAt: (i: number) => number) =>
    gaussianBlur(
      Float32Array.from({ length: count }, (_, i) => valueAt(4 * i)),
      width,
      height,
      sigma,
    );
  const alpha = plane(i => data[i + 3]);
  const colors = [0, 1, 2].map(c => plane(i => data[i + c] * data[i + 3]));
  for (let i = 0; i < count; i++) {
    for (const [c, color] of colors.entries()) data[4 * i + c] = alpha[i] && color[i] / alpha[i];
    data[4 * i + 3] = alpha[i];
  }
}

/**
 * Returns a copy with soft edges: opaque inside, fading to nothing at the edges. `radius` is the width of the
 * blur in pixels. Only the shape counts, not its transparency.
 */
export function featherLayer(layer: OffscreenLayer, radius: number): OffscreenLayer {
  const result = copyLayer(layer);
  if (!(radius > 0)) return result;
  const shape = copyLayer(layer);
  for (let opacity = 1; opacity < SOLID; opacity *= 2) addToItself(shape);
  const around = offscreenLayerPool.acquire(layer.canvas.width, layer.canvas.height);
  drawLightFromEdges(around.context, shape, { blur: 2 * radius, color: '#000' });
  // At the edge itself, half of the surroundings remains, so double it.
  addToItself(around);
  result.context.globalCompositeOperation = 'destination-out';
  result.context.drawImage(around.canvas, 0, 0);
  offscreenLayerPool.release(shape);
  offscreenLayerPool.release(around);
  return result;
}

/** After multiplying the opacity by this factor, everything visible counts as opaque. */
const SOLID = 16;

/** Doubles the opacity of everything on a layer. */
function addToItself({ context, canvas }: OffscreenLayer): void {
  context.globalCompositeOperation = 'lighter';
  context.drawImage(canvas, 0, 0);
}

/** Draws the blurred silhouette of everything around the content. */
export function drawLightFromEdges(
  context: CanvasRenderingContext2D,
  { canvas }: OffscreenLayer,
  { blur, color }: { blur: number; color: string },
): void {
  const factor = shrinkFactor(blur / 2);
  const [w, h] = [canvas.width / factor, canvas.height / factor];
  const margin = Math.ceil((1.5 * blur) / factor) + 2;
  const around = offscreenLayerPool.acquire(w + 2 * margin, h + 2 * margin);
  const light = offscreenLayerPool.acquire(w, h);
  around.context.fillRect(0, 0, around.canvas.width, around.canvas.height);
  around.context.globalCompositeOperation = 'destination-out';
  around.context.drawImage(canvas, margin, margin, w, h);
  const place = { x: -margin, y: -margin, w: around.canvas.width, h: around.canvas.height };
  throwShadow(light.context, around.canvas, color, blur / factor, place);
  context.imageSmoothingQuality = 'high';
  context.drawImage(light.canvas, 0, 0, w, h, 0, 0, canvas.width, canvas.height);
  offscreenLayerPool.release(around);
  offscreenLayerPool.release(light);
}

/** Returns by how much a picture can be reduced before a blur of this width. */
function shrinkFactor(sigma: number): number {
  return Math.max(1, sigma / WIDE_SIGMA);
}

/** How often a picture is drawn over itself, so that its faintest parts count but still fade in. */
const DOUBLINGS = 5;

/** Makes even the faintest parts of a picture nearly opaque. */
export function strengthen(picture: HTMLCanvasElement): HTMLCanvasElement {
  const context = picture.getContext('2d')!;
  context.save();
  context.resetTransform();
  context.globalAlpha = 1;
  context.globalCompositeOperation = 'source-over';
  for (let i = 0; i < DOUBLINGS; i++) context.drawImage(picture, 0, 0);
  context.restore();
  return picture;
}
