import { answerJobs } from '../../base/answer-jobs';
import { clutEvaluator } from '../../engines/color/icc/clut';
import { colorConverter, type InkTable } from '../../engines/paint/color';
import type { DecodedPicture } from '../importers';
import { rasterToPNG } from './decode-picture';

/** A worker that decodes one image. */

export interface PictureRequest {
  bytes: Uint8Array;
  /** Null if CMYK is converted without a profile. */
  inks: InkTable | null;
}

answerJobs<PictureRequest, DecodedPicture | null>(
  ({ bytes, inks }, onProgress) => {
    if (inks) convertBy(inks);
    return rasterToPNG(bytes, () => onProgress(0.5));
  },
  picture => (picture ? [picture.bytes.buffer, ...(picture.bitmap ? [picture.bitmap] : [])] : []),
);

function convertBy({ points, data }: InkTable): void {
  const clut = { grid: [points, points, points, points], inputs: 4, outputs: 3, data };
  const look = clutEvaluator(clut, { corners: true });
  const rgb = [0, 0, 0];
  colorConverter.toRgb = ({ c, m, y, k }) => {
    look([c / 100, m / 100, y / 100, k / 100], rgb);
    return { r: rgb[0] * 255, g: rgb[1] * 255, b: rgb[2] * 255 };
  };
}
