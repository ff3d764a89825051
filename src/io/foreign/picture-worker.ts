/*
 * Runs in a worker: takes a picture's bytes, turns them into PNG through `rasterToPng` and posts
 * the picture or an error text. A worker has its own copy of module state, so the ink table comes
 * with the request and is installed before decoding starts.
 */
import { clutEvaluator } from '../../color/icc/clut';
import { colorConverter, type InkTable } from '../../paint/model/color';
import type { DecodedPicture } from '../importers';
import { rasterToPng } from './decode-picture';

/** The script of a worker that decodes one picture. */

export interface PictureRequest {
  bytes: Uint8Array;
  /** Null where inks are converted without a profile. */
  inks: InkTable | null;
}

/** `isDecoded` comes half way, then one of the others. */
export type PictureReply = { isDecoded: true } | { picture: DecodedPicture | null } | { error: string };

const post = (reply: PictureReply, transfer: Transferable[] = []) => self.postMessage(reply, { transfer });

self.addEventListener('message', async ({ data }: MessageEvent<PictureRequest>) => {
  try {
    if (data.inks) convertBy(data.inks);
    const picture = await rasterToPng(data.bytes, () => post({ isDecoded: true }));
    // Transferring the buffer avoids copying the pixels, but leaves it unusable here afterwards.
    // Null has no buffer to transfer.
    post({ picture }, picture ? [picture.bytes.buffer] : []);
  } catch (error) {
    // Only the text is sent; `decodeBesidePage` throws it again as a `UserError`.
    post({ error: (error as Error)?.message || String(error) });
  }
});

function convertBy({ points, data }: InkTable): void {
  const clut = { grid: [points, points, points, points], inputs: 4, outputs: 3, data };
  const look = clutEvaluator(clut, { corners: true });
  const rgb = [0, 0, 0];
  // Inks come as percentages and the table works from 0 to 1: 50 goes in as 0.5, and a result of
  // 0.2 comes out as 51. `rgb` is reused for each call, so the values are copied into a new
  // object.
  colorConverter.toRgb = ({ c, m, y, k }) => {
    look([c / 100, m / 100, y / 100, k / 100], rgb);
    return { r: rgb[0] * 255, g: rgb[1] * 255, b: rgb[2] * 255 };
  };
}
