/*
 * Fills margins without a service, in two stages. Patches are matched in a reduced copy to limit
 * the work, and the matches then direct which full-size pixels are copied over the mirrored
 * margins. Both stages pause between steps to report progress, let the page respond and notice a
 * cancellation; the search counts for 80 percent of the progress and the painting for the rest.
 */
import type { WorkControls } from '../../../base/long-work';
import type { RasterImage } from '../../../base/raster-image';
import { resizePixels } from '../../../base/resize-pixels';
import { nextTask } from '../../../base/time-slices';
import type { Sides } from '../../../core/document/node';
import { blendMargins, type MarginPainter, mirrorExtend } from './extend-pixels';
import { matchPatches } from './matching-patches';

/** The longest side of the picture in which matching patches are searched. */
const MAX_SIDE = 320;
/** The number of rows painted before the page can respond again. */
const ROWS = 256;

/** Extends a picture into its margins: mirrored near the edges, and with matching patches further out. */
export async function extendImageOnDevice(
  pixels: RasterImage,
  margins: Sides,
  { onProgress, signal }: WorkControls = {},
): Promise<RasterImage> {
  const extended = mirrorExtend(pixels, margins);
  const scale = Math.min(1, MAX_SIDE / Math.max(extended.width, extended.height));
  // A margin that exists keeps at least one pixel however small the scale, and an absent one stays
  // zero.
  const few = (length: number) => (length ? Math.max(1, Math.round(length * scale)) : 0);
  const small = {
    left: few(margins.left),
    right: few(margins.right),
    top: few(margins.top),
    bottom: few(margins.bottom),
  };
  const picture = resizePixels(pixels, few(pixels.width), few(pixels.height));
  const search = mirrorExtend(picture, small);
  const work = matchPatches(search, small);
  // The generator is stepped by hand because its return value, the matches, is needed; a for-of
  // loop would discard it.
  let step = work.next();
  for (; !step.done; step = work.next()) {
    onProgress?.(0.8 * step.value);
    await nextTask();
    signal?.throwIfAborted();
  }
  const paint = patchPaint(pixels, extended, search, step.value);
  for (let row = 0; row < extended.height; row += ROWS) {
    blendMargins(extended, margins, paint, [row, Math.min(extended.height, row + ROWS)]);
    onProgress?.(0.8 + (0.2 * row) / extended.height);
    await nextTask();
    signal?.throwIfAborted();
  }
  return extended;
}

/** Applies the matches found in the small picture to the full one, and interpolates between them. */
function patchPaint(
  { width, height, data }: RasterImage,
  extended: RasterImage,
  small: RasterImage,
  found: Int32Array,
): MarginPainter {
  // Taken from the real sizes, because rounding each part of the small picture can make its scale
  // differ slightly on the two axes.
  const [sx, sy] = [small.width / extended.width, small.height / extended.height];
  return (x, y, into) => {
    // The half pixels align the centers. At a scale of 0.25, column 10 falls on 2.125, so small
    // column 2 weighs 0.875 and column 3 weighs 0.125.
    const px = Math.min(small.width - 1, Math.max(0, (x + 0.5) * sx - 0.5));
    const py = Math.min(small.height - 1, Math.max(0, (y + 0.5) * sy - 0.5));
    const [column, row] = [Math.floor(px), Math.floor(py)];
    into.fill(0);
    // The low bit of k picks the left or right neighbor, the high bit the upper or lower one.
    for (let k = 0; k < 4; k++) {
      const cell = {
        x: Math.min(small.width - 1, column + (k & 1)),
        y: Math.min(small.height - 1, row + (k >> 1)),
      };
      const weight = (k & 1 ? px - column : 1 - px + column) * (k >> 1 ? py - row : 1 - py + row);
      if (!weight) continue;
      const at = 2 * (cell.y * small.width + cell.x);
      // The offset within the cell is kept, so neighboring pixels copy neighboring detail. With a
      // match at 10, position 2.125 in cell 2 leads to photo column 42.
      const fromX = Math.round((found[at] + 0.5 + (px - cell.x)) / sx - 0.5);
      const fromY = Math.round((found[at + 1] + 0.5 + (py - cell.y)) / sy - 0.5);
      // An offset can lead past the photo's edge, so the position is clamped.
      const from =
        4 * (Math.min(height - 1, Math.max(0, fromY)) * width + Math.min(width - 1, Math.max(0, fromX)));
      for (let c = 0; c < 4; c++) into[c] += weight * data[from + c];
    }
  };
}
