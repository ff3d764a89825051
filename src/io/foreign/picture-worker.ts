import type { DecodedPicture } from '../importers';
import { rasterToPng } from './decode-picture';

/** The script of a worker that decodes one picture. */

/** `isDecoded` comes half way, then one of the others. */
export type PictureReply = { isDecoded: true } | { picture: DecodedPicture | null } | { error: string };

const post = (reply: PictureReply, transfer: Transferable[] = []) => self.postMessage(reply, { transfer });

self.addEventListener('message', async ({ data }: MessageEvent<Uint8Array>) => {
  try {
    const picture = await rasterToPng(data, () => post({ isDecoded: true }));
    post({ picture }, picture ? [picture.bytes.buffer] : []);
  } catch (error) {
    post({ error: (error as Error)?.message || String(error) });
  }
});
