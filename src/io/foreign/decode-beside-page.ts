import { UserError } from '../../base/user-error';
import { colorConverter } from '../../paint/model/color';
import type { OnProgress } from '../import-progress';
import type { DecodedPicture } from '../importers';
import { rasterToPng } from './decode-picture';
import type { PictureReply, PictureRequest } from './picture-worker';
import { holdsInks } from './raster/signatures';

/**
 * Turns a TIFF, PSD or BMP file into a PNG file while the page goes on: photos of modern cameras take seconds. Inks look
 * as they do in the active document.
 */
export async function decodeBesidePage(
  bytes: Uint8Array,
  onProgress: OnProgress,
): Promise<DecodedPicture | null> {
  const inks = (holdsInks(bytes) && (await colorConverter.inkTable?.())) || null;
  const reply = await askWorker({ bytes, inks }, onProgress);
  if (!reply) return rasterToPng(bytes);
  if ('error' in reply) throw new UserError(reply.error);
  return reply.picture;
}

type Outcome = Exclude<PictureReply, { isDecoded: true }>;

/** Null when there is no worker to be had. */
function askWorker(request: PictureRequest, onProgress: OnProgress): Promise<Outcome | null> {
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
      worker.postMessage(request);
    } catch {
      answer(null);
    }
  });
}
