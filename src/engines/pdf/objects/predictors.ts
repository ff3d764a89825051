/*
 * Turns the differences that a predictor stored back into the original bytes, after decompression.
 * The parameters give the size of a row and of a pixel; predictor 2 then goes to the TIFF method,
 * and higher ones to the PNG method, where each row names its own filter. Both work from left to
 * right and from top to bottom in the output array, because each sum needs neighbors that are
 * already restored.
 */
import type { PdfDict } from './values';

/**
 * Restores data in which each value was replaced with the difference from its neighbor, for better
 * compression.
 */
export function applyPredictor(bytes: Uint8Array, parms: PdfDict | null): Uint8Array {
  const predictor = parms?.num('Predictor', 1) ?? 1;
  // The caller gets its own array back here, not a copy.
  if (!parms || predictor <= 1) return bytes;
  // The lower limits keep a row at one byte or more; with 0 the loop over the rows would never
  // advance.
  const colors = Math.max(1, parms.num('Colors', 1));
  const bits = Math.max(1, parms.num('BitsPerComponent', 8));
  // Rows end on whole bytes: 10 columns of one 1-bit component take 2 bytes.
  const rowBytes = Math.ceil((colors * bits * Math.max(1, parms.num('Columns', 1))) / 8);
  // Pixels smaller than a byte count as one, so the left neighbor is then the previous byte.
  const pixelBytes = Math.max(1, Math.ceil((colors * bits) / 8));
  return predictor === 2 ? undoTiff(bytes, rowBytes, colors, bits) : undoPngRows(bytes, rowBytes, pixelBytes);
}

function undoTiff(bytes: Uint8Array, rowBytes: number, colors: number, bits: number): Uint8Array {
  if (bits !== 8 && bits !== 16) return bytes;
  const output = bytes.slice();
  for (let row = 0; row < output.length; row += rowBytes) {
    const end = Math.min(output.length, row + rowBytes);
    // The first pixel of a row is stored as it is. Sums wrap at 256 in the array, so 250 + 10
    // gives 4, as the format expects.
    if (bits === 8) for (let at = row + colors; at < end; at++) output[at] += output[at - colors];
    else
      for (let at = row + 2 * colors; at + 1 < end; at += 2) {
        const before = at - 2 * colors;
        // The high byte comes first: 00 FF plus 00 02 is 257, stored as 01 01.
        const sum = output[at] * 256 + output[at + 1] + output[before] * 256 + output[before + 1];
        output[at] = sum >> 8;
        output[at + 1] = sum;
      }
  }
  return output;
}

/** Restores the rows of a PNG file. The first byte of each row tells how it was changed. */
export function undoPngRows(bytes: Uint8Array, rowBytes: number, pixelBytes: number): Uint8Array {
  // Each row has one more byte for its filter. With 4-byte rows, 12 bytes hold two rows, and the
  // remaining 2 are left out.
  const rows = Math.floor(bytes.length / (rowBytes + 1));
  const output = new Uint8Array(rows * rowBytes);
  for (let row = 0; row < rows; row++) {
    const from = row * (rowBytes + 1) + 1;
    const to = row * rowBytes;
    output.set(bytes.subarray(from, from + rowBytes), to);
    undoRow(bytes[from - 1], output, to, to + rowBytes, row ? rowBytes : 0, pixelBytes);
  }
  return output;
}

/** Restores a row. `up` is the distance to the row above; 0 for the first row. */
function undoRow(
  type: number,
  output: Uint8Array,
  start: number,
  end: number,
  up: number,
  pixelBytes: number,
): void {
  const firstPixel = start + pixelBytes;
  // Type 0 and unknown types match no branch and leave the row as it was copied.
  if (type === 1) for (let at = firstPixel; at < end; at++) output[at] += output[at - pixelBytes];
  else if (type === 2 && up) for (let at = start; at < end; at++) output[at] += output[at - up];
  else if (type === 3)
    for (let at = start; at < end; at++) {
      const left = at < firstPixel ? 0 : output[at - pixelBytes];
      // The sum is halved before it can wrap: 200 and 101 give 150.
      output[at] += (left + (up ? output[at - up] : 0)) >> 1;
    }
  else if (type === 4)
    for (let at = start; at < end; at++) {
      const hasLeft = at >= firstPixel;
      const left = hasLeft ? output[at - pixelBytes] : 0;
      const above = up ? output[at - up] : 0;
      const corner = hasLeft && up ? output[at - up - pixelBytes] : 0;
      // The estimate is left + above - corner, and these are its distances from the three
      // neighbors. For left 10, above 20 and corner 12 they are 8, 2 and 6, so `above` is added.
      const [toLeft, toAbove, toCorner] = [
        Math.abs(above - corner),
        Math.abs(left - corner),
        Math.abs(left + above - 2 * corner),
      ];
      // On a tie, left goes before above and above before corner. Another order would restore
      // different bytes.
      if (toLeft <= toAbove && toLeft <= toCorner) output[at] += left;
      else output[at] += toAbove <= toCorner ? above : corner;
    }
}
