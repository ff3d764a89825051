import { gaussianBlur } from '../../engines/filters/gaussian-blur';
import { type LayerPool, type OffscreenLayer, offscreenLayerPool } from './offscreen-layers';

/** A layer of the same size with the same content. */
export function copyLayer(layer: OffscreenLayer, pool: LayerPool): OffscreenLayer {
  const copy = pool.acquire(layer.canvas.width, layer.canvas.height);
  copy.context.drawImage(layer.canvas, 0, 0);
  return copy;
}

/** A blur wider than this leaves no detail that a smaller picture lacks, which is blurred in a fraction of the time. */
const WIDE_SIGMA = 16;

/** Draws the blurred silhouette of a picture and not the picture itself. `blur` is twice the standard deviation. */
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
  const { width, height } = image;
  const factor = shrinkFactor(blur / 2);
  if (factor === 1) {
    throwShadow(context, image, color, blur, x + dx, y + dy, width, height);
    return;
  }
  const margin = 3 * WIDE_SIGMA + 2;
  const [w, h] = [width / factor, height / factor];
  const small = offscreenLayerPool.acquire(w + 2 * margin, h + 2 * margin);
  throwShadow(small.context, image, color, blur / factor, margin, margin, w, h);
  context.save();
  context.imageSmoothingQuality = 'high';
  const { canvas } = small;
  const [left, top] = [x + dx - margin * factor, y + dy - margin * factor];
  context.drawImage(canvas, left, top, canvas.width * factor, canvas.height * factor);
  context.restore();
  offscreenLayerPool.release(small);
}

/**
 * The picture lies left of the surface, and its shadow is thrown back to the given place. In most blend modes the browser
 * takes a layer as large as the surface for it, unless it knows that all else stays as it is.
 */
function throwShadow(
  context: CanvasRenderingContext2D,
  image: HTMLCanvasElement,
  color: string,
  blur: number,
  x: number,
  y: number,
  width: number,
  height: number,
): void {
  const aside = Math.ceil(width + Math.abs(x) + 3 * blur + 64);
  const margin = Math.ceil(1.5 * blur) + 2;
  context.save();
  context.beginPath();
  context.rect(
    Math.floor(x) - margin,
    Math.floor(y) - margin,
    Math.ceil(width) + 2 * margin + 1,
    Math.ceil(height) + 2 * margin + 1,
  );
  context.clip();
  context.shadowColor = color;
  context.shadowBlur = blur;
  context.shadowOffsetX = aside;
  context.drawImage(image, x - aside, y, width, height);
  context.restore();
}

/** A blurred copy; `sigma` is the standard deviation in pixels. */
export function blurLayer(layer: OffscreenLayer, sigma: number, pool: LayerPool): OffscreenLayer {
  if (!(sigma > 0.01)) return copyLayer(layer, pool);
  const { width, height } = layer.canvas;
  const result = pool.acquire(width, height);
  const { context } = result;
  if (sigma <= WIDE_SIGMA) {
    drawBlurred(context, layer.canvas, sigma);
    return result;
  }
  const factor = shrinkFactor(sigma);
  const w = Math.max(1, Math.round(width / factor));
  const h = Math.max(1, Math.round(height / factor));
  const small = pool.acquire(w, h);
  const smooth = pool.acquire(w, h);
  for (const each of [small, smooth, result]) each.context.imageSmoothingQuality = 'high';
  small.context.drawImage(layer.canvas, 0, 0, w, h);
  drawBlurred(smooth.context, small.canvas, WIDE_SIGMA);
  context.drawImage(smooth.canvas, 0, 0, w, h, 0, 0, width, height);
  pool.release(small);
  pool.release(smooth);
  return result;
}

