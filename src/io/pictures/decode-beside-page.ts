import type { OnProgress } from '../../base/long-work';
import { WorkerJobs } from '../../base/worker-jobs';
import { colorConverter } from '../../engines/paint/color';
import { holdsInks } from '../../engines/pictures/signatures';
import type { DecodedPicture } from '../importers';
import { rasterToPNG } from './decode-picture';
import type { PictureRequest } from './picture-worker';

/**
 * Converts a TIFF, PSD or BMP file to PNG in a worker, since large photos take seconds. CMYK is converted
 * with the profile of the active document.
 */
export async function decodeBesidePage(
  bytes: Uint8Array,
  onProgress: OnProgress,
): Promise<DecodedPicture | null> {
  const inks = (holdsInks(bytes) && (await colorConverter.inkTable?.())) || null;
  const jobs = new WorkerJobs<PictureRequest, DecodedPicture | null>({
    start: () => new Worker(new URL('./picture-worker.ts', import.meta.url), { type: 'module' }),
    inPage: request => rasterToPNG(request.bytes),
    tooMuch: 'This picture is too large to be read here. Save a smaller one and try again.',
  });
  try {
    return await jobs.run({ bytes, inks }, { onProgress });
  } finally {
    jobs.end();
  }
}
