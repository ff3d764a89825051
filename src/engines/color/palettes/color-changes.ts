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
 * What becomes of a colour, by its hex text and the inks that it was mixed of; artwork keeps those that come back
 * unchanged.
 */
export type ColorChange = (hex: string, inks?: Cmyk) => string | ChosenColor;

/** The grey that looks as bright. */
export function grayscaleColor(hex: string): string {
  const gray = luma(hex);
  return rgbToHex({ r: gray, g: gray, b: gray });
}

/** The same as it is printed: in documents for a press with black ink alone. */
export function grayInk(hex: string, inks?: Cmyk): ChosenColor {
  return isBlackInk(inks) ? { color: hex, mode: 'cmyk', cmyk: inks } : grayOf(luma(hex));
}

/** Takes the channels apart from the grey of the colour, or towards it: -100 is that grey, 100 twice as far away. */
export function saturateColor(hex: string, amount: number): string {
  const gray = luma(hex);
  const factor = 1 + clamp(amount, -100, 100) / 100;
  const { r, g, b } = hexToRgb(hex);
  const moved = (channel: number) => gray + (channel - gray) * factor;
  return rgbToHex({ r: moved(r), g: moved(g), b: moved(b) });
}

/** By how many percent each channel of a colour model changes. */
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
  /** In greyscale, other colours become grey; without it they stay. */
  convert: boolean;
}

/** The colour with other channels; only what the balance says is added to what it has. */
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

/** Degrees of hue, and points of saturation and brightness, that are added to a colour. */
export interface HsbShift {
  h: number;
  s: number;
  b: number;
}

export function shiftHsb(hex: string, { h, s, b }: HsbShift): string {
  const color = hexToHsv(hex);
  return hsvToHex(color.h + h, color.s + s, color.v + b);
}

/** The new colour that a map has for each colour in lower case, shifted. */
export function colorMapper(map: ReadonlyMap<string, string>, shift?: HsbShift): (hex: string) => string {
  const shifts = !!shift && !!(shift.h || shift.s || shift.b);
  return hex => {
    const color = map.get(hex.toLowerCase()) ?? hex;
    return shifts ? shiftHsb(color, shift) : color;
  };
}

/** Colours that are left alone. */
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

/** The same hue, with saturation and brightness drawn by lot. */
export function randomSaturationBrightness(hex: string, random: () => number = Math.random): string {
  return hsvToHex(hexToHsv(hex).h, 15 + 85 * random(), 25 + 75 * random());
}

function luma(hex: string): number {
  const { r, g, b } = hexToRgb(hex);
  return 0.299 * r + 0.587 * g + 0.114 * b;
}
