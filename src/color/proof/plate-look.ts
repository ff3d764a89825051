import { IDEAL_OVERPRINTS, type Overprints } from '../../engines/color/icc/overprints';
import type { InkColors } from './ink-colors';
import type { LutTexture } from './lut-texture';

type Three = readonly [number, number, number];

/** A picture of what a spot ink's plate prints: the darker, the more ink. */
export interface SpotLayer<Coverage> {
  /** How much of each channel the solid ink takes away. */
  absorb: Three;
  show: boolean;
  coverage: Coverage;
}

/** How a picture is shown as it would be printed. */
export interface ProofLook<Coverage = never> {
  /** Colours looked up as they are, or ink looked up and printed. */
  mode: 'proof' | 'separations';
  lut: LutTexture;
  /** The process plates that are printed, in the order of `PROCESS_INKS`; absent means all. */
  show?: readonly boolean[];
  /** What the solid inks look like over each other; ideal ones by default. */
  overprints?: Overprints;
  /** By how much a dot of 50 % grows. */
  gain?: number;
  /** What the four inks look like by a profile, in place of `overprints`, `gain` and `blackRel`. */
  profile?: InkColors | null;
  /** The press's darkest black, which shows as black. */
  blackRel?: Three;
  /** The one plate that is shown in gray, the spot plates counted from 4 on; -1 for a print. */
  single?: number;
  /**
   * What each process ink prints, in the order of `PROCESS_INKS`, as gray pictures that are the darker the more ink; null for
   * one that isn't shown. Absent means that the colours of the picture are looked up.
   */
  plates?: ProcessPlates<Coverage> | null;
  /** Those beyond the eighth take no part. */
  spots?: readonly SpotLayer<Coverage>[];
}

export type ProcessPlates<Coverage> = readonly (Coverage | null)[];

export const MOST_SPOTS = 8;

/** The look with nothing left open. */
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
