import { COLOR_MODEL, TAG, TiffDirectory } from './tiff-directory';

/** Detects picture formats that browsers can't show. */

/** The maximum number of pixels in a picture, which take 800 MB. */
export const MAX_PIXELS = 200_000_000;

export function isTiff(bytes: Uint8Array): boolean {
  return bytes.length > 8 && (startsWith(bytes, 'II*\0') || startsWith(bytes, 'MM\0*'));
}

export function isPsd(bytes: Uint8Array): boolean {
  return bytes.length > 26 && startsWith(bytes, '8BPS');
}

export function isBmp(bytes: Uint8Array): boolean {
  return bytes.length > 26 && startsWith(bytes, 'BM');
}

/** Whether the colors of a picture are printing inks. */
export function holdsInks(bytes: Uint8Array): boolean {
  if (isPsd(bytes)) return bytes[25] === 4;
  return isTiff(bytes) && new TiffDirectory(bytes).value(TAG.colors, 0) === COLOR_MODEL.cmyk;
}

/** Whether a picture is stored in fax codes, whose decoder has to be loaded first. */
export function isFaxCoded(bytes: Uint8Array): boolean {
  return isTiff(bytes) && FAX_COMPRESSIONS.includes(new TiffDirectory(bytes).value(TAG.compression, 1));
}

/** Group 3 without and with codes between the rows, and group 4. */
const FAX_COMPRESSIONS = [2, 3, 4];

/** Whether the bytes from `at` on are equal to a text. */
export function startsWith(bytes: Uint8Array, text: string, at = 0): boolean {
  for (let i = 0; i < text.length; i++) if (bytes[at + i] !== text.charCodeAt(i)) return false;
  return true;
}
