import { keepLatest } from '../../../base/keep-latest';
import {
  buildTransform,
  type ColorTransform,
  chainKey,
  chainTransforms,
  type TransformOptions,
  transformKey,
} from '../icc/color-transform';
import type { ProfileModel } from '../icc/profile-model';
import { profileById, profileModelOf, resolveProfileId } from './profile-registry';

/** The maximum number of cached transforms. */
const MOST = 65;

/** Caches transforms. Stores null for failed ones, so that an invalid profile isn't tried for every color. */
class TransformCache {
  private readonly made = new Map<string, ColorTransform | null>();

  get(key: string, build: () => ColorTransform): ColorTransform | null {
    const known = this.made.get(key);
    if (known !== undefined) return known;
    let transform: ColorTransform | null = null;
    try {
      transform = build();
    } catch {
      // One of the profiles doesn't support its direction.
    }
    return keepLatest(this.made, key, transform, MOST);
  }
}

const transforms = new TransformCache();
const chains = new TransformCache();

/** Returns the transform between two profiles, given as ids or models, or null if there is none. */
export function colorTransform(
  source: string | ProfileModel,
  destination: string | ProfileModel,
  options: TransformOptions = {},
): ColorTransform | null {
  const from = typeof source === 'string' ? profileModelOf(source) : source;
  const to = typeof destination === 'string' ? profileModelOf(destination) : destination;
  if (!from || !to) return null;
  return transforms.get(transformKey(from, to, options), () => buildTransform(from, to, options));
}

/**
 * Returns the conversion of inks between two presses, or null if there is none. Pure black stays pure, since
 * small type in four inks would show any misregistration.
 */
export function pressConversion(
  source: string,
  destination: string,
  options: TransformOptions = {},
): Pick<ColorTransform, 'convert'> | null {
  const transform = colorTransform(source, destination, options);
  return (
    transform && {
      convert: values =>
        values[0] || values[1] || values[2] ? transform.convert(values) : [0, 0, 0, values[3]],
    }
  );
}

export interface ProofOptions extends TransformOptions {
  /** Whether to simulate the color of the paper. */
  paper?: boolean;
  /** Whether to simulate the darkness of black ink. */
  black?: boolean;
  /** Whether color values are passed to the device without conversion. Only for RGB devices. */
  preserve?: boolean;
}

/** Returns the conversion from a device's colors to the screen. */
export function shownTransform(
  device: string,
  { paper = false, black = false }: Pick<ProofOptions, 'paper' | 'black'> = {},
): ColorTransform | null {
  const isRgb = profileById(device)?.kind === 'RGB';
  return colorTransform(resolveProfileId(device, isRgb ? 'RGB' : 'CMYK'), 'srgb', {
    intent: paper && !isRgb ? 'absolute' : 'relative',
    bpc: !isRgb && !paper && !black,
  });
}

/** Returns the conversion that shows how colors look on another device, or null if there is none. */
export function proofTransform(
  source: string,
  device: string,
  { intent = 'relative', bpc = true, paper = false, black = false, preserve = false }: ProofOptions = {},
): ColorTransform | null {
  const isRgb = profileById(device)?.kind === 'RGB';
  const id = resolveProfileId(device, isRgb ? 'RGB' : 'CMYK');
  const back = shownTransform(device, { paper, black });
  if (isRgb && preserve) return back;
  const there = colorTransform(source, id, { intent, bpc });
  if (!there || !back) return null;
  // Cached as a whole, since its lookup table takes long to compute.
  return chains.get(chainKey(there, back), () => chainTransforms(there, back));
}
