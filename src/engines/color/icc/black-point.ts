import { D50_WHITE } from './color-math';
import type { Triple } from './matrix3';
import type { ProfileModel, RenderingIntent } from './profile-model';

const NO_BLACK: Triple = [0, 0, 0];

/** The black point of perceptual tables in version 4 profiles, for any device. */
const PERCEPTUAL_BLACK: Triple = [0.00336, 0.0034731, 0.00287];

/**
 * Returns the black point of a device as neutral XYZ. A source can contain more ink than conversions to it
 * ever produce, and its darkest colors must stay distinguishable.
 */
export function detectBlackPoint(
  model: ProfileModel,
  intent: RenderingIntent,
  { asSource = false } = {},
): Triple {
  if (intent === 'absolute') return NO_BLACK;
  if (model.blackPoint) return model.blackPoint(intent);
  if (model.version >= 4 && model.lutBased && intent !== 'relative') return PERCEPTUAL_BLACK;
  const toPcs = model.toPcs(intent);
  const darkest = darkestColor(model, intent, asSource && intent !== 'relative');
  if (!toPcs || !darkest) return NO_BLACK;
  const luminance = Math.min(Math.max(toPcs(darkest)[1], 0), 0.5);
  return D50_WHITE.map(white => white * luminance) as unknown as Triple;
}

/**
 * Returns the darkest color of a device. For inks, that is what the profile uses for black, or all inks at
 * full strength with `allInks`.
 */
function darkestColor(model: ProfileModel, intent: RenderingIntent, allInks: boolean): number[] | undefined {
  const { colorSpace, channels } = model;
  if (colorSpace === 'Lab ' || colorSpace === 'XYZ ') return undefined;
  if (channels <= 3 && colorSpace !== 'CMY ') return Array(channels).fill(0);
  // Relative tables can return black with less ink than the press allows. Perceptual ones use the full range.
  const fromPcs = allInks ? undefined : model.fromPcs(intent === 'relative' ? 'perceptual' : intent);
  return fromPcs ? fromPcs(model.version < 4 ? NO_BLACK : PERCEPTUAL_BLACK) : Array(channels).fill(1);
}

/**
 * Returns the black point compensation, which maps one black point to another and keeps white. Returns
 * undefined if both are the same.
 */
export function mapBlackPoint(from: Triple, to: Triple): ((xyz: ArrayLike<number>) => number[]) | undefined {
  if (Math.abs(from[1] - to[1]) < 1e-6) return undefined;
  const lines = D50_WHITE.map((white, i) => {
    const range = from[i] - white;
    if (Math.abs(range) < 1e-9) return { scale: 1, offset: 0 };
    return { scale: (to[i] - white) / range, offset: (-white * (to[i] - from[i])) / range };
  });
  return xyz => lines.map(({ scale, offset }, i) => scale * xyz[i] + offset);
}
