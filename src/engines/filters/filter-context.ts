import type { OnProgress } from '../../base/long-work';
import type { Rect } from '../../core/geometry/types';
import type { PixelPlanes } from './pixel-planes';
import { unwrittenPlane } from './plane-memory';

/**
 * The position of the pixels on their object. Patterns start at the top left corner of the object, so that it
 * looks the same anywhere on the page. Lengths are in points, so that it looks the same at any resolution.
 */
export interface FilterContext {
  /** Pixels per point. */
  k: number;
  /** Pixels per point in the final image. Drafts have a lower resolution. */
  finalK: number;
  /** The first column and row, relative to the corner of the object. */
  ox: number;
  oy: number;
  /** Seed for random values. */
  seed: number;
  /** The bounds of the object without strokes and effects, in pixels of the whole image. */
  bounds: Rect;
  /** Set if the pixels are only a band of the image: its first row, and the height of the whole image. */
  rows?: { top: number; height: number };
  /** Whether the object is a placed image, whose borders don't count as edges. */
  isPhoto: boolean;
  /** Reports the progress of long jobs. */
  onProgress?: OnProgress;
}

/**
 * Returns the first row of these pixels in the whole image, with its height and its first row on the object.
 * Calculations with fractions must use these values, or they would give different results in each band.
 */
export function wholePicture({ h }: Pick<PixelPlanes, 'h'>, { oy, rows }: FilterContext) {
  const { top, height } = rows ?? { top: 0, height: h };
  return { top, height, oy: oy - top };
}

/** A filter that creates a new image of the same size. */
export type PixelProcess<P> = (planes: PixelPlanes, params: P, context: FilterContext) => PixelPlanes;

/**
 * Creates a channel from a function of the position. `X` and `Y` are in points from the object's corner, `x`
 * and `y` in pixels.
 */
export function docField(
  { w, h }: Pick<PixelPlanes, 'w' | 'h'>,
  { k, ox, oy }: FilterContext,
  valueAt: (X: number, Y: number, x: number, y: number) => number,
): Float32Array {
  const field = unwrittenPlane(w * h);
  for (let y = 0, i = 0; y < h; y++) {
    const Y = (y + oy + 0.5) / k;
    for (let x = 0; x < w; x++, i++) field[i] = valueAt((x + ox + 0.5) / k, Y, x, y);
  }
  return field;
}
