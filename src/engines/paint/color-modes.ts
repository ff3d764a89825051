import { clamp } from '../../base/numbers';
import { type ChosenColor, colorOfBlack, colorOfInks, hexOfInks, isBlackInk } from './chosen-color';
import {
  colorConverter,
  grayToRgb,
  hexToHsv,
  hexToRgb,
  hsvToHex,
  rgbToGray,
  rgbToHex,
  webSafeColor,
} from './color';

export type ColorModeId = 'gray' | 'rgb' | 'hsb' | 'cmyk' | 'web';

/** A component of a color model. */
export interface ColorChannel {
  key: string;
  label: string;
  min: number;
  max: number;
  step: number;
  unit: string;
  /** Shown as two hex digits. */
  hex?: boolean;
}

/** A color model. Values aren't rounded, so that converting back and forth changes nothing. */
export interface ColorMode {
  id: ColorModeId;
  label: string;
  channels: readonly ColorChannel[];
  from(hex: string): number[];
  to(values: readonly number[]): string;
}

const percent = (key: string, label: string): ColorChannel => ({
  key,
  label,
  min: 0,
  max: 100,
  step: 1,
  unit: '%',
});
const byte = (key: string, label: string, web = false): ColorChannel => ({
  key,
  label,
  min: 0,
  max: 255,
  step: web ? 51 : 1,
  unit: '',
  ...(web && { hex: true }),
});
const ink = (value: number): number => clamp(value, 0, 100);

const rgbValues = (hex: string): number[] => {
  const { r, g, b } = hexToRgb(hex);
  return [r, g, b];
};
const rgbHex = ([r, g, b]: readonly number[]): string => rgbToHex({ r, g, b });

/** The order in menus. */
export const COLOR_MODE_ORDER: readonly ColorModeId[] = ['gray', 'rgb', 'hsb', 'cmyk', 'web'];

export const COLOR_MODES: Readonly<Record<ColorModeId, ColorMode>> = {
  gray: {
    id: 'gray',
    label: 'Grayscale',
    channels: [percent('k', 'K')],
    from: hex => [rgbToGray(hexToRgb(hex))],
    to: ([k]) => rgbToHex(grayToRgb(ink(k))),
  },
  rgb: {
    id: 'rgb',
    label: 'RGB',
    channels: [byte('r', 'R'), byte('g', 'G'), byte('b', 'B')],
    from: rgbValues,
    to: rgbHex,
  },
  hsb: {
    id: 'hsb',
    label: 'HSB',
    channels: [
      { key: 'h', label: 'H', min: 0, max: 360, step: 1, unit: '°' },
      percent('s', 'S'),
      percent('v', 'B'),
    ],
    from: hex => {
      const { h, s, v } = hexToHsv(hex);
      return [h, s, v];
    },
    to: ([h, s, v]) => hsvToHex(clamp(h, 0, 360), s, v),
  },
  cmyk: {
    id: 'cmyk',
    label: 'CMYK',
    channels: [percent('c', 'C'), percent('m', 'M'), percent('y', 'Y'), percent('k', 'K')],
    from: hex => {
      const { c, m, y, k } = colorConverter.toCmyk(hexToRgb(hex));
      return [c, m, y, k];
    },
    to: ([c, m, y, k]) => hexOfInks({ c: ink(c), m: ink(m), y: ink(y), k: ink(k) }),
  },
  web: {
    id: 'web',
    label: 'Web Safe RGB',
    channels: [byte('r', 'R', true), byte('g', 'G', true), byte('b', 'B', true)],
    from: hex => rgbValues(webSafeColor(hex)),
    to: values => webSafeColor(rgbHex(values)),
  },
};

/** Returns a color in the values of a model. For CMYK, these are its original inks, if known. */
export function channelValues(mode: ColorModeId, { color, cmyk }: ChosenColor): number[] {
  if (mode === 'cmyk' && cmyk) return [cmyk.c, cmyk.m, cmyk.y, cmyk.k];
  return mode === 'gray' && isBlackInk(cmyk) ? [cmyk.k] : COLOR_MODES[mode].from(color);
}

/** Creates a color from the values of a model. */
export function colorOfValues(mode: ColorModeId, values: readonly number[]): ChosenColor {
  if (mode === 'gray' && colorConverter.isForPress?.()) return colorOfBlack(values[0]);
  if (mode !== 'cmyk') return { color: COLOR_MODES[mode].to(values) };
  const [c, m, y, k] = values;
  return colorOfInks({ c, m, y, k });
}

export function isColorMode(id: unknown): id is ColorModeId {
  return COLOR_MODE_ORDER.includes(id as ColorModeId);
}

/** Formats a channel's value for its field. */
export function formatChannel({ hex }: ColorChannel, value: number): string {
  const whole = Math.round(value);
  return hex ? whole.toString(16).toUpperCase().padStart(2, '0') : String(whole);
}

/** Parses a channel's value and limits it to its range and steps. Returns null if it isn't a number. */
export function parseChannel({ hex, min, max, step }: ColorChannel, text: string): number | null {
  const typed = text.trim().replace(/[%°]$/, '').trim();
  const value = Number(hex && typed ? `0x${typed}` : typed);
  if (!Number.isFinite(value)) return null;
  const inRange = clamp(value, min, max);
  return step > 1 ? Math.round(inRange / step) * step : inRange;
}

export function isWebSafe(hex: string): boolean {
  return webSafeColor(hex) === hex.toLowerCase();
}

/** A color at a position on a slider's track, in whole percent. */
export interface RampColor {
  color: string;
  at: number;
}

/** Returns the colors along a channel's slider while the other channels stay the same. */
export function sliderRamp(modeId: ColorModeId, values: readonly number[], index: number): RampColor[] {
  const samples = rampSamples(modeId, index);
  const { channels, to } = COLOR_MODES[modeId];
  const { min, max } = channels[index];
  return Array.from({ length: samples }, (_, i) => {
    const p = samples > 1 ? i / (samples - 1) : 0;
    return { color: to(values.with(index, min + (max - min) * p)), at: Math.round(p * 100) };
  });
}

/**
 * Number of samples per slider. RGB colors are linear along their channels, but other models need more
 * samples.
 */
function rampSamples(modeId: ColorModeId, index: number): number {
  if (modeId === 'hsb' && index === 0) return 13;
  return modeId === 'rgb' || modeId === 'web' ? 2 : 7;
}

/**
 * Returns a color of the spectrum bar: hue from left to right, and white, pure color, and black from top to
 * bottom.
 */
export function spectrumColor(x: number, y: number): string {
  const hue = 360 * clamp(x, 0, 1);
  const down = clamp(y, 0, 1);
  return down <= 0.5 ? hsvToHex(hue, 200 * down, 100) : hsvToHex(hue, 100, (1 - (down - 0.5) / 0.5) * 100);
}
