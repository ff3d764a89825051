import type { OnProgress } from '../../base/long-work';
import type { Rect } from '../../core/geometry/types';
import type { PixelPlanes } from './pixel-planes';
import { unwrittenPlane } from './plane-memory';

/**
 * Where the pixels that a filter gets stand on their object. Patterns count from the object's upper left corner, so that
 * it looks the same wherever it lies, and lengths are points, so that it does at every resolution.
 */
export interface FilterContext {
  /** Pixels of a point. */
  k: number;
  /** The same of the finished picture, which a draft has fewer of. */
  finalK: number;
  /** The first column and row, counted from the corner of the object. */
  ox: number;
  oy: number;
  /** Decides on all that looks random. */
  seed: number;
  /** The object without its strokes and effects, in pixels of the whole picture. */
  bounds: Rect;
  /** Where the pixels are only some rows of a picture: the first of them, and the height of all. */
  rows?: { top: number; height: number };
  /** The object is a placed picture, whose edge is no part of what it shows. */
  isPhoto: boolean;
  /** Hears how much of a long job is done. */
  onProgress?: OnProgress;
}

/**
 * What the first row is in the whole picture, and that one's height and first row on the object. Places that are worked out
 * by fractions have to go by these, or they would be others in each band.
 */
export function wholePicture({ h }: Pick<PixelPlanes, 'h'>, { oy, rows }: FilterContext) {
  const { top, height } = rows ?? { top: 0, height: h };
  return { top, height, oy: oy - top };
}

/** Makes a picture of another one, of the same size. */
export type PixelProcess<P> = (planes: PixelPlanes, params: P, context: FilterContext) => PixelPlanes;

/** A channel whose values depend on the place: `X` and `Y` are points from the object's corner. */
export function placeField(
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
