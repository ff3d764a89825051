import type { OnProgress } from '../../base/long-work';
import type { FilterContext, PixelProcess } from './filter-context';
import { pixelsToPlanes, planesToPixels, type Surroundings } from './pixel-planes';
import { reusingPlanes } from './plane-memory';
import { PIXEL_PROCESSES, type PixelProcesses } from './processes';

/** An image and the filter to apply to it. */
export interface FilterJob {
  type: keyof PixelProcesses;
  settings: object;
  context: FilterContext;
  /** RGBA values without premultiplied alpha. Overwritten with the result. */
  bytes: Uint8ClampedArray<ArrayBuffer>;
  w: number;
  h: number;
  /** Set if the pixels are only a band of the image. */
  band?: Band;
}

interface Band {
  /** The first row of the band in the whole image, with the height and the surroundings of that image. */
  top: number;
  height: number;
  surroundings: Surroundings | null;
  /** The rows to return, relative to the band. The others are only needed to calculate these. */
  from: number;
  to: number;
}

/** Runs a job in the page or in a worker. Returns a view of the given bytes. */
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
