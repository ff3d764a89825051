import { makeBooleans, numberWithin, overlay } from '../../base/setting-values';

/** Settings for converting transparent artwork to opaque artwork. */
export interface FlattenerPreset {
  /** From 0 (rasterize everything affected) to 100 (keep as many vector shapes as possible). */
  balance: number;
  /** Resolution of rasterized line art and text. */
  lineArtPpi: number;
  /** Resolution of rasterized gradients and meshes. */
  gradientPpi: number;
  textToOutlines: boolean;
  strokesToOutlines: boolean;
  /** Clips raster images to the artwork's outlines instead of boxes. */
  clipComplex: boolean;
  antialias: boolean;
}

export const DEFAULT_FLATTENER_PRESET: Readonly<FlattenerPreset> = Object.freeze({
  balance: 75,
  lineArtPpi: 300,
  gradientPpi: 150,
  textToOutlines: false,
  strokesToOutlines: true,
  clipComplex: true,
  antialias: true,
});

type Measure = 'balance' | 'lineArtPpi' | 'gradientPpi';

export const FLATTENER_RANGES: Readonly<Record<Measure, readonly [least: number, most: number]>> = {
  balance: [0, 100],
  lineArtPpi: [72, 9600],
  gradientPpi: [72, 2400],
};

/** Completes and validates a preset. Older versions stored `lineArtPpi` as `resolution`. */
export function normalizeFlattenerPreset(given: object = {}): FlattenerPreset {
  const usual = DEFAULT_FLATTENER_PRESET;
  const { resolution } = given as { resolution?: unknown };
  const preset = overlay<FlattenerPreset>(usual, { lineArtPpi: resolution, ...given });
  for (const key of Object.keys(FLATTENER_RANGES) as Measure[]) {
    const [least, most] = FLATTENER_RANGES[key];
    preset[key] = Math.round(numberWithin(preset[key], least, most, usual[key]));
  }
  makeBooleans(preset, ['textToOutlines', 'strokesToOutlines', 'clipComplex', 'antialias']);
  return preset;
}
