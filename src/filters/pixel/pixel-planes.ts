import { clamp } from '../../base/numbers';
import { gaussianBlur } from './gaussian-blur';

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
  const near = gaussianBlur(a, w, h, sigma);
  for (const channel of COLORS) {
    const plane = planes[channel];
    const spread = gaussianBlur(
      plane.map((value, i) => value * a[i]),
      w,
      h,
      sigma,
    );
    for (let i = 0; i < a.length; i++)
      if (a[i] < 1 / 255) plane[i] = near[i] > 1e-4 ? clamp(spread[i] / near[i], 0, 1) : fallback[channel];
  }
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