/** Fills an empty surface with a blurred picture of its size. */
function drawBlurred(context: CanvasRenderingContext2D, image: HTMLCanvasElement, sigma: number): void {
  if ('filter' in context) {
    context.filter = `blur(${sigma}px)`;
    context.drawImage(image, 0, 0);
    context.filter = 'none';
    return;
  }
  // Safari has no filters.
  const { width, height } = image;
  const picture = image.getContext('2d')!.getImageData(0, 0, width, height);
  blurPixels(picture.data, width, height, sigma);
  (context as CanvasRenderingContext2D).putImageData(picture, 0, 0);
}

/** Colours count as much as they can be seen, or what lies around an object would darken its edges. */
function blurPixels(data: Uint8ClampedArray, width: number, height: number, sigma: number): void {
  const count = width * height;
  const plane = (valueAt: (i: number) => number) =>
    gaussianBlur(
      Float32Array.from({ length: count }, (_, i) => valueAt(4 * i)),
      width,
      height,
      sigma,
    );
  const alpha = plane(i => data[i + 3]!);
  const colors = [0, 1, 2].map(c => plane(i => data[i + c]! * data[i + 3]!));
  for (let i = 0; i < count; i++) {
    for (const [c, color] of colors.entries()) data[4 * i + c] = alpha[i]! && color[i]! / alpha[i]!;
    data[4 * i + 3] = alpha[i]!;
  }
}

/**
 * A copy that fades from its inside, where all of it is left, to nothing at its edges, with a blur of `radius` pixels. Its
 * shape alone counts, and not how translucent it is.
 */
export function featherLayer(layer: OffscreenLayer, radius: number, pool: LayerPool): OffscreenLayer {
  const result = copyLayer(layer, pool);
  if (!(radius > 0)) return result;
  const shape = copyLayer(layer, pool);
  for (let opacity = 1; opacity < SOLID; opacity *= 2) addToItself(shape);
  const around = pool.acquire(layer.canvas.width, layer.canvas.height);
  drawLightFromEdges(around.context, shape, pool, { blur: 2 * radius, color: '#000' });
  // At the edge itself half of what surrounds it is left.
  addToItself(around);
  result.context.globalCompositeOperation = 'destination-out';
  result.context.drawImage(around.canvas, 0, 0);
  pool.release(shape);
  pool.release(around);
  return result;
}

/** So many times as opaque, all that can be seen counts as solid. */
const SOLID = 16;

/** Makes all that a layer shows twice as opaque. */
function addToItself({ context, canvas }: OffscreenLayer): void {
  context.globalCompositeOperation = 'lighter';
  context.drawImage(canvas, 0, 0);
}

/** The blurred silhouette of all that surrounds the content. */
export function drawLightFromEdges(
  context: CanvasRenderingContext2D,
  { canvas }: OffscreenLayer,
  pool: LayerPool,
  { blur, color }: { blur: number; color: string },
): void {
  const factor = shrinkFactor(blur / 2);
  const [w, h] = [canvas.width / factor, canvas.height / factor];
  const margin = Math.ceil((1.5 * blur) / factor) + 2;
  const around = pool.acquire(w + 2 * margin, h + 2 * margin);
  const light = pool.acquire(w, h);
  around.context.fillRect(0, 0, around.canvas.width, around.canvas.height);
  around.context.globalCompositeOperation = 'destination-out';
  around.context.drawImage(canvas, margin, margin, w, h);
  const { width, height } = around.canvas;
  throwShadow(light.context, around.canvas, color, blur / factor, -margin, -margin, width, height);
  context.imageSmoothingQuality = 'high';
  context.drawImage(light.canvas, 0, 0, w, h, 0, 0, canvas.width, canvas.height);
  pool.release(around);
  pool.release(light);
}

/** How much smaller a picture may be whose content is blurred this widely. */
function shrinkFactor(sigma: number): number {
  return Math.max(1, sigma / WIDE_SIGMA);
}

/** So often something is laid over itself that its faintest parts still count, and yet fade in. */
const DOUBLINGS = 5;

/** Lets even the faintest parts of a picture cover. */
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
