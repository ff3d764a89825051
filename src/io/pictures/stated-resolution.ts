import { exifNotes, exifValue, sniffMime } from '../../base/image-bytes';

/** Cameras and screens write less without anybody having thought of a size on paper. */
const LEAST_PPI = 150;
const INCH = 0.0254;

/** How many points a picture has for each pixel, by what its file says; one where it names no resolution for paper. */
export function pointsPerPixel(bytes: Uint8Array): number {
  const ppi = statedResolution(bytes);
  return ppi >= LEAST_PPI ? 72 / ppi : 1;
}

/** Pixels per inch as a PNG or JPEG file tells them; 0 for one that doesn't. */
function statedResolution(bytes: Uint8Array): number {
  const mime = sniffMime(bytes);
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  try {
    if (mime === 'image/png') return pngResolution(view);
    return mime === 'image/jpeg' ? jpegResolution(bytes, view) : 0;
  } catch {
    // The file is cut off.
    return 0;
  }
}

function pngResolution(view: DataView): number {
  for (let at = 8; ; at += 12 + view.getUint32(at)) {
    const kind = view.getUint32(at + 4);
    // IDAT: what describes the pixels stands before them.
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
