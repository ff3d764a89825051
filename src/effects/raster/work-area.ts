import { transformRectBounds } from '../../core/bounds/rects';
import {
  invertMatrix,
  matrixScaleFactor,
  multiplyMatrix,
  scaleMatrix,
  translateMatrix,
} from '../../core/geometry/matrix';
import type { Matrix, Rect } from '../../core/geometry/types';
import { type OffscreenLayer, offscreenLayerPool } from '../../core/render/offscreen-layers';
import type { RasterEffectContext } from '../../core/render/raster-effects';

/**
 * The pixels that an effect works on. They belong to a grid that starts at the document's origin, so that the
 * result doesn't depend on the view or on tiles.
 */
export interface WorkArea {
  /** Pixels per point. */
  k: number;
  /** The first column and row, relative to the document's origin. */
  gx0: number;
  gy0: number;
  w: number;
  h: number;
  /** Map the pixels of the object's layer to this area, and back. */
  toWork: Matrix;
  toLayer: Matrix;
}

export type LayerPlace = Pick<RasterEffectContext, 'transform' | 'x' | 'y'>;

/** Returns the part of the document that a layer shows. */
export function shownRect({ canvas }: OffscreenLayer, place: LayerPlace): Rect {
  const whole = { x: 0, y: 0, w: canvas.width, h: canvas.height };
  return transformRectBounds(whole, invertMatrix(documentToLayer(place)));
}

/** Returns all pixels that intersect a rectangle, or null if there are none. */
export function effectWorkArea({ x, y, w, h }: Rect, k: number, place: LayerPlace): WorkArea | null {
  const gx0 = Math.floor(x * k);
  const gy0 = Math.floor(y * k);
  const size = { w: Math.ceil((x + w) * k) - gx0, h: Math.ceil((y + h) * k) - gy0 };
  if (!(size.w > 0 && size.h > 0)) return null;
  const grid: Matrix = [k, 0, 0, k, -gx0, -gy0];
  const toLayer = multiplyMatrix(documentToLayer(place), invertMatrix(grid));
  return { k, gx0, gy0, ...size, toWork: invertMatrix(toLayer), toLayer };
}

/** Draws a layer into the pixel grid of an area. */
export function drawOnGrid(target: CanvasRenderingContext2D, layer: OffscreenLayer, area: WorkArea): void {
  // Browsers skip pixels when they scale down in one step. So the layer is first scaled to a power of two
  // times the final size, which is then halved exactly.
  let factor = 2 ** Math.max(0, Math.floor(Math.log2(1 / matrixScaleFactor(area.toWork))));
  let image = layer;
  let matrix = multiplyMatrix(scaleMatrix(factor), area.toWork);
  while (factor > 1) {
    const next = offscreenLayerPool.acquire(area.w * factor, area.h * factor);
    drawThrough(next.context, image, matrix);
    if (image !== layer) offscreenLayerPool.release(image);
    image = next;
    matrix = scaleMatrix(0.5);
    factor /= 2;
  }
  drawThrough(target, image, matrix);
  if (image !== layer) offscreenLayerPool.release(image);
}

function drawThrough(target: CanvasRenderingContext2D, { canvas }: OffscreenLayer, matrix: Matrix): void {
  target.imageSmoothingQuality = 'high';
  target.setTransform(...matrix);
  target.drawImage(canvas, 0, 0);
  target.resetTransform();
}

/** Maps document coordinates to the pixels of a layer. */
export function documentToLayer({ transform, x, y }: LayerPlace): Matrix {
  return multiplyMatrix(translateMatrix(-x, -y), transform);
}
