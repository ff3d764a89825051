import { D50_WHITE } from './color-math';
import type { Triple } from './matrix3';
import type { ProfileModel, RenderingIntent } from './profile-model';

const NO_BLACK: Triple = [0, 0, 0];

/** The black that perceptual tables of version 4 aim at, whatever the device. */
const PERCEPTUAL_BLACK: Triple = [0.00336, 0.0034731, 0.00287];

/**
 * XYZ of the darkest that a device shows, as a neutral colour. As a source it may hold more ink than it ever gets as a
 * destination, and the darkest of that has to stay visible.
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

/** What a press is given for black; no ink profile is asked for more, unless `allInks` says so. */
function darkestColor(model: ProfileModel, intent: RenderingIntent, allInks: boolean): number[] | undefined {
  const { colorSpace, channels } = model;
  if (colorSpace === 'Lab ' || colorSpace === 'XYZ ') return undefined;
  if (channels <= 3 && colorSpace !== 'CMY ') return Array(channels).fill(0);
  // Relative tables may answer black with less ink than the press can print; perceptual ones are made to reach it.
  const fromPcs = allInks ? undefined : model.fromPcs(intent === 'relative' ? 'perceptual' : intent);
  return fromPcs ? fromPcs(model.version < 4 ? NO_BLACK : PERCEPTUAL_BLACK) : Array(channels).fill(1);
}

/**
 * Black point compensation: maps the black of one device to that of another and leaves white where it is. Undefined
 * where the two are the same.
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
