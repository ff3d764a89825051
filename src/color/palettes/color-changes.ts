import { clamp } from '../../base/numbers';
import { colorConverter, grayToRgb, hexToHsv, hexToRgb, hsvToHex, rgbToHex } from '../../paint/model/color';

/** What becomes of a colour; artwork keeps those that come back unchanged. */
export type ColorChange = (hex: string) => string;

/** The grey that looks as bright. */
export function grayscaleColor(hex: string): string {
  const gray = luma(hex);
  return rgbToHex({ r: gray, g: gray, b: gray });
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

export function adjustColor(hex: string, balance: ColorBalance): string {
  const rgb = hexToRgb(hex);
  if (balance.mode === 'rgb') {
    const moved = (channel: number, percent: number) => channel + (percent / 100) * 255;
    return rgbToHex({
      r: moved(rgb.r, balance.r),
      g: moved(rgb.g, balance.g),
      b: moved(rgb.b, balance.b),
    });
  }
  const ink = (percent: number) => clamp(percent, 0, 100);
  if (balance.mode === 'cmyk') {
    const { c, m, y, k } = colorConverter.toCmyk(rgb);
    const mixed = {
      c: ink(c + balance.c),
      m: ink(m + balance.m),
      y: ink(y + balance.y),
      k: ink(k + balance.k),
    };
    return rgbToHex(colorConverter.toRgb(mixed));
  }
  const isGray = Math.abs(rgb.r - rgb.g) <= 1 && Math.abs(rgb.g - rgb.b) <= 1;
  if (!isGray && !balance.convert) return hex;
  return rgbToHex(grayToRgb(ink(100 - (luma(hex) / 255) * 100 + balance.gray)));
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
export function colorMapper(map: ReadonlyMap<string, string>, shift?: HsbShift): ColorChange {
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
