import type { ColorTransform } from '../../engines/color/icc/color-transform';
import { type Overprints, overprintsOf } from '../../engines/color/icc/overprints';

/** What process inks look like by a profile: exact where `overprints` only come close. */
export interface InkColors {
  transform: ColorTransform;
  /** The same as a texture: for each amount of black a block of cyan, magenta and yellow, one behind the other. */
  readonly data: Uint8Array<ArrayBuffer>;
}

/** Points of cyan, magenta and yellow, and amounts of black: together as deep as every graphics card's textures reach. */
export const INK_POINTS = 17;
export const BLACK_LEVELS = 15;

const known = new WeakMap<ColorTransform, { profile: InkColors; overprints: Overprints; gain: number }>();

/** How a look says that inks are to be shown by a conversion from ink to the screen. */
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
