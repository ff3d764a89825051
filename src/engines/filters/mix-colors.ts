import { hexToRgb01 } from '../paint/color';
import type { PixelPlanes } from './pixel-planes';
import { unwrittenPlane } from './plane-memory';

export function clamp01(value: number): number {
  return value < 0 ? 0 : value > 1 ? 1 : value;
}

/** Rises smoothly from 0 at `start` to 1 at `end`. */
export function smoothstep(start: number, end: number, value: number): number {
  const t = clamp01((value - start) / (end - start || 1e-9));
  return t * t * (3 - 2 * t);
}

/**
 * Returns a function that raises numbers from 0 to 1 to a power. Uses a table, as it is called for millions
 * of pixels.
 */
export function powerTable(exponent: number): (value: number) => number {
  const steps = 4096;
  const powers = Float64Array.from({ length: steps + 2 }, (_, n) => (n / steps) ** exponent);
  return value => {
    const place = value * steps;
    const n = place | 0;
    return powers[n] + (powers[n + 1] - powers[n]) * (place - n);
  };
}

/** Returns a new channel with changed values. */
export function mapPlane(plane: Float32Array, change: (value: number, i: number) => number): Float32Array {
  // Ten times as fast as `map`.
  const result = unwrittenPlane(plane.length);
  for (let i = 0; i < plane.length; i++) result[i] = change(plane[i], i);
  return result;
}

/** Multiplies the values of two channels. */
export function multiplyPlanes(plane: Float32Array, factors: Float32Array): Float32Array {
  const result = unwrittenPlane(plane.length);
  for (let i = 0; i < plane.length; i++) result[i] = plane[i] * factors[i];
  return result;
}

/** Changes each color channel separately. Keeps the transparency. */
export function mapChannels(
  { w, h, r, g, b, a }: PixelPlanes,
  change: (value: number, i: number, channel: 0 | 1 | 2) => number,
): PixelPlanes {
  const mapped = (plane: Float32Array, channel: 0 | 1 | 2) => {
    const result = unwrittenPlane(plane.length);
    for (let i = 0; i < plane.length; i++) result[i] = clamp01(change(plane[i], i, channel));
    return result;
  };
  return { w, h, r: mapped(r, 0), g: mapped(g, 1), b: mapped(b, 2), a };
}

/** Creates an image from values between two colors: 0 for `ink` and 1 for `paper`. */
export function twoColorMap(
  { w, h, a }: PixelPlanes,
  values: Float32Array,
  ink: string,
  paper: string,
): PixelPlanes {
  const to = hexToRgb01(paper);
  const [r, g, b] = hexToRgb01(ink).map((from, c) => {
    const plane = unwrittenPlane(values.length);
    const way = to[c] - from;
    for (let i = 0; i < plane.length; i++) plane[i] = from + way * clamp01(values[i]);
    return plane;
  });
  return { w, h, r, g, b, a };
}

/** Returns the luminance of an image, ignoring transparency. */
export function luminance({ r, g, b }: PixelPlanes): Float32Array {
  const light = unwrittenPlane(r.length);
  for (let i = 0; i < light.length; i++) light[i] = 0.299 * r[i] + 0.587 * g[i] + 0.114 * b[i];
  return light;
}

/** Returns hue, saturation and lightness from 0 to 1. */
export function rgbToHsl(r: number, g: number, b: number): [number, number, number] {
  const max = Math.max(r, g, b);
  const min = Math.min(r, g, b);
  const l = (max + min) / 2;
  const d = max - min;
  if (!d) return [0, 0, l];
  const hue = max === r ? (g - b) / d + (g < b ? 6 : 0) : max === g ? (b - r) / d + 2 : (r - g) / d + 4;
  return [hue / 6, d / (l > 0.5 ? 2 - max - min : max + min), l];
}

export function hslToRgb(h: number, s: number, l: number): [number, number, number] {
  const channel = (n: number) => {
    const k = (n + h * 12) % 12;
    return l - s * Math.min(l, 1 - l) * Math.max(-1, Math.min(k - 3, 9 - k, 1));
  };
  return [channel(0), channel(8), channel(4)];
}
