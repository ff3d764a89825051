import { UserError } from '../../base/user-error';
import { cmykToRgb, colorConverter } from '../../paint/model/color';
import type { OnProgress } from '../import-progress';
import type { DecodedPicture } from '../importers';
import { rasterToPng } from './decode-picture';
import type { PictureReply } from './picture-worker';
import { holdsInks } from './raster/signatures';

/**
 * Turns a TIFF, PSD or BMP file into a PNG file while the page goes on: photos of modern cameras take seconds. Inks are
 * converted in the page where it knows the document's profile.
 */
export async function decodeBesidePage(
  bytes: Uint8Array,
  onProgress: OnProgress,
): Promise<DecodedPicture | null> {
  const isManaged = colorConverter.toRgb !== cmykToRgb && holdsInks(bytes);
  const reply = isManaged ? null : await askWorker(bytes, onProgress);
  if (!reply) return rasterToPng(bytes);
  if ('error' in reply) throw new UserError(reply.error);
  return reply.picture;
}

type Outcome = Exclude<PictureReply, { isDecoded: true }>;

/** Null when there is no worker to be had. */
function askWorker(bytes: Uint8Array, onProgress: OnProgress): Promise<Outcome | null> {
  return new Promise(resolve => {
    let worker: Worker;
    const answer = (outcome: Outcome | null) => {
      worker?.terminate();
      resolve(outcome);
    };
    try {
      worker = new Worker(new URL('./picture-worker.ts', import.meta.url), { type: 'module' });
      worker.addEventListener('error', () => answer(null));
      worker.addEventListener('message', ({ data }: MessageEvent<PictureReply>) => {
        if ('isDecoded' in data) onProgress(0.5);
        else answer(data);
      });
      worker.postMessage(bytes);
    } catch {
      answer(null);
    }
  });
}
