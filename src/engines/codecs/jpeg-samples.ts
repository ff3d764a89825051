import { JpegImage } from 'pdfjs-dist/image_decoders/pdf.image_decoders.mjs';
import { jpegInfo } from '../../base/image-bytes';
import { UserError } from '../../base/user-error';
import { TOO_LARGE } from './codec-engine';
import { MOST_PIXELS } from './limits';

export interface JpegSamples {
  width: number;
  height: number;
  /** Bytes per pixel. */
  comps: number;
  data: Uint8Array<ArrayBuffer>;
}

/**
 * Returns the samples of a JPEG file unchanged, since other decoders would invert inks. `colorTransform` is 1
 * if they are brightness and two color differences, and 0 if they aren't. By default, the file itself tells.
 */
export function decodeJpegSamples(bytes: Uint8Array, colorTransform = -1): JpegSamples {
  const info = jpegInfo(bytes);
  if (!info) throw new UserError('This JPEG has no size.');
  if (info.width * info.height > MOST_PIXELS) throw new UserError(TOO_LARGE);
  const jpeg = new JpegImage({ colorTransform });
  jpeg.parse(bytes);
  const { width, height, numComponents } = jpeg;
  const samples = jpeg.getData({ width, height, isSourcePDF: true });
  return { width, height, comps: numComponents, data: new Uint8Array(samples.buffer) };
}
