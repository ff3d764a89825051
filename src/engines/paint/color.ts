import { clamp, wholeTurn } from '../../base/numbers';
import { decodeSrgb, encodeSrgb } from '../../base/srgb-curve';
import type { Cmyk } from '../../core/document/paint-types';

/** Red, green, and blue from 0 to 255. Only rounded when converted to hex text. */
export interface Rgb {
  r: number;
  g: number;
  b: number;
}

/** Hue in degrees, saturation and brightness from 0 to 100. */
export interface Hsv {
  h: number;
  s: number;
  v: number;
}

/** CIE L*a*b* under D65. Distances correspond to perceived differences. */
export interface Lab {
  l: number;
  a: number;
  b: number;
}

/**
 * Converts between screen colors and inks. Starts without a profile. Color management replaces these
 * functions, and they then use the profiles of the active document, so don't cache their results.
 */
export const colorConverter: {
  toCmyk(color: Rgb): Cmyk;
  /** The result isn't rounded. */
  toRgb(ink: Cmyk): Rgb;
  /** Returns the color that would be printed instead, or null if the color is printable. */
  gamut(color: Rgb): Rgb | null;
  /**
   * Faster versions of `toCmyk` and `toRgb` for images, which would take minutes otherwise. Missing if the
   * exact ones are fast enough. Returns a new object when the conversion has changed.
   */
  forPixels?(): PixelConverter;
  /** Whether the document is for print, so that grays are black ink alone. No if missing. */
  isForPress?(): boolean;
  /** Returns the screen colors of inks as a table for workers. */
  inkTable?(): Promise<InkTable | null>;
} = { toCmyk: rgbToCmyk, toRgb: cmykToRgb, gamut: () => null };

export interface PixelConverter {
  toCmyk(color: Rgb): Cmyk;
  toRgb(ink: Cmyk): Rgb;
}

/** Red, green, and blue from 0 to 1 on a regular grid of the four inks. Black varies fastest. */
export interface InkTable {
  /** Grid points per ink. */
  points: number;
  data: Float32Array;
}

/** Call this once per image. */
export const pixelConverter = (): PixelConverter => colorConverter.forPixels?.() ?? colorConverter;

