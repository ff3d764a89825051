import { clamp } from '../../base/numbers';
import { gaussianBlur } from './gaussian-blur';
import { copyPlane, newPlane, unwrittenPlane } from './plane-memory';

/**
 * An image for pixel filters, with a separate plane for each channel. Values are stored row by row from the
 * top, from 0 to 1, without premultiplied alpha.
 */
export interface PixelPlanes {
  w: number;
  h: number;
  r: Float32Array;
  g: Float32Array;
  b: Float32Array;
  a: Float32Array;
}

type Color = Record<'r' | 'g' | 'b', number>;

export function createPlanes(w: number, h: number, make = newPlane): PixelPlanes {
  const plane = () => make(w * h);
  return { w, h, r: plane(), g: plane(), b: plane(), a: plane() };
}

export function clonePlanes({ w, h, r, g, b, a }: PixelPlanes): PixelPlanes {
  return { w, h, r: copyPlane(r), g: copyPlane(g), b: copyPlane(b), a: copyPlane(a) };
}

/** Byte values from 0 to 1. Looking them up is faster than dividing. */
const LEVELS = Float32Array.from({ length: 256 }, (_, byte) => byte / 255);

/**
 * Converts the bytes of an image to planes. Transparent pixels get the color of their surroundings, as
 * filters that mix adjacent pixels would otherwise darken the edges of artwork. If the pixels are only a band
 * that starts at row `top`, `surroundings` must be those of the whole image.
 */
export function pixelsToPlanes(
  bytes: Uint8ClampedArray,
  w: number,
  h: number,
  surroundings?: Surroundings | null,
  top = 0,
): PixelPlanes {
  const planes = createPlanes(w, h, unwrittenPlane);
  const { r, g, b, a } = planes;
  let hasHoles = false;
  for (let i = 0, at = 0; i < a.length; i++, at += 4) {
    r[i] = LEVELS[bytes[at]];
    g[i] = LEVELS[bytes[at + 1]];
    b[i] = LEVELS[bytes[at + 2]];
    a[i] = LEVELS[bytes[at + 3]];
    if (!bytes[at + 3]) hasHoles = true;
  }
  const around = hasHoles && (surroundings === undefined ? surroundingsOf(bytes, w, h) : surroundings);
  if (around) bleedTransparent(planes, around, top);
  return planes;
}

/** Converts planes to bytes. Clamps values that are out of range. */
export function planesToPixels(
  { w, h, r, g, b, a }: PixelPlanes,
  bytes = new Uint8ClampedArray(4 * w * h),
): Uint8ClampedArray {
  for (let i = 0, at = 0; i < a.length; i++, at += 4) {
    bytes[at] = r[i] * 255;
    bytes[at + 1] = g[i] * 255;
    bytes[at + 2] = b[i] * 255;
    bytes[at + 3] = a[i] * 255;
  }
  return bytes;
}

/**
 * The colors around the transparent pixels of an image: a small blurred copy, and the average of all visible
 * pixels.
 */
export interface Surroundings {
  small: PixelPlanes;
  /** The first row of the small image, which may be only a band, and the number of rows of the whole one. */
  first: number;
  rows: number;
  /** The reduction factor of the small image. */
  factor: number;
  average: Color;
}

/** Returns null if the whole image is transparent. */
export function surroundingsOf(bytes: Uint8ClampedArray, w: number, h: number): Surroundings | null {
  const sigma = clamp(Math.round(Math.min(w, h) / 16), 2, 24);
  // The blur is strong enough that a reduced image gives the same result.
  const factor = Math.max(1, Math.floor(sigma / 3));
  const [r0, g0, b0, a0] = [0, 1, 2, 3].map(channel => bytes.subarray(channel));
  const sharp = shrunkPlanes({ w, h, r: r0, g: g0, b: b0, a: a0, step: 4, most: 255 }, factor);
  const average = averageColor(sharp);
  if (!average) return null;
  const blurred = (plane: Float32Array) => gaussianBlur(plane, sharp.w, sharp.h, sigma / factor);
  const [r, g, b, a] = [sharp.r, sharp.g, sharp.b, sharp.a].map(blurred);
  return { small: { w: sharp.w, h: sharp.h, r, g, b, a }, first: 0, rows: sharp.h, factor, average };
}

