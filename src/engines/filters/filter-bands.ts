import { isOpaqueRgba } from '../../base/encode-png';
import type { FilterJob } from './filter-job';
import { type GalleryStack, galleryReach } from './gallery/gallery-stack';
import { takeAnswer } from './handed-bytes';
import { surroundingsBetween, surroundingsOf } from './pixel-planes';

/**
 * Minimum number of pixels of an image that is split, and of each band. Below this, starting other workers
 * takes longer than the filter.
 */
const LEAST_PICTURE = 1_000_000;
const LEAST_BAND = 150_000;

/**
 * Returns the number of bands for an image, at most one per core, or 1 if it can't be split. The result of a
 * filter doesn't depend on this number.
 */
export function bandCount(job: FilterJob): number {
  const { type, w, h } = job;
  if (type !== 'gallery' || w * h < LEAST_PICTURE) return 1;
  // Each band also needs rows around it. If a band had fewer rows of its own than this, most of the work
  // would be wasted.
  const least = Math.max(LEAST_BAND / w, 1.5 * reachOf(job));
  return Math.max(1, Math.min(navigator.hardwareConcurrency, Math.floor(h / least)));
}

function reachOf({ settings, context, w, h }: FilterJob): number {
  return galleryReach(settings as GalleryStack, context.k, { w, h, bounds: context.bounds });
}

/**
 * Splits a job into bands that share its bytes. The joined results of all bands are the result of the whole
 * job.
 */
export function bandsOf(job: FilterJob, count: number): FilterJob[] {
  const { bytes, w, h, context } = job;
  const reach = reachOf(job);
  // Only transparent pixels take their color from their surroundings.
  const surroundings = isOpaqueRgba({ data: bytes }) ? null : surroundingsOf(bytes, w, h);
  const start = (n: number) => Math.round((h * n) / count);
  return Array.from({ length: count }, (_, n) => {
    const [first, end] = [start(n), start(n + 1)];
    // Some filters process blocks of 2 × 2 pixels, so bands must start at an even row.
    const top = Math.max(0, 2 * Math.floor((first - reach) / 2));
    const bottom = Math.min(h, end + reach);
    return {
      ...job,
      bytes: bytes.subarray(4 * w * top, 4 * w * bottom),
      h: bottom - top,
      context: { ...context, oy: context.oy + top },
      band: {
        top,
        height: h,
        surroundings: surroundings && surroundingsBetween(surroundings, top, bottom),
        from: first - top,
        to: end - top,
      },
    };
  });
}

/** Copies the results of the bands to the bytes of the whole image. */
export function joinBands(
  bytes: FilterJob['bytes'],
  answers: readonly FilterJob['bytes'][],
): FilterJob['bytes'] {
  let at = 0;
  for (const answer of answers) {
    takeAnswer(answer, bytes, at);
    at += answer.length;
  }
  return bytes;
}
