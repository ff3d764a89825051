import { exifOrientation, sniffMime } from '../../base/image-bytes';
import { IDENTITY_MATRIX } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';

export interface UprightWebp {
  /** The file without its orientation. */
  bytes: Uint8Array;
  /** The transform that rotates an image of this size upright, with its corner at the origin. */
  turn(width: number, height: number): Matrix;
}

/**
 * Removes the EXIF orientation of a WebP file and returns it as a transform for the object, since only some
 * browsers apply it. Other images are returned unchanged.
 */
export function uprightWebp(bytes: Uint8Array): UprightWebp {
  const notes = sniffMime(bytes) === 'image/webp' ? exifChunk(bytes) : null;
  const at = notes && exifOrientation(notes);
  if (!at) return { bytes, turn: () => [...IDENTITY_MATRIX] };
  const orientation = notes[at];
  const changed = bytes.slice();
  changed[notes.byteOffset - bytes.byteOffset + at] = 1;
  return { bytes: changed, turn: (width, height) => turns(width, height)[orientation - 1] };
}

/** The transforms for the EXIF orientations, from 1 on. */
const turns = (w: number, h: number): Matrix[] => [
  [1, 0, 0, 1, 0, 0],
  [-1, 0, 0, 1, w, 0],
  [-1, 0, 0, -1, w, h],
  [1, 0, 0, -1, 0, h],
  [0, 1, 1, 0, 0, 0],
  [0, 1, -1, 0, h, 0],
  [0, -1, -1, 0, h, w],
  [0, -1, 1, 0, 0, w],
];

/** Returns the EXIF data of a WebP file. Some writers add the prefix that only JPEG files need. */
function exifChunk(bytes: Uint8Array): Uint8Array | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  for (let at = 12; at + 8 <= bytes.length; ) {
    const size = view.getUint32(at + 4, true);
    if (view.getUint32(at) === 0x45584946) {
      const start = at + 8 + (view.getUint32(at + 8) === 0x45786966 ? 6 : 0);
      return bytes.subarray(start, at + 8 + size);
    }
    at += 8 + size + (size & 1);
  }
  return null;
}
