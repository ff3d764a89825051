import { artboardUnder } from '../../../arrangement/artboards/artboard-artwork';
import type { ArtboardCompanion } from '../../../core/document/artboard-companions';
import { docSlices, type SlicePatch, type UserSlice, updateSlices } from './slices';

/** Has the slices that were drawn on an artboard move with it, or they would cut what then lies beneath them. */
export const slicesOnArtboard: ArtboardCompanion = (doc, index) => {
  const { artboards } = doc;
  const board = artboards[index];
  const slices = docSlices(doc).filter(
    (slice): slice is UserSlice => slice.kind === 'user' && artboardUnder(slice, artboards) === index,
  );
  // Slices lie on whole points. Counted from the artboard's place they don't fall behind it, however often it moves.
  const whole = (start: number, by: number) => Math.round(start + by) - Math.round(start);
  return (dx, dy) => {
    if (!slices.length) return;
    const [right, down] = [whole(board.x, dx), whole(board.y, dy)];
    const moved = slices.map(({ id, x, y }): [string, SlicePatch] => [id, { x: x + right, y: y + down }]);
    updateSlices(doc, new Map(moved));
  };
};
