import { getOrMake } from '../../base/get-or-make';
import type { FreeformPaint } from '../../core/document/paint-types';
import { newLayer } from '../../core/render/offscreen-layers';
import { type FrameRect, rasterizeFreeform } from '../../engines/paint/freeform-color';

/** The longest side of a raster in pixels. Colors change so gradually that more wouldn't be visible. */
const LONGEST_SIDE = 128;
const SHORTEST_SIDE = 8;
/** The most rasters cached per paint. Objects with different proportions need their own. */
const MOST_RASTERS = 64;

const rasters = new WeakMap<FreeformPaint, Map<string, HTMLCanvasElement>>();

/** Returns the raster size for an area with the given ratio of width to height. */
export function freeformRasterSize(aspect: number, longest: number): [width: number, height: number] {
  const root = Math.sqrt(aspect);
  const side = (share: number) => Math.max(SHORTEST_SIDE, Math.round(longest * Math.min(1, share)));
  return [side(root), side(1 / root)];
}

/** Returns a raster of the gradient for a part of the frame. Cached per paint. */
export function freeformRaster(
  paint: FreeformPaint,
  aspect: number,
  rect: FrameRect,
): HTMLCanvasElement | null {
  const key = `${aspect.toFixed(4)}|${rect.map(value => value.toFixed(4)).join(',')}`;
  const known = getOrMake(rasters, paint, () => new Map());
  const made = known.get(key);
  if (made) return made;
  const [width, height] = freeformRasterSize(aspect, LONGEST_SIDE);
  const { canvas, context } = newLayer(width, height);
  if (!context) return null;
  const pixels = rasterizeFreeform(paint, width, height, aspect, rect);
  context.putImageData(new ImageData(pixels, width, height), 0, 0);
  if (known.size >= MOST_RASTERS) known.clear();
  known.set(key, canvas);
  return canvas;
}
