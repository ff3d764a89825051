import { decodeSrgb, encodeSrgb } from '../../../base/srgb-curve';
import type { Rect } from '../../../core/geometry/types';
import { copyPlane, newPlane } from '../plane-memory';

type Planes = readonly [Float32Array, Float32Array, Float32Array, Float32Array];

/** The result of a filter step. */
export interface FilterPlanes {
  w: number;
  h: number;
  /** Red, green, blue and alpha, with premultiplied alpha. */
  planes: Planes;
  /** Whether colors are linear RGB instead of sRGB. Null for black, which is the same in both. */
  isLinear: boolean | null;
  /** The area that the step could draw on, in pixels, or null for the whole image. */
  area: Rect | null;
}

export function emptyImage(w: number, h: number, isLinear: boolean | null = null): FilterPlanes {
  const plane = () => newPlane(w * h);
  return { w, h, planes: [plane(), plane(), plane(), plane()], isLinear, area: null };
}

/** Creates an image by converting each plane of another one. */
export function mapImage(
  { w, h, planes, isLinear }: FilterPlanes,
  make: (plane: Float32Array, channel: number) => Float32Array,
): FilterPlanes {
  return { w, h, planes: planes.map(make) as unknown as Planes, isLinear, area: null };
}

const STEPS = 1024;
/**
 * Lookup tables for gamma curves, with linear interpolation between the entries. The second one is indexed by
 * the square root, as it is steep at the start.
 */
const toLight = curve(decodeSrgb);
const fromLight = curve(root => encodeSrgb(root * root));

function curve(valueAt: (share: number) => number): Float32Array {
  return Float32Array.from({ length: STEPS + 2 }, (_, i) => valueAt(Math.min(1, i / STEPS)));
}

function read(table: Float32Array, share: number): number {
  const place = Math.min(1, Math.max(0, share)) * STEPS;
  const i = Math.floor(place);
  return table[i] + (table[i + 1] - table[i]) * (place - i);
}

/** Converts an sRGB value to linear RGB. */
export function srgbToLinear(value: number): number {
  return read(toLight, value);
}

function linearToSrgb(value: number): number {
  return read(fromLight, Math.sqrt(Math.max(0, value)));
}

/** Converts an image to linear RGB or sRGB. Returns the same image if no conversion is necessary. */
export function toFilterSpace(image: FilterPlanes, isLinear: boolean): FilterPlanes {
  if (image.isLinear === null || image.isLinear === isLinear) return image;
  const [, , , alpha] = image.planes;
  const convert = isLinear ? srgbToLinear : linearToSrgb;
  const converted = mapImage(image, (plane, channel) => {
    if (channel === 3) return plane;
    const result = newPlane(plane.length);
    for (let i = 0; i < plane.length; i++)
      if (alpha[i] > 0) result[i] = convert(plane[i] / alpha[i]) * alpha[i];
    return result;
  });
  return { ...converted, isLinear, area: image.area };
}

/** Crops an image to a rectangle, with antialiased edges. */
export function clipToSubregion(image: FilterPlanes, area: Rect): FilterPlanes {
  const { w, h } = image;
  if (area.x <= 0 && area.y <= 0 && area.x + area.w >= w && area.y + area.h >= h) return { ...image, area };
  const cover = (pixel: number, start: number, size: number) =>
    Math.min(1, Math.max(0, Math.min(pixel + 1, start + size) - Math.max(pixel, start)));
  const columns = Float32Array.from({ length: w }, (_, x) => cover(x, area.x, area.w));
  const clipped = mapImage(image, copyPlane);
  for (const plane of clipped.planes) {
    for (let y = 0, i = 0; y < h; y++) {
      const row = cover(y, area.y, area.h);
      for (let x = 0; x < w; x++, i++) plane[i] *= row * columns[x];
    }
  }
  return { ...clipped, area };
}
