import { timeSlices } from '../../base/time-slices';
import { ClutSampling } from '../../engines/color/icc/clut';
import type { ColorTransform } from '../../engines/color/icc/color-transform';
import type { Press } from '../../engines/color/icc/press';
import type { SampleLut } from './separations-cpu';

/** Levels per channel. More make no visible difference. */
const LEVELS = 64;
/** Colors that are converted between two checks of the time. */
const PIECE = 1000;

interface Levels {
  sampling: ClutSampling;
  sample: SampleLut;
  /** Creates plates for the screen. */
  press: Press;
}

/** Caches the converted colors of each transform, for the rendering without a GPU. */
const made = new WeakMap<ColorTransform, Levels>();

function levelsOf(transform: ColorTransform): Levels {
  let levels = made.get(transform);
  if (!levels) {
    const { nIn, nOut, fast } = transform;
    const color = new Array<number>(nOut).fill(0);
    const sampling = new ClutSampling(LEVELS, nIn, nOut, values => fast(values, color) as number[]);
    const { data } = sampling.clut;
    const levelOf = (byte: number) => ((byte * (LEVELS - 1)) / 255 + 0.5) | 0;
    const sample: SampleLut = (r, g, b, out) => {
      const at = ((levelOf(r) * LEVELS + levelOf(g)) * LEVELS + levelOf(b)) * nOut;
      for (let i = 0; i < nOut; i++) out[i] = data[at + i];
    };
    const inks = new Array<number>(nOut).fill(0);
    const press: Press = {
      convert: transform.convert,
      fast(rgb) {
        sampling.fill();
        sample(255 * rgb[0], 255 * rgb[1], 255 * rgb[2], inks);
        return inks;
      },
    };
    made.set(transform, (levels = { sampling, sample, press }));
  }
  return levels;
}

/** Converts all levels in time slices, so that no frame is delayed. */
export async function prepareLevels(transform: ColorTransform): Promise<void> {
  const { sampling } = levelsOf(transform);
  const pause = timeSlices();
  for (; !sampling.isDone; await pause()) sampling.fill(PIECE);
}

/**
 * Returns a function that looks up converted colors. Always the same function for a transform, since caches
 * are keyed by it.
 */
export function sampleLevels(transform: ColorTransform): SampleLut {
  const { sampling, sample } = levelsOf(transform);
  sampling.fill();
  return sample;
}

/** Returns a press that uses the same lookup table. Fast enough for showing photos plate by plate. */
export const pressForScreen = (transform: ColorTransform): Press => levelsOf(transform).press;
