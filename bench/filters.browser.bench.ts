/*
 * Runs each filter of the gallery over an artificial photo of 1600 by 1250 pixels. The time with
 * workers is reported twice: against a fixed limit, and against the same job run directly on the
 * calling thread, which shows what spreading the work gains.
 */
import { it } from 'vitest';
import { filterInWorker } from '../src/effects/raster/filter-workers';
import { type FilterJob, runFilterJob } from '../src/engines/filters/filter-job';
import { GALLERY_FILTERS } from '../src/engines/filters/gallery/gallery-filters';
import { bestTime, onThisMachine, type Ratio, report } from './measure';

const [w, h] = [1600, 1250];

/** Creates soft shapes, edges and grain, with transparent corners. */
function photo(): Uint8ClampedArray<ArrayBuffer> {
  const bytes = new Uint8ClampedArray(4 * w * h);
  let seed = 1;
  for (let y = 0, i = 0; y < h; y++)
    for (let x = 0; x < w; x++, i += 4) {
      // A simple random sequence with a fixed start, so each run filters the same grain. The
      // product stays far below 2^53 and is therefore exact.
      seed = (seed * 48_271) % 2_147_483_647;
      const edge = (x % 640) + (y % 480) > 600 ? 30 : 0;
      const soft = 90 * Math.sin(x / 310) * Math.cos(y / 230) + 20 * Math.sin((x + y) / 17);
      // The sum can reach 264 in the first channel. The clamped array cuts it to 255 instead of
      // wrapping around.
      for (let c = 0; c < 3; c++) bytes[i + c] = 120 + soft * (1 - c / 5) + edge + (seed % 9) - 4;
      bytes[i + 3] = Math.hypot(x / w - 0.5, y / h - 0.5) < 0.6 ? 255 : 0;
    }
  return bytes;
}

it('filters of the gallery over 2 million pixels', async () => {
  const bytes = photo();
  const rows: Ratio[] = [];
  const shares: Ratio[] = [];
  for (const [filter, { label }] of GALLERY_FILTERS) {
    // Builds a new job with its own copy of the pixels for each run, so a run that changes or
    // hands over its buffer can't spoil the next.
    const job = (): FilterJob => ({
      type: 'gallery',
      settings: { stack: [{ filter }], scale: 1 },
      bytes: bytes.slice(),
      w,
      h,
      context: { k: 4, finalK: 4, ox: 0, oy: 0, seed: 1, bounds: { x: 0, y: 0, w, h }, isPhoto: false },
    });
    const ms = await bestTime(() => filterInWorker(job()), 4);
    rows.push({ name: `${label}, against 200 ms`, ms, baseline: onThisMachine(200), bound: 1 });
    shares.push({ name: label, ms, baseline: await bestTime(() => runFilterJob(job()), 2) });
  }
  report('Filters of the gallery over 2 million pixels', rows);
  report('The same against one core', shares);
});
