import { clamp } from '../../base/numbers';
import { gaussianBlur } from './gaussian-blur';
import { multiplyPlanes } from './mix-colors';
import { sampleClamped } from './sampling';

/**
 * The picture that pixel filters work on: each channel by itself, row by row from the top, from 0 to 1. Colours aren't
 * multiplied by alpha.
 */
export interface PixelPlanes {
  w: number;
  h: number;
  r: Float32Array;
  g: Float32Array;
  b: Float32Array;
  a: Float32Array;
}

type Channel = 'r' | 'g' | 'b' | 'a';
type Color = Record<'r' | 'g' | 'b', number>;
const COLORS = ['r', 'g', 'b'] as const;
const CHANNELS: readonly Channel[] = ['r', 'g', 'b', 'a'];

export function createPlanes(w: number, h: number): PixelPlanes {
  const plane = () => new Float32Array(w * h);
  return { w, h, r: plane(), g: plane(), b: plane(), a: plane() };
}

export function clonePlanes({ w, h, r, g, b, a }: PixelPlanes): PixelPlanes {
  return { w, h, r: r.slice(), g: g.slice(), b: b.slice(), a: a.slice() };
}

/**
 * The planes of a picture's bytes. Transparent pixels get the colour of what is next to them: a filter that mixes
 * neighbours would else draw black into the edges of the artwork.
 */
export function pixelsToPlanes(bytes: Uint8ClampedArray, w: number, h: number): PixelPlanes {
  const planes = createPlanes(w, h);
  CHANNELS.forEach((channel, at) => {
    const plane = planes[channel];
    for (let i = 0; i < plane.length; i++) plane[i] = bytes[4 * i + at] / 255;
  });
  const average = planes.a.includes(0) && averageColor(planes);
  if (average) bleedTransparent(planes, average);
  return planes;
}

/** Writes planes as the bytes of a picture, into `bytes` if given; what is out of range becomes the nearest colour. */
export function planesToPixels(
  planes: PixelPlanes,
  bytes = new Uint8ClampedArray(4 * planes.w * planes.h),
): Uint8ClampedArray {
  CHANNELS.forEach((channel, at) => {
    const plane = planes[channel];
    for (let i = 0; i < plane.length; i++) bytes[4 * i + at] = plane[i] * 255;
  });
  return bytes;
}

/** Gives transparent pixels the blurred colour around them, or `fallback` where nothing is near. */
export function bleedTransparent(planes: PixelPlanes, fallback: Color): void {
  const { w, h, a } = planes;
  const sigma = clamp(Math.round(Math.min(w, h) / 16), 2, 24);
  // So wide a blur leaves nothing that a smaller picture lacks.
  const factor = Math.max(1, Math.floor(sigma / 3));
  const blurred = (plane: Float32Array) => {
    const small = shrunk(planes, plane, factor);
    return { ...small, plane: gaussianBlur(small.plane, small.w, small.h, sigma / factor) };
  };
  const near = blurred(a);
  for (const channel of COLORS) {
    const plane = planes[channel];
    const spread = blurred(multiplyPlanes(plane, a));
    for (let y = 0, i = 0; y < h; y++) {
      for (let x = 0; x < w; x++, i++) {
        if (a[i] >= 1 / 255) continue;
        const [sx, sy] = [(x + 0.5) / factor - 0.5, (y + 0.5) / factor - 0.5];
        const alpha = sampleClamped(near.plane, near.w, near.h, sx, sy);
        plane[i] =
          alpha > 1e-4
            ? clamp(sampleClamped(spread.plane, near.w, near.h, sx, sy) / alpha, 0, 1)
            : fallback[channel];
      }
    }
  }
}

/** A channel with a pixel for each square of `factor` of them: their average. */
function shrunk({ w, h }: PixelPlanes, plane: Float32Array, factor: number) {
  if (factor === 1) return { w, h, plane };
  const size = { w: Math.ceil(w / factor), h: Math.ceil(h / factor) };
  const sums = new Float32Array(size.w * size.h);
  for (let y = 0, i = 0; y < h; y++) {
    const row = Math.floor(y / factor) * size.w;
    for (let x = 0; x < w; x++, i++) sums[row + Math.floor(x / factor)] += plane[i];
  }
  for (let y = 0, i = 0; y < size.h; y++) {
    const rows = Math.min(factor, h - y * factor);
    for (let x = 0; x < size.w; x++, i++) sums[i] /= rows * Math.min(factor, w - x * factor);
  }
  return { ...size, plane: sums };
}

/** The average of what can be seen; null when that is nothing. */
function averageColor({ r, g, b, a }: PixelPlanes): Color | null {
  const sum = { r: 0, g: 0, b: 0, a: 0 };
  for (let i = 0; i < a.length; i++) {
    const alpha = a[i];
    sum.a += alpha;
    sum.r += r[i] * alpha;
    sum.g += g[i] * alpha;
    sum.b += b[i] * alpha;
  }
  return sum.a ? { r: sum.r / sum.a, g: sum.g / sum.a, b: sum.b / sum.a } : null;
}
