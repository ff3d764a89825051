import { artboardUnder } from '../../../arrangement/artboards/artboard-artwork';
import type { ArtboardCompanion } from '../../../core/document/artboard-companions';
import { docSlices, type SlicePatch, type UserSlice, updateSlices } from './slices';

/** Moves the slices drawn on an artboard together with it. */
export const slicesOnArtboard: ArtboardCompanion = (doc, index) => {
  const { artboards } = doc;
  const board = artboards[index];
  const slices = docSlices(doc).filter(
    (slice): slice is UserSlice => slice.kind === 'user' && artboardUnder(slice, artboards) === index,
  );
  // Slice positions are whole points. Rounding relative to the artboard's start avoids drift over many small
  // moves.
  const whole = (start: number, by: number) => Math.round(start + by) - Math.round(start);
  return (dx, dy) => {
    if (!slices.length) return;
    const [right, down] = [whole(board.x, dx), whole(board.y, dy)];
    const moved = slices.map(({ id, x, y }): [string, SlicePatch] => [id, { x: x + right, y: y + down }]);
    updateSlices(doc, new Map(moved));
  };
};
