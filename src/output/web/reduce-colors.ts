import type { IndexedImage, PaletteColor } from '../../base/raster-image';
import { choosePalette, type FlatPixels, type ReductionMethod } from './choose-palette';

export interface ReductionOptions {
  colors: number;
  method: ReductionMethod;
  /** The strength of the error diffusion, from 0 to 1. */
  dither: number;
  transparency: boolean;
  /** The background color of translucent pixels, as "#rrggbb". */
  matte: string | null;
}

/** Reduces an image to a limited palette. */
export function reducePixels(
  rgba: Uint8ClampedArray,
  width: number,
  height: number,
  { colors, method, dither, transparency, matte }: ReductionOptions,
): IndexedImage {
  const pixels = flattenPixels(rgba, { transparency, matte });
  const hasClear = pixels.clear.includes(1);
  const palette = choosePalette(pixels, { colors: Math.min(colors, hasClear ? 255 : 256), method });
  const transparent = hasClear ? palette.length : -1;
  const indices =
    dither > 0 ? ditheredIndices(pixels, width, height, palette, dither) : nearestIndices(pixels, palette);
  if (hasClear)
    pixels.clear.forEach((isClear, i) => {
      if (isClear) indices[i] = transparent;
    });
  return { palette: hasClear ? [...palette, [0, 0, 0]] : palette, indices, transparent };
}

/**
 * Removes partial opacity. With `transparency`, pixels below 50% opacity become transparent. All others are
 * blended with the matte, or keep their color if there is none.
 */
export function flattenPixels(
  rgba: Uint8ClampedArray,
  { transparency = true, matte = '#ffffff' }: { transparency?: boolean; matte?: string | null } = {},
): FlatPixels {
  const count = rgba.length / 4;
  // A clamped array rounds the blended colors instead of truncating them.
  const rgb = new Uint8ClampedArray(3 * count);
  const clear = new Uint8Array(count);
  const behind = paletteColor(matte);
  const keepsColor = transparency && !matte;
  for (let i = 0, from = 0, to = 0; i < count; i++, from += 4, to += 3) {
    const alpha = rgba[from + 3];
    if (transparency && alpha < 128) {
      clear[i] = 1;
      continue;
    }
    const weight = keepsColor ? 1 : alpha / 255;
    for (let channel = 0; channel < 3; channel++)
      rgb[to + channel] = rgba[from + channel] * weight + behind[channel] * (1 - weight);
  }
  return { rgb: new Uint8Array(rgb.buffer), clear };
}

/** Converts palette indices to RGBA pixels. */
export function indicesToRgba({
  palette,
  indices,
  transparent,
}: IndexedImage): Uint8ClampedArray<ArrayBuffer> {
  const rgba = new Uint8ClampedArray(4 * indices.length);
  for (let i = 0, at = 0; i < indices.length; i++, at += 4) {
    const index = indices[i];
    if (index === transparent) continue;
    [rgba[at], rgba[at + 1], rgba[at + 2]] = palette[index];
    rgba[at + 3] = 255;
  }
  return rgba;
}

/** Parses a "#rrggbb" color. Defaults to white. */
function paletteColor(text: string | null | undefined): PaletteColor {
  const color = Number.parseInt((text ?? '#ffffff').slice(1), 16);
  return [(color >> 16) & 255, (color >> 8) & 255, color & 255];
}

/**
 * Returns a function that finds the closest palette entry. Exact matches are always found, and other colors
 * are cached in groups of similar ones.
 */
function nearestColor(palette: readonly PaletteColor[]): (r: number, g: number, b: number) => number {
  const exact = new Map(palette.map(([r, g, b], i) => [(r << 16) | (g << 8) | b, i]));
  const known = new Int16Array(1 << 18).fill(-1);
  const cellOf = (r: number, g: number, b: number) => ((r >> 2) << 12) | ((g >> 2) << 6) | (b >> 2);
  // Marks the cells that contain a palette color. Only there can a color match exactly.
  const nearExact = new Uint8Array(1 << 18);
  for (const color of palette) nearExact[cellOf(...color)] = 1;
  let [last, answer] = [-1, 0];
  return (r, g, b) => {
    const color = (r << 16) | (g << 8) | b;
    if (color === last) return answer;
    last = color;
    const key = cellOf(r, g, b);
    answer = (nearExact[key] ? exact.get(color) : undefined) ?? known[key];
    if (answer < 0) answer = known[key] = search(palette, r, g, b);
    return answer;
  };
}

function search(palette: readonly PaletteColor[], r: number, g: number, b: number): number {
  let [nearest, least] = [0, Number.POSITIVE_INFINITY];
  for (let i = 0; i < palette.length; i++) {
    const color = palette[i];
    const [dr, dg, db] = [r - color[0], g - color[1], b - color[2]];
    const distance = 2 * dr * dr + 4 * dg * dg + 3 * db * db;
    if (distance < least) [nearest, least] = [i, distance];
  }
  return nearest;
}

function nearestIndices({ rgb, clear }: FlatPixels, palette: readonly PaletteColor[]): Uint8Array {
  const nearest = nearestColor(palette);
  const indices = new Uint8Array(clear.length);
  for (let i = 0, at = 0; i < clear.length; i++, at += 3)
    if (!clear[i]) indices[i] = nearest(rgb[at], rgb[at + 1], rgb[at + 2]);
  return indices;
}

/** Maps pixels to the palette with error diffusion, in alternating directions. */
function ditheredIndices(
  { rgb, clear }: FlatPixels,
  width: number,
  height: number,
  palette: readonly PaletteColor[],
  strength: number,
): Uint8Array {
  const nearest = nearestColor(palette);
  const indices = new Uint8Array(clear.length);
  // The errors of the current and the next row, with a margin of one pixel on both sides.
  let errors = new Float32Array(3 * (width + 2));
  let below = new Float32Array(3 * (width + 2));
  /** Distributes the error of a channel to the next pixel and to three pixels of the next row. */
  const spread = (at: number, ahead: number, error: number) => {
    const part = (error * strength) / 16;
    errors[at + ahead] += 7 * part;
    below[at - ahead] += 3 * part;
    below[at] += 5 * part;
    below[at + ahead] += part;
  };
  for (let row = 0; row < height; row++) {
    const step = row % 2 ? -1 : 1;
    for (let x = step > 0 ? 0 : width - 1; x >= 0 && x < width; x += step) {
      const pixel = row * width + x;
      if (clear[pixel]) continue;
      const [from, at] = [3 * pixel, 3 * (x + 1)];
      const r = toByte(rgb[from] + errors[at]);
      const g = toByte(rgb[from + 1] + errors[at + 1]);
      const b = toByte(rgb[from + 2] + errors[at + 2]);
      const index = nearest(r, g, b);
      indices[pixel] = index;
      const color = palette[index];
      spread(at, 3 * step, r - color[0]);
      spread(at + 1, 3 * step, g - color[1]);
      spread(at + 2, 3 * step, b - color[2]);
    }
    [errors, below] = [below, errors.fill(0)];
  }
  return indices;
}

const toByte = (value: number) => (value < 0 ? 0 : value > 255 ? 255 : Math.round(value));
