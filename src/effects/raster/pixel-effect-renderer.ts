import { sharedBounds } from '../../core/bounds/node-bounds';
import { commonRect } from '../../core/bounds/rects';
import { type LayerPool, newLayer, type OffscreenLayer } from '../../core/render/offscreen-layers';
import type { RasterEffectContext } from '../../core/render/raster-effects';
import { type PixelPlanes, pixelsToPlanes, planesToPixels } from '../../filters/pixel/pixel-planes';
import { documentRasterSettings } from './document-raster-settings';
import { drawOnGrid, shownRect, type WorkArea, workArea } from './work-area';

/** Where the pixels that a filter gets stand in the document. */
export interface FilterContext {
  /** Pixels of a point. */
  k: number;
  /** The first column and row, counted from the document's origin. */
  ox: number;
  oy: number;
}

/** An effect as a function of pixels; `P` are its parameters. */
export interface PixelFilter<P> {
  /** Names all that changes the result. */
  key(params: P): string;
  /** Answers planes of the same size. */
  process(planes: PixelPlanes, params: P, context: FilterContext): PixelPlanes;
}

/** The largest picture that a filter works on; for larger objects the resolution drops. */
const MOST_PIXELS = 4_000_000;
const MOST_SIDE = 4096;

/**
 * Draws an effect that is computed pixel by pixel. It works at the resolution of the document's raster effects, whatever
 * the view is, and an object that hasn't changed isn't computed again.
 */
export function createPixelEffectRenderer<P extends object>({ key, process }: PixelFilter<P>) {
  return (
    layer: OffscreenLayer,
    params: P,
    _scale: number,
    pool: LayerPool,
    context: RasterEffectContext,
  ): OffscreenLayer | null => {
    const area = areaOf(layer, context);
    if (!area) return null;
    const work = newLayer(area.w, area.h, { willReadFrequently: true });
    drawOnGrid(work.context, layer, area);
    const pixels = work.context.getImageData(0, 0, area.w, area.h);
    const { k, gx0, gy0 } = area;
    const name = [key(params), k, gx0, gy0, area.w, area.h, hashPixels(pixels.data)].join('|');
    let result = takeResult(name);
    if (!result) {
      const planes = pixelsToPlanes(pixels.data, area.w, area.h);
      planesToPixels(process(planes, params, { k, ox: gx0, oy: gy0 }), pixels.data);
      work.context.putImageData(pixels, 0, 0);
      result = work.canvas;
      keepResult(name, result);
    }
    const output = pool.acquire(layer.canvas.width, layer.canvas.height);
    output.context.imageSmoothingQuality = 'high';
    output.context.setTransform(...area.toLayer);
    output.context.drawImage(result, 0, 0);
    return output;
  };
}

function areaOf(layer: OffscreenLayer, context: RasterEffectContext): WorkArea | null {
  const { doc, node } = context;
  const painted = sharedBounds(doc, node, 'painted');
  const rect = painted && commonRect(shownRect(layer, context), painted);
  if (!rect) return null;
  const k = Math.min(
    documentRasterSettings(doc).resolution / 72,
    Math.sqrt(MOST_PIXELS / (rect.w * rect.h)),
    MOST_SIDE / rect.w,
    MOST_SIDE / rect.h,
  );
  return workArea(rect, k, context);
}

/** Pictures made before, the one that was used last at the end. */
const results = new Map<string, HTMLCanvasElement>();
const MOST_KEPT_PIXELS = 16_000_000;

function takeResult(name: string): HTMLCanvasElement | undefined {
  const result = results.get(name);
  if (result) {
    results.delete(name);
    results.set(name, result);
  }
  return result;
}

function keepResult(name: string, result: HTMLCanvasElement): void {
  results.set(name, result);
  let pixels = 0;
  for (const { width, height } of results.values()) pixels += width * height;
  for (const [oldest, { width, height }] of results) {
    if (pixels <= MOST_KEPT_PIXELS || results.size === 1) return;
    results.delete(oldest);
    pixels -= width * height;
  }
}

/** Two hashes over the pixels: one alone would now and then show an object as another. */
function hashPixels({ buffer }: Uint8ClampedArray): string {
  let first = 2166136261;
  let second = 2654435769;
  for (const pixel of new Uint32Array(buffer)) {
    first = Math.imul(first ^ pixel, 16777619);
    second = Math.imul(second ^ pixel, 2246822507) ^ (second >>> 13);
  }
  return `${first >>> 0}:${second >>> 0}`;
}