/** Parses three or six hex digits, with or without `#`. Returns black for anything else. */
export function hexToRgb(text: string | null | undefined): Rgb {
  let digits = (text ?? '').trim().replace(/^#/, '');
  if (digits.length === 3 || digits.length === 4) digits = doubleDigits(digits.slice(0, 3));
  if (!/^[0-9a-f]{6}/i.test(digits)) return { r: 0, g: 0, b: 0 };
  const value = Number.parseInt(digits.slice(0, 6), 16);
  return { r: value >> 16, g: (value >> 8) & 255, b: value & 255 };
}

/** Returns red, green and blue from 0 to 1. */
export function hexToRgb01(text: string): [number, number, number] {
  const { r, g, b } = hexToRgb(text);
  return [r / 255, g / 255, b / 255];
}

/** Returns `#rrggbb` in lower case. Rounds and limits the channels. */
export function rgbToHex({ r, g, b }: Rgb): string {
  const value = 0x1000000 | (hexChannel(r) << 16) | (hexChannel(g) << 8) | hexChannel(b);
  return `#${value.toString(16).slice(1)}`;
}

/** Whether a text is a color with three or six hex digits. */
export function isHexColor(text: string): boolean {
  return /^#?([0-9a-f]{3}|[0-9a-f]{6})$/i.test(text.trim());
}

export function normalizeHex(text: string): string {
  return rgbToHex(hexToRgb(text));
}

export function rgbToHsv({ r, g, b }: Rgb): Hsv {
  const max = Math.max(r, g, b);
  const d = max - Math.min(r, g, b);
  let h = 0;
  if (d !== 0) {
    if (max === r) h = ((g - b) / d) % 6;
    else if (max === g) h = (b - r) / d + 2;
    else h = (r - g) / d + 4;
    h *= 60;
    if (h < 0) h += 360;
  }
  return { h, s: max === 0 ? 0 : (d / max) * 100, v: (max / 255) * 100 };
}

export function hsvToRgb({ h, s, v }: Hsv): Rgb {
  const sector = wholeTurn(h) / 60;
  const top = (v / 100) * 255;
  const chroma = top * (s / 100);
  const between = top - chroma + chroma * (1 - Math.abs((sector % 2) - 1));
  const low = top - chroma;
  if (sector < 1) return { r: top, g: between, b: low };
  if (sector < 2) return { r: between, g: top, b: low };
  if (sector < 3) return { r: low, g: top, b: between };
  if (sector < 4) return { r: low, g: between, b: top };
  if (sector < 5) return { r: between, g: low, b: top };
  return { r: top, g: low, b: between };
}

export function hexToHsv(hex: string): Hsv {
  return rgbToHsv(hexToRgb(hex));
}

/** Accepts any hue; saturation and brightness are limited to 0 to 100. */
export function hsvToHex(h: number, s: number, v: number): string {
  return rgbToHex(hsvToRgb({ h, s: clamp(s, 0, 100), v: clamp(v, 0, 100) }));
}

/** Converts to CMYK without a profile. Black replaces the gray component of the other inks. */
export function rgbToCmyk({ r, g, b }: Rgb): Cmyk {
  const max = Math.max(r, g, b);
  if (max <= 0) return { c: 0, m: 0, y: 0, k: 100 };
  return {
    c: ((max - r) / max) * 100,
    m: ((max - g) / max) * 100,
    y: ((max - b) / max) * 100,
    k: (1 - max / 255) * 100,
  };
}

/** Converts CMYK to a screen color without a profile. */
export function cmykToRgb({ c, m, y, k }: Cmyk): Rgb {
  const light = 255 * (1 - k / 100);
  return { r: light * (1 - c / 100), g: light * (1 - m / 100), b: light * (1 - y / 100) };
}

/** Returns the percentage of black ink that looks as dark as a color. */
export function rgbToGray({ r, g, b }: Rgb): number {
  return 100 - ((0.299 * r + 0.587 * g + 0.114 * b) / 255) * 100;
}

export function grayToRgb(ink: number): Rgb {
  const light = 255 * (1 - ink / 100);
  return { r: light, g: light, b: light };
}

/** Returns the nearest web-safe color, whose channels are multiples of 51. */
export function webSafeColor(hex: string): string {
  const { r, g, b } = hexToRgb(hex);
  return rgbToHex({ r: Math.round(r / 51) * 51, g: Math.round(g / 51) * 51, b: Math.round(b / 51) * 51 });
}

export function complementColor(hex: string): string {
  const { h, s, v } = hexToHsv(hex);
  return hsvToHex(h + 180, s, v);
}

export function invertColor(hex: string): string {
  const { r, g, b } = hexToRgb(hex);
  return rgbToHex({ r: 255 - r, g: 255 - g, b: 255 - b });
}

/** Interpolates between two colors. `t` outside 0 to 1 extrapolates up to the limits of the channels. */
export function mixColors(hexA: string, hexB: string, t: number): string {
  const a = hexToRgb(hexA);
  const b = hexToRgb(hexB);
  return rgbToHex({ r: a.r + (b.r - a.r) * t, g: a.g + (b.g - a.g) * t, b: a.b + (b.b - a.b) * t });
}

export function hexToLab(hex: string): Lab {
  const rgb = hexToRgb(hex);
  const r = decodeSrgb(rgb.r / 255);
  const g = decodeSrgb(rgb.g / 255);
  const b = decodeSrgb(rgb.b / 255);
  const x = labCurve((0.4124 * r + 0.3576 * g + 0.1805 * b) / 0.95047);
  const y = labCurve(0.2126 * r + 0.7152 * g + 0.0722 * b);
  const z = labCurve((0.0193 * r + 0.1192 * g + 0.9505 * b) / 1.08883);
  return { l: 116 * y - 16, a: 500 * (x - y), b: 200 * (y - z) };
}

/** Converts L*a*b* to the nearest screen color. */
export function labToHex({ l, a, b }: Lab): string {
  const fy = (l + 16) / 116;
  const x = 0.95047 * labCurveBack(fy + a / 500);
  const y = labCurveBack(fy);
  const z = 1.08883 * labCurveBack(fy - b / 200);
  return rgbToHex({
    r: 255 * encodeSrgb(3.2406 * x - 1.5372 * y - 0.4986 * z),
    g: 255 * encodeSrgb(-0.9689 * x + 1.8758 * y + 0.0415 * z),
    b: 255 * encodeSrgb(0.0557 * x - 0.204 * y + 1.057 * z),
  });
}

/** Returns the CIE76 difference of two colors. */
export function labDistance(a: Lab, b: Lab): number {
  return Math.sqrt((a.l - b.l) ** 2 + (a.a - b.a) ** 2 + (a.b - b.b) ** 2);
}

/**
 * Returns a function that finds the most similar color of a palette, in lower case. With an empty palette, it
 * returns the color unchanged.
 */
export function colorMatcher(palette: readonly string[]): (hex: string) => string {
  const entries = palette.map(entry => ({ hex: entry.toLowerCase(), lab: hexToLab(entry) }));
  return hex => {
    const lab = hexToLab(hex);
    let nearest = hex;
    let least = Number.POSITIVE_INFINITY;
    for (const entry of entries) {
      const d = labDistance(lab, entry.lab);
      if (d < least) {
        least = d;
        nearest = entry.hex;
      }
    }
    return nearest;
  };
}

/** Returns the most similar color of a palette in lower case, or `hex` if the palette is empty. */
export function nearestColor(hex: string, palette: readonly string[]): string {
  return colorMatcher(palette)(hex);
}

/**
 * Parses a CSS color. Returns null for `none`, `transparent`, and invalid text. Alpha isn't limited: 1 or
 * more is opaque, 0 or less invisible.
 */
export function parseCssColor(text: string | null | undefined): { hex: string; alpha: number } | null {
  const css = (text ?? '').trim().toLowerCase();
  if (css.startsWith('#')) return parseHashColor(css.slice(1));
  if (Object.hasOwn(NAMED_COLORS, css)) return { hex: NAMED_COLORS[css], alpha: 1 };
  const [, model, inside] = /^(rgb|hsl)a?\(([^()]*)\)$/.exec(css) ?? [];
  if (!model) return null;
  const [first, second, third, last = '1'] = inside.split(/[\s,/]+/).filter(Boolean);
  const alpha = cssNumber(last, 1);
  const color =
    model === 'rgb'
      ? { r: cssNumber(first, 255), g: cssNumber(second, 255), b: cssNumber(third, 255) }
      : hslToRgb(Number.parseFloat(first), percentShare(second), percentShare(third));
  if (![color.r, color.g, color.b, alpha].every(Number.isFinite)) return null;
  return { hex: rgbToHex(color), alpha };
}

/** The supported CSS color names. */
const NAMED_COLORS: Readonly<Record<string, string>> = {
  black: '#000000',
  white: '#ffffff',
  red: '#ff0000',
  green: '#008000',
  blue: '#0000ff',
  yellow: '#ffff00',
  cyan: '#00ffff',
  aqua: '#00ffff',
  magenta: '#ff00ff',
  fuchsia: '#ff00ff',
  gray: '#808080',
  grey: '#808080',
  silver: '#c0c0c0',
  maroon: '#800000',
  olive: '#808000',
  lime: '#00ff00',
  teal: '#008080',
  navy: '#000080',
  purple: '#800080',
  orange: '#ffa500',
  pink: '#ffc0cb',
  brown: '#a52a2a',
  gold: '#ffd700',
  indigo: '#4b0082',
  violet: '#ee82ee',
  coral: '#ff7f50',
  salmon: '#fa8072',
  tomato: '#ff6347',
  crimson: '#dc143c',
  khaki: '#f0e68c',
  beige: '#f5f5dc',
  ivory: '#fffff0',
  lavender: '#e6e6fa',
  turquoise: '#40e0d0',
  tan: '#d2b48c',
  chocolate: '#d2691e',
  darkgray: '#a9a9a9',
  darkgrey: '#a9a9a9',
  lightgray: '#d3d3d3',
  lightgrey: '#d3d3d3',
  darkblue: '#00008b',
  darkred: '#8b0000',
  darkgreen: '#006400',
  lightblue: '#add8e6',
  lightgreen: '#90ee90',
  steelblue: '#4682b4',
  skyblue: '#87ceeb',
  royalblue: '#4169e1',
  slategray: '#708090',
  dimgray: '#696969',
  whitesmoke: '#f5f5f5',
};

function parseHashColor(digits: string): { hex: string; alpha: number } | null {
  if (/^[0-9a-f]{8}$/.test(digits)) {
    return { hex: `#${digits.slice(0, 6)}`, alpha: Number.parseInt(digits.slice(6), 16) / 255 };
  }
  if (/^[0-9a-f]{4}$/.test(digits)) {
    return { hex: normalizeHex(digits), alpha: Number.parseInt(digits[3], 16) / 15 };
  }
  return isHexColor(`#${digits}`) ? { hex: normalizeHex(digits), alpha: 1 } : null;
}

/** Parses a number or a percentage of `whole`. Returns NaN for anything else. */
function cssNumber(text: string | undefined, whole: number): number {
  if (!text) return Number.NaN;
  return text.endsWith('%') ? (Number(text.slice(0, -1)) / 100) * whole : Number(text);
}

function percentShare(text: string): number {
  return clamp(Number.parseFloat(text) / 100, 0, 1);
}

function hslToRgb(h: number, s: number, l: number): Rgb {
  const v = l + s * Math.min(l, 1 - l);
  return hsvToRgb({ h, s: v === 0 ? 0 : 200 * (1 - l / v), v: v * 100 });
}

function hexChannel(value: number): number {
  return clamp(Math.round(value), 0, 255);
}

function doubleDigits(digits: string): string {
  return digits.replace(/./gs, '$&$&');
}

function labCurve(t: number): number {
  return t > 0.008856 ? Math.cbrt(t) : 7.787 * t + 16 / 116;
}

function labCurveBack(t: number): number {
  return t ** 3 > 0.008856 ? t ** 3 : (t - 16 / 116) / 7.787;
}
