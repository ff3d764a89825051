import { exifNotes, exifValue, sniffMime } from '../../base/image-bytes';

/** Lower resolutions are defaults of cameras and screens, not an intended print size. */
const LEAST_PPI = 150;
const INCH = 0.0254;

/** Returns the size of a pixel in points by the resolution in a file; 1 if there is none meant for print. */
export function pointsPerPixel(bytes: Uint8Array): number {
  const ppi = statedResolution(bytes);
  return ppi >= LEAST_PPI ? 72 / ppi : 1;
}

/** Returns the pixels per inch stated in a PNG or JPEG file; 0 if there are none. */
function statedResolution(bytes: Uint8Array): number {
  const mime = sniffMime(bytes);
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  try {
    if (mime === 'image/png') return pngResolution(view);
    return mime === 'image/jpeg' ? jpegResolution(bytes, view) : 0;
  } catch {
    // The file is truncated.
    return 0;
  }
}

function pngResolution(view: DataView): number {
  for (let at = 8; ; at += 12 + view.getUint32(at)) {
    const kind = view.getUint32(at + 4);
    // IDAT: all metadata chunks come before it.
    if (kind === 0x49444154) return 0;
    if (kind === 0x70485973) return view.getUint8(at + 16) === 1 ? view.getUint32(at + 8) * INCH : 0;
  }
}

function jpegResolution(bytes: Uint8Array, view: DataView): number {
  const isJfif = view.getUint32(6) === 0x4a464946;
  const unit = isJfif ? view.getUint8(13) : 0;
  if (unit) return view.getUint16(14) * (unit === 2 ? 2.54 : 1);
  const notes = exifNotes(bytes);
  if (!notes) return 0;
  return exifValue(notes, 0x11a) * (exifValue(notes, 0x128) === 3 ? 2.54 : 1);
}