/** Returns the part of the surroundings for the rows from `top` to `bottom`. */
export function surroundingsBetween(around: Surroundings, top: number, bottom: number): Surroundings {
  const { w, h, ...planes } = around.small;
  const first = clamp(Math.floor(top / around.factor) - 1, 0, h - 1);
  const end = Math.min(h, Math.ceil(bottom / around.factor) + 1);
  const [r, g, b, a] = [planes.r, planes.g, planes.b, planes.a].map(plane => plane.slice(w * first, w * end));
  return { ...around, small: { w, h: end - first, r, g, b, a }, first };
}

/**
 * Gives transparent pixels the blurred color around them, or the average color if there is nothing nearby.
 */
function bleedTransparent(
  planes: PixelPlanes,
  { small, first, rows, factor, average }: Surroundings,
  top: number,
): void {
  const { w, h, r, g, b, a } = planes;
  const sw = small.w;
  for (let y = 0, i = 0; y < h; y++) {
    const sy = clamp((top + y + 0.5) / factor - 0.5, 0, rows - 1);
    const row = ((sy | 0) - first) * sw;
    const below = sy < rows - 1 ? sw : 0;
    const fy = sy - (sy | 0);
    for (let x = 0; x < w; x++, i++) {
      if (a[i] > 0) continue;
      const sx = clamp((x + 0.5) / factor - 0.5, 0, sw - 1);
      const fx = sx - (sx | 0);
      const at = row + (sx | 0);
      const right = sx < sw - 1 ? 1 : 0;
      const w11 = fx * fy;
      const w10 = fx - w11;
      const w01 = fy - w11;
      const w00 = 1 - fx - w01;
      const near = (plane: Float32Array) =>
        plane[at] * w00 + plane[at + right] * w10 + plane[at + below] * w01 + plane[at + right + below] * w11;
      const weight = near(small.a);
      const isNear = weight > 1e-4;
      r[i] = isNear ? Math.min(1, near(small.r) / weight) : average.r;
      g[i] = isNear ? Math.min(1, near(small.g) / weight) : average.g;
      b[i] = isNear ? Math.min(1, near(small.b) / weight) : average.b;
    }
  }
}

/**
 * The channels of an image, as planes or interleaved: `step` is the distance between the values of a channel.
 */
interface Channels extends Record<'r' | 'g' | 'b' | 'a', ArrayLike<number>> {
  w: number;
  h: number;
  step?: number;
  /** The highest value. */
  most?: number;
}

/**
 * Reduces an image by averaging blocks of `factor` × `factor` pixels. The result has premultiplied alpha, to
 * which `least` was added before.
 */
export function shrunkPlanes(
  { w, h, r, g, b, a, step = 1, most = 1 }: Channels,
  factor: number,
  least = 0,
): PixelPlanes {
  const small = createPlanes(Math.ceil(w / factor), Math.ceil(h / factor));
  for (let y = 0, i = 0; y < h; y++) {
    let at = Math.floor(y / factor) * small.w;
    const rows = Math.min(factor, h - Math.floor(y / factor) * factor);
    for (let first = 0; first < w; first += factor, at++) {
      const end = Math.min(w, first + factor);
      let [red, green, blue, alpha] = [0, 0, 0, 0];
      for (let x = first; x < end; x++, i += step) {
        const weight = a[i] + least;
        red += r[i] * weight;
        green += g[i] * weight;
        blue += b[i] * weight;
        alpha += weight;
      }
      const share = 1 / (most * rows * (end - first));
      small.r[at] += (red * share) / most;
      small.g[at] += (green * share) / most;
      small.b[at] += (blue * share) / most;
      small.a[at] += alpha * share;
    }
  }
  return small;
}

/** Returns the average color of an image with premultiplied alpha, or null if it is transparent. */
function averageColor({ r, g, b, a }: PixelPlanes): Color | null {
  const sum = (plane: Float32Array) => plane.reduce((total, value) => total + value, 0);
  const alpha = sum(a);
  return alpha ? { r: sum(r) / alpha, g: sum(g) / alpha, b: sum(b) / alpha } : null;
}
