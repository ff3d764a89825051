import { clamp } from '../../../base/numbers';
import type { Cmyk } from '../../../core/document/paint-types';
import {
  type ChosenColor,
  chosenColor,
  colorOfBlack,
  colorOfInks,
  grayOf,
  isBlackInk,
} from '../../paint/chosen-color';
import { colorConverter, grayToRgb, hexToHsv, hexToRgb, hsvToHex, rgbToHex } from '../../paint/color';

/**
 * Returns the new value of a color, given as hex text with optional inks. Colors that are returned unchanged
 * are kept in the artwork.
 */
export type ColorChange = (hex: string, inks?: Cmyk) => string | ChosenColor;

/** Returns the gray with the same brightness. */
export function grayscaleColor(hex: string): string {
  const gray = luma(hex);
  return rgbToHex({ r: gray, g: gray, b: gray });
}

/** Like `grayscaleColor`, for print documents: uses black ink only. */
export function grayInk(hex: string, inks?: Cmyk): ChosenColor {
  return isBlackInk(inks) ? { color: hex, mode: 'cmyk', cmyk: inks } : grayOf(luma(hex));
}

/** Changes the saturation of a color. -100 results in gray, 100 doubles the distance from gray. */
export function saturateColor(hex: string, amount: number): string {
  const gray = luma(hex);
  const factor = 1 + clamp(amount, -100, 100) / 100;
  const { r, g, b } = hexToRgb(hex);
  const moved = (channel: number) => gray + (channel - gray) * factor;
  return rgbToHex({ r: moved(r), g: moved(g), b: moved(b) });
}

/** The change of each channel in percent. */
export interface ColorBalance {
  mode: 'rgb' | 'cmyk' | 'grayscale';
  r: number;
  g: number;
  b: number;
  c: number;
  m: number;
  y: number;
  k: number;
  gray: number;
  /** Whether colors are converted to gray in grayscale mode. Otherwise only grays are adjusted. */
  convert: boolean;
}

/** Returns a color with adjusted channels. Unchanged channels keep their exact values. */
export function adjustColor(hex: string, balance: ColorBalance, inks?: Cmyk): ChosenColor {
  const unchanged = chosenColor({ color: hex, cmyk: inks });
  const rgb = hexToRgb(hex);
  const ink = (percent: number) => clamp(percent, 0, 100);
  if (balance.mode === 'rgb') {
    const moved = (channel: number, percent: number) => channel + (percent / 100) * 255;
    const { r, g, b } = balance;
    if (!r && !g && !b) return unchanged;
    return { color: rgbToHex({ r: moved(rgb.r, r), g: moved(rgb.g, g), b: moved(rgb.b, b) }) };
  }
  if (balance.mode === 'cmyk') {
    if (!balance.c && !balance.m && !balance.y && !balance.k) return unchanged;
    const own = inks ?? colorConverter.toCmyk(rgb);
    const mixed = {
      c: ink(own.c + balance.c),
      m: ink(own.m + balance.m),
      y: ink(own.y + balance.y),
      k: ink(own.k + balance.k),
    };
    return inks ? colorOfInks(mixed) : { color: rgbToHex(colorConverter.toRgb(mixed)) };
  }
  const isGray = Math.abs(rgb.r - rgb.g) <= 1 && Math.abs(rgb.g - rgb.b) <= 1;
  if (!isGray && !balance.convert) return unchanged;
  const gray = grayInk(hex, inks);
  if (!balance.gray) return gray;
  if (gray.cmyk) return colorOfBlack(ink(gray.cmyk.k + balance.gray));
  return { color: rgbToHex(grayToRgb(ink(100 - (luma(hex) / 255) * 100 + balance.gray))) };
}

/** Changes of hue (in degrees), saturation and brightness (in percentage points). */
export interface HsbShift {
  h: number;
  s: number;
  b: number;
}

export function shiftHsb(hex: string, { h, s, b }: HsbShift): string {
  const color = hexToHsv(hex);
  return hsvToHex(color.h + h, color.s + s, color.v + b);
}

/** Returns a function that replaces colors by a map and then shifts them. Keys of the map are lowercase. */
export function colorMapper(map: ReadonlyMap<string, string>, shift?: HsbShift): (hex: string) => string {
  const shifts = !!shift && !!(shift.h || shift.s || shift.b);
  return hex => {
    const color = map.get(hex.toLowerCase()) ?? hex;
    return shifts ? shiftHsb(color, shift) : color;
  };
}

/** Colors that are not changed. */
export interface PreservedColors {
  white: boolean;
  black: boolean;
  grays: boolean;
}

export function isPreservedColor(hex: string, { white, black, grays }: PreservedColors): boolean {
  const { r, g, b } = hexToRgb(hex);
  const isWhite = Math.min(r, g, b) > 251;
  const isBlack = Math.max(r, g, b) < 4;
  const isGray = Math.abs(r - g) < 3 && Math.abs(g - b) < 3 && r <= 251 && r >= 4;
  return (white && isWhite) || (black && isBlack) || (grays && isGray);
}

/** Returns a color with the same hue and random saturation and brightness. */
export function randomSaturationBrightness(hex: string): string {
  return hsvToHex(hexToHsv(hex).h, 15 + 85 * Math.random(), 25 + 75 * Math.random());
}

function luma(hex: string): number {
  const { r, g, b } = hexToRgb(hex);
  return 0.299 * r + 0.587 * g + 0.114 * b;
}
