import { makeBooleans, numberWithin, overlay } from '../../base/setting-values';

/** How transparent artwork becomes opaque for output that knows no transparency. */
export interface FlattenerPreset {
  /** From 0, which makes pictures of all that is affected, to 100, which keeps as many shapes as possible. */
  balance: number;
  /** Resolution of pictures of line art and text. */
  lineArtPpi: number;
  /** Resolution of pictures of gradients and meshes. */
  gradientPpi: number;
  textToOutlines: boolean;
  strokesToOutlines: boolean;
  /** Clips pictures to the outlines of the artwork instead of boxes. */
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

/** A complete preset of any values. What was stored earlier called the resolution of line art just that. */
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
