import { clamp } from '../../base/numbers';
import { type Overprints, overprintsOf } from '../../engines/color/icc/overprints';
import { pressStateOf } from '../../engines/color/icc/press-inks';
import type { Three } from '../../engines/color/icc/solve-inks';
import {
  profileById,
  profileDisplayName,
  profileModelOf,
  resolveProfileId,
} from '../../engines/color/profiles/profile-registry';
import { colorTransform } from '../../engines/color/profiles/profile-transforms';

/** The appearance of printed process inks. Colors are RGB values from 0 to 1. */
export interface InkModel {
  /** The id of the profile. */
  id: string;
  label: string;
  /** The colors of solid inks, in the order of `PROCESS_INKS`. */
  inks: readonly Three[];
  /** The colors of overlapping solid inks. */
  overprints: Overprints;
  /** The dot gain at 50%. */
  gain: number;
  /** The darkest black of the press. */
  blackRel: Three;
  /** The total ink limit in percent. */
  til: number;
}

const models = new Map<string, InkModel>();

/** Returns the inks of a CMYK profile. Cached by profile. */
export function inkModelOf(profile: string): InkModel {
  const id = resolveProfileId(profile, 'CMYK');
  let model = models.get(id);
  if (!model) {
    const { press } = profileById(id) ?? {};
    const inks = press ? pressInkModel(press) : measuredInks(id);
    models.set(id, (model = { ...inks, id, label: profileDisplayName(id) }));
  }
  return model;
}

type Described = Omit<InkModel, 'id' | 'label'>;

function pressInkModel(press: string): Described {
  const { inks, overprints, blackRel, model } = pressStateOf(press);
  return { inks, overprints, blackRel, gain: model.gain, til: model.til };
}

const MOST_GAIN = 0.4;

/** Derives the appearance of inks from the conversions of a profile. */
function measuredInks(id: string): Described {
  const look = colorTransform(id, 'srgb', { intent: 'relative' });
  const rgbOf = (cmyk: readonly number[]) => (look?.convert(cmyk) ?? [0, 0, 0]) as Three;
  const only = (ink: number, amount: number) => [0, 1, 2, 3].map(each => (each === ink ? amount : 0));
  const inks = [0, 1, 2, 3].map(ink => rgbOf(only(ink, 1)));
  const gains = inks.map((solid, ink) => {
    const channel = solid.indexOf(Math.min(...solid));
    const gain = (1 - rgbOf(only(ink, 0.5))[channel]) / Math.max(0.001, 1 - solid[channel]) - 0.5;
    return clamp(gain, -MOST_GAIN, MOST_GAIN);
  });
  const model = profileModelOf(id);
  const back = model?.fromPcs('relative') ?? model?.fromPcs('perceptual');
  const richBlack = back?.([0, 0, 0]) ?? [1, 1, 1, 1];
  return {
    inks,
    overprints: overprintsOf(rgbOf),
    gain: gains.reduce((sum, gain) => sum + gain, 0) / 4,
    blackRel: rgbOf(richBlack),
    til: Math.round(richBlack.reduce((sum, ink) => sum + ink, 0) * 100),
  };
}
