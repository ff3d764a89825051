import type { OnProgress } from '../../base/long-work';
import type { FilterContext, PixelProcess } from './filter-context';
import { pixelsToPlanes, planesToPixels, type Surroundings } from './pixel-planes';
import { reusingPlanes } from './plane-memory';
import { PIXEL_PROCESSES, type PixelProcesses } from './processes';

/** A picture with what a filter is to make of it. */
export interface FilterJob {
  type: keyof PixelProcesses;
  settings: object;
  context: FilterContext;
  /** Straight red, green, blue and alpha, which become those of the result. */
  bytes: Uint8ClampedArray<ArrayBuffer>;
  w: number;
  h: number;
  /** Where these are only some rows of a picture. */
  band?: Band;
}

interface Band {
  /** The first row in the whole picture, which is so high and has these surroundings. */
  top: number;
  height: number;
  surroundings: Surroundings | null;
  /** The rows that are asked for, counted in the band; the others are there for their sake. */
  from: number;
  to: number;
}

/** Does a job, in the page or in a worker. What it answers lies in the bytes that it was given. */
export function runFilterJob(
  { type, settings, context, bytes, w, h, band }: FilterJob,
  onProgress?: OnProgress,
): FilterJob['bytes'] {
  const process = PIXEL_PROCESSES[type] as PixelProcess<object>;
  reusingPlanes(() => {
    const planes = pixelsToPlanes(bytes, w, h, band?.surroundings, band?.top);
    planesToPixels(process(planes, settings, { ...context, rows: band, onProgress }), bytes);
  });
  return band ? bytes.subarray(4 * w * band.from, 4 * w * band.to) : bytes;
}
