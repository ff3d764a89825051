import type { OnProgress } from '../../base/long-work';
import type { FilterContext, PixelProcess } from './filter-context';
import { pixelsToPlanes, planesToPixels } from './pixel-planes';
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
}

/** Does a job; it takes place in the page or in a worker. */
export function runFilterJob(
  { type, settings, context, bytes, w, h }: FilterJob,
  onProgress?: OnProgress,
): FilterJob['bytes'] {
  const process = PIXEL_PROCESSES[type] as PixelProcess<object>;
  planesToPixels(process(pixelsToPlanes(bytes, w, h), settings, { ...context, onProgress }), bytes);
  return bytes;
}
