import { unit } from './color-math';

export type ProcessInk = 'c' | 'm' | 'y' | 'k';

/** The order of plates, ink tables and CMYK values. */
export const PROCESS_INKS: readonly ProcessInk[] = ['c', 'm', 'y', 'k'];

export const PROCESS_INK_NAMES: Readonly<Record<ProcessInk, string>> = {
  c: 'Cyan',
  m: 'Magenta',
  y: 'Yellow',
  k: 'Black',
};

/**
 * Smaller shares of ink are invisible and count as none. Otherwise, such traces would remove the ink below
 * overprinting artwork.
 */
export const LEAST_INK = 0.005;

/** The darkness from 0 to 1 above which black ink replaces the other three. */
export const BLACK_GENERATION = { none: 2, light: 0.45, medium: 0.2, heavy: 0, max: -1 };

/** Overlapping inks, in the order of `PROCESS_INKS`. */
export type Overprint = ('cm' | 'cy' | 'my' | 'cmy') | ('ck' | 'mk' | 'yk' | 'cmk' | 'cyk' | 'myk' | 'cmyk');

/** A simulated printing condition. Colors are in the format `#rrggbb`. */
export interface PressModel {
  label: string;
  paper: string;
  /** The colors of solid inks on this paper. */
  inks: Readonly<Record<ProcessInk, string>>;
  /** The colors of overlapping solid inks. Missing combinations are black. */
  overprints: Readonly<Partial<Record<Overprint, string>>>;
  /**
   * The dot gain at 50%, relative to the middle between paper and ink on screen. Negative if the dot is
   * lighter.
   */
  gain: number;
  /** The total ink limit in percent. */
  til: number;
  /** The maximum coverage of black ink, from 0 to 1. */
  kmax: number;
  bg: keyof typeof BLACK_GENERATION;
}

/** In menu order. */
export const PRESS_MODELS: Readonly<Record<string, PressModel>> = {
  coatedWeb: {
    label: 'Coated Web Press (300% ink)',
    paper: '#fbfbf8',
    inks: { c: '#0098da', m: '#e5097f', y: '#fde800', k: '#252223' },
    overprints: {
      cm: '#2e3092',
      cy: '#009b4f',
      my: '#e5272c',
      cmy: '#3b3b3b',
      ck: '#08212a',
      mk: '#2b1219',
      yk: '#272712',
      cmk: '#1a121e',
      cyk: '#082318',
      myk: '#271512',
      cmyk: '#171616',
    },
    gain: -0.04,
    til: 300,
    kmax: 0.95,
    bg: 'medium',
  },
  coatedSheet: {
    label: 'Coated Sheetfed Press (340% ink)',
    paper: '#fdfdfb',
    inks: { c: '#009fe3', m: '#e6007e', y: '#ffed00', k: '#1d1b1b' },
    overprints: {
      cm: '#2e3092',
      cy: '#00984a',
      my: '#e42025',
      cmy: '#373737',
      ck: '#021a23',
      mk: '#220c13',
      yk: '#1e1f0e',
      cmk: '#140e16',
      cyk: '#051a12',
      myk: '#1d110d',
      cmyk: '#11100f',
    },
    gain: -0.06,
    til: 340,
    kmax: 0.98,
    bg: 'medium',
  },
  uncoated: {
    label: 'Uncoated Press (260% ink)',
    paper: '#f6f4ec',
    inks: { c: '#3a95c9', m: '#d4387e', y: '#f4dc33', k: '#3a3737' },
    overprints: {
      cm: '#4a538b',
      cy: '#1d8d59',
      my: '#d0474b',
      cmy: '#484b4b',
      ck: '#303338',
      mk: '#383030',
      yk: '#35362f',
      cmk: '#302c2e',
      cyk: '#2c302f',
      myk: '#35302d',
      cmyk: '#2c2b29',
    },
    gain: 0,
    til: 260,
    kmax: 0.92,
    bg: 'medium',
  },
  newsprint: {
    label: 'Newsprint (240% ink)',
    paper: '#ebe8de',
    inks: { c: '#4a8fba', m: '#c64a80', y: '#e9d548', k: '#45423f' },
    overprints: {
      cm: '#525a88',
      cy: '#44895f',
      my: '#c0534f',
      cmy: '#545555',
      ck: '#383f41',
      mk: '#43383a',
      yk: '#43403a',
      cmk: '#38363c',
      cyk: '#373f39',
      myk: '#413735',
      cmyk: '#363534',
    },
    gain: 0.05,
    til: 240,
    kmax: 0.9,
    bg: 'heavy',
  },
  basic: {
    label: 'Basic CMYK (ideal inks)',
    paper: '#ffffff',
    inks: { c: '#00ffff', m: '#ff00ff', y: '#ffff00', k: '#000000' },
    overprints: {
      cm: '#0000ff',
      cy: '#00ff00',
      my: '#ff0000',
    },
    gain: 0,
    til: 400,
    kmax: 1,
    bg: 'max',
  },
};

/** Returns a press model by key. Unknown keys return the coated web press. */
export function pressModelOf(press: string | PressModel): PressModel {
  if (typeof press !== 'string') return press;
  return Object.hasOwn(PRESS_MODELS, press) ? PRESS_MODELS[press] : PRESS_MODELS.coatedWeb;
}

/** Returns the printed area of a halftone dot, including a dot gain of `gain` at 50%. */
export function dotArea(coverage: number, gain: number): number {
  return unit(coverage + gain * 4 * coverage * (1 - coverage));
}

/** Returns the coverage that results in a printed area. The inverse of `dotArea`. */
export function dotCoverage(area: number, gain: number): number {
  const slope = 1 + 4 * gain;
  return gain ? (slope - Math.sqrt(Math.max(0, slope * slope - 16 * gain * area))) / (8 * gain) : area;
}
