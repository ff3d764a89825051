import type { FilterJob } from './filter-job';
import { type GalleryStack, galleryReach } from './gallery/gallery-stack';
import { takeAnswer } from './handed-bytes';
import { surroundingsBetween, surroundingsOf } from './pixel-planes';

/** A picture with fewer pixels is done before other workers have begun, and so is a band. */
const LEAST_PICTURE = 1_000_000;
const LEAST_BAND = 150_000;

/**
 * Into how many bands the work on a picture is divided, at most one for each core; 1 if it can't be. What the picture
 * becomes doesn't depend on that.
 */
export function bandCount(job: FilterJob): number {
  const { type, w, h } = job;
  if (type !== 'gallery' || w * h < LEAST_PICTURE) return 1;
  // A band needs other rows around its own: with fewer than these most of the work would be for nothing.
  const least = Math.max(LEAST_BAND / w, 1.5 * reachOf(job));
  return Math.max(1, Math.min(navigator.hardwareConcurrency, Math.floor(h / least)));
}

function reachOf({ settings, context, w, h }: FilterJob): number {
  return galleryReach(settings as GalleryStack, context.k, { w, h, bounds: context.bounds });
}

/** A job as so many smaller ones, whose answers in a row are that of the whole. They share its bytes. */
export function bandsOf(job: FilterJob, count: number): FilterJob[] {
  const { bytes, w, h, context } = job;
  const reach = reachOf(job);
  const surroundings = surroundingsOf(bytes, w, h);
  const start = (n: number) => Math.round((h * n) / count);
  return Array.from({ length: count }, (_, n) => {
    const [first, end] = [start(n), start(n + 1)];
    // Some filters begin with squares of two by two pixels.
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

/** Puts the answers of bands, one below the other, into the bytes of the whole picture. */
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
