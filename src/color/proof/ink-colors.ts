import type { ColorTransform } from '../../engines/color/icc/color-transform';
import { type Overprints, overprintsOf } from '../../engines/color/icc/overprints';

/** The exact appearance of process inks according to a profile. `overprints` only approximates it. */
export interface InkColors {
  transform: ColorTransform;
  /**
   * A 3D texture of the inks: a block of cyan, magenta and yellow for each level of black, stacked in depth.
   */
  readonly data: Uint8Array<ArrayBuffer>;
}

/**
 * The sample points of cyan, magenta and yellow, and the levels of black. Their product must not exceed the
 * texture depth that all GPUs support.
 */
export const INK_POINTS = 17;
export const BLACK_LEVELS = 15;

const known = new WeakMap<ColorTransform, { profile: InkColors; overprints: Overprints; gain: number }>();

/** Returns the fields of a proof look that show inks with a conversion from CMYK to RGB. */
export function looksByProfile(transform: ColorTransform) {
  let look = known.get(transform);
  if (!look) {
    let data: InkColors['data'] | undefined;
    const profile: InkColors = {
      transform,
      get data() {
        return (data ??= textureOf(transform));
      },
    };
    known.set(transform, (look = { profile, overprints: overprintsOf(transform.convert), gain: 0 }));
  }
  return look;
}

function textureOf({ fast }: ColorTransform): InkColors['data'] {
  const data = new Uint8Array(4 * BLACK_LEVELS * INK_POINTS ** 3).fill(255);
  const color = [0, 0, 0];
  const last = INK_POINTS - 1;
  let at = 0;
  for (let k = 0; k < BLACK_LEVELS; k++)
    for (let y = 0; y <= last; y++)
      for (let m = 0; m <= last; m++)
        for (let c = 0; c <= last; c++, at += 4) {
          fast([c / last, m / last, y / last, k / (BLACK_LEVELS - 1)], color);
          for (let t = 0; t < 3; t++) data[at + t] = Math.round(255 * color[t]);
        }
  return data;
}
