import { keepLatest } from '../../../base/keep-latest';
import {
  buildTransform,
  type ColorTransform,
  chainTransforms,
  type TransformOptions,
  transformKey,
} from '../icc/color-transform';
import type { ProfileModel } from '../icc/profile-model';
import { profileById, profileModelOf, resolveProfileId } from './profile-registry';

/** Beyond so many the oldest goes. */
const MOST = 65;

/** What was asked for, with null for what can't be built: a bad profile isn't tried with every colour. */
class TransformCache {
  private readonly made = new Map<string, ColorTransform | null>();

  get(key: string, build: () => ColorTransform): ColorTransform | null {
    const known = this.made.get(key);
    if (known !== undefined) return known;
    let transform: ColorTransform | null = null;
    try {
      transform = build();
    } catch {
      // One of the profiles lacks its direction.
    }
    return keepLatest(this.made, key, transform, MOST);
  }
}

const transforms = new TransformCache();
const chains = new TransformCache();

/** The conversion between two profiles, by id or as models; null when there is none. */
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
 * The inks of another press that look like those of the first; null when there is none. Black ink alone stays alone, since
 * small type in four inks shows every shift of the paper.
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
  /** Show the paper's tint. */
  paper?: boolean;
  /** Show how dark the press's black really is. */
  black?: boolean;
  /** Take the document's numbers for those of the device; only for RGB devices. */
  preserve?: boolean;
}

/** What the numbers of a device look like on screen. */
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

/** What colours of a profile look like on screen when a device shows or prints them; null without a way. */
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
  // Kept whole, since the grid of a proof takes long to compute.
  return chains.get(`${there.key}»${back.key}`, () => chainTransforms(there, back));
}
