import { timeSlices } from '../../base/time-slices';
import { ClutSampling } from '../../engines/color/icc/clut';
import type { ColorTransform } from '../../engines/color/icc/color-transform';
import type { SampleLut } from './separations-cpu';

/** Of each channel; the eye sees no difference to more. */
const LEVELS = 64;
/** Colours between two looks at the clock. */
const PIECE = 1000;

interface Levels {
  sampling: ClutSampling;
  sample: SampleLut;
}

/** What conversions answer for every colour that is looked up where there is no graphics card. */
const made = new WeakMap<ColorTransform, Levels>();

function levelsOf(transform: ColorTransform): Levels {
  let levels = made.get(transform);
  if (!levels) {
    const { nIn, nOut, fast } = transform;
    const color = new Array<number>(nOut).fill(0);
    const sampling = new ClutSampling(LEVELS, nIn, nOut, values => fast(values, color) as number[]);
    const { data } = sampling.clut;
    const levelOf = (byte: number) => Math.round((byte * (LEVELS - 1)) / 255);
    const sample: SampleLut = (r, g, b, out) => {
      const at = ((levelOf(r) * LEVELS + levelOf(g)) * LEVELS + levelOf(b)) * nOut;
      for (let i = 0; i < nOut; i++) out[i] = data[at + i];
    };
    made.set(transform, (levels = { sampling, sample }));
  }
  return levels;
}

/** Converts all levels in slices, so that not even the first frame has to wait for them. */
export async function prepareLevels(transform: ColorTransform): Promise<void> {
  const { sampling } = levelsOf(transform);
  const pause = timeSlices();
  for (; !sampling.isDone; await pause()) sampling.fill(PIECE);
}

/** Answers the colours of a conversion level by level. The same function each time, since results are kept by it. */
export function sampleLevels(transform: ColorTransform): SampleLut {
  const { sampling, sample } = levelsOf(transform);
  sampling.fill();
  return sample;
}
