import { IDEAL_OVERPRINTS, type Overprints } from '../../engines/color/icc/overprints';
import type { InkColors } from './ink-colors';
import type { LutTexture } from './lut-texture';

type Three = readonly [number, number, number];

/** A spot plate: the darker the pixel, the more ink. */
export interface SpotLayer<Coverage> {
  /** The share of each RGB channel that the solid ink absorbs. */
  absorb: Three;
  show: boolean;
  coverage: Coverage;
}

/** Describes how an image is proofed. */
export interface ProofLook<Coverage = never> {
  /** `proof` looks up colors directly. `separations` looks up inks and simulates their print. */
  mode: 'proof' | 'separations';
  lut: LutTexture;
  /** The visible process plates, in the order of `PROCESS_INKS`. Defaults to all. */
  show?: readonly boolean[];
  /** The colors of overlapping solid inks. Defaults to ideal inks. */
  overprints?: Overprints;
  /** The dot gain at 50%. */
  gain?: number;
  /** The appearance of the four inks according to a profile. Replaces `overprints`, `gain` and `blackRel`. */
  profile?: InkColors | null;
  /** The darkest black of the press, which is shown as pure black. */
  blackRel?: Three;
  /** The index of a single plate to show in gray, or -1 to show all together. Spot plates start at 4. */
  single?: number;
  /**
   * Grayscale images of the process plates in the order of `PROCESS_INKS`: the darker, the more ink. Null for
   * hidden plates. If absent, the colors of the image are converted.
   */
  plates?: ProcessPlates<Coverage> | null;
  /** Only the first eight are used. */
  spots?: readonly SpotLayer<Coverage>[];
}

export type ProcessPlates<Coverage> = readonly (Coverage | null)[];

export const MOST_SPOTS = 8;

/** Returns the look with all defaults filled in. */
export function completeLook<Coverage>(look: ProofLook<Coverage>): Required<ProofLook<Coverage>> {
  return {
    mode: look.mode,
    lut: look.lut,
    show: look.show ?? [true, true, true, true],
    overprints: look.overprints ?? IDEAL_OVERPRINTS,
    profile: look.profile ?? null,
    gain: look.gain ?? 0,
    blackRel: look.blackRel ?? [0, 0, 0],
    single: look.single ?? -1,
    plates: look.plates ?? null,
    spots: (look.spots ?? []).slice(0, MOST_SPOTS),
  };
}
