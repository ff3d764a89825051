import { labToSrgb } from '../color/icc/color-math';
import { pixelConverter } from '../paint/color';
import type { Samples } from './samples';
import { COLOR_MODEL } from './tiff-directory';

export interface TiffColors {
  /** One of `COLOR_MODEL`. Others are read as RGB. */
  model: number;
  /** All red values, then all green ones, then all blue ones, from 0 to 65,535. */
  palette: readonly number[];
  /** The meaning of each value after the colors. 1 is an opacity with which the colors were multiplied. */
  extra: readonly number[];
}

type Color = [r: number, g: number, b: number];

/**
 * Converts values to RGBA pixels. Each pixel has `count` values; `full` is the value of full light or ink.
 */
export function tiffPixels(
  values: Samples,
  count: number,
  full: number,
  colors: TiffColors,
): Uint8ClampedArray<ArrayBuffer> {
  const { extra } = colors;
  const pixels = new Uint8ClampedArray((values.length / count) * 4);
  const colorOf = colorReader(values, count, full, colors);
  const alphaAt = extra.length ? count - extra.length : -1;
  const color: Color = [0, 0, 0];
  for (let from = 0, to = 0; to < pixels.length; from += count, to += 4) {
    colorOf(from, color);
    const alpha = alphaAt < 0 ? 1 : values[from + alphaAt] / full;
    const light = extra[0] === 1 && alpha > 0 && alpha < 1 ? 255 / alpha : 255;
    pixels[to] = color[0] * light;
    pixels[to + 1] = color[1] * light;
    pixels[to + 2] = color[2] * light;
    pixels[to + 3] = alpha * 255;
  }
  return pixels;
}

/** Returns a function that writes the color of the pixel whose values start at `at`, from 0 to 1. */
function colorReader(
  values: Samples,
  count: number,
  full: number,
  { model, palette }: TiffColors,
): (at: number, color: Color) => void {
  const gray = (value: number, color: Color) => {
    color[0] = color[1] = color[2] = value;
  };
  if (model === COLOR_MODEL.inverseGray) return (at, color) => gray(1 - values[at] / full, color);
  if (model === COLOR_MODEL.gray) return (at, color) => gray(values[at] / full, color);
  if (model === COLOR_MODEL.palette && palette.length) {
    const size = Math.floor(palette.length / 3);
    return (at, color) => {
      for (let k = 0; k < 3; k++) color[k] = (palette[k * size + values[at]] ?? 0) / 65_535;
    };
  }
  if (model === COLOR_MODEL.cmyk) {
    const ink = (at: number, k: number) => (k < count ? (values[at + k] / full) * 100 : 0);
    const { toRgb } = pixelConverter();
    return (at, color) => {
      const { r, g, b } = toRgb({
        c: ink(at, 0),
        m: ink(at, 1),
        y: ink(at, 2),
        k: ink(at, 3),
      });
      color[0] = r / 255;
      color[1] = g / 255;
      color[2] = b / 255;
    };
  }
  const second = count > 1 ? 1 : 0;
  const third = count > 2 ? 2 : 0;
  if (model === COLOR_MODEL.yCbCr)
    return (at, color) => {
      const light = values[at] / full;
      const blue = values[at + second] / full - 128 / 255;
      const red = values[at + third] / full - 128 / 255;
      color[0] = light + 1.402 * red;
      color[1] = light - 0.344136 * blue - 0.714136 * red;
      color[2] = light + 1.772 * blue;
    };
  if (model === COLOR_MODEL.signedLab || model === COLOR_MODEL.lab) {
    // With 16 bits, values are 256 times as large as with 8. `lab` adds 128, so that no number is negative.
    const unit = (full + 1) / 256;
    const tone = (value: number) =>
      model === COLOR_MODEL.lab ? value / unit - 128 : ((value / unit + 128) % 256) - 128;
    return (at, color) => {
      const light = (values[at] / full) * 100;
      const isGray = count < 3;
      const [r, g, b] = labToSrgb(
        light,
        isGray ? 0 : tone(values[at + 1]),
        isGray ? 0 : tone(values[at + 2]),
      );
      color[0] = r / 255;
      color[1] = g / 255;
      color[2] = b / 255;
    };
  }
  return (at, color) => {
    color[0] = values[at] / full;
    color[1] = values[at + second] / full;
    color[2] = values[at + third] / full;
  };
}
