import { UserError } from '../../../base/user-error';
import type { Document } from '../../../core/document/document';
import type { Rect } from '../../../core/geometry/types';
import { docSlices, newSlice, setSlices, sliceRect } from './slices';

/** The number of pieces, or their size. With a size, the last piece gets the remainder. */
export type Division = { count: number } | { size: number };

/** A hundred rows and columns. More would block the page. */
const MOST_CELLS = 10_000;

/** Divides slices into rows and columns and returns the new ids. Must run inside a transaction. */
export function divideSlices(
  doc: Document,
  ids: readonly string[],
  across: Division,
  down: Division,
): string[] {
  const divided = new Set(ids);
  const made: string[] = [];
  const slices = docSlices(doc).flatMap(slice => {
    const rect = divided.has(slice.id) && sliceRect(doc, slice);
    if (!rect) return slice;
    const kept = { type: slice.type, bg: slice.bg ?? null, ...(slice.export && { export: slice.export }) };
    const cells = divideRect(rect, across, down).map(cell => newSlice({ ...kept, ...cell }));
    made.push(...cells.map(({ id }) => id));
    return cells;
  });
  setSlices(doc, slices);
  return made;
}

/** Divides a rectangle into cells, row by row. */
export function divideRect({ x, y, w, h }: Rect, across: Division, down: Division): Rect[] {
  const [columns, rows] = [piecesOf(w, across), piecesOf(h, down)];
  if (columns * rows > MOST_CELLS)
    throw new UserError('That would make more than 10,000 slices. Choose larger or fewer pieces.');
  return gridCells(cutsOf(x, w, across), cutsOf(y, h, down));
}

/** Returns the cells between the given positions, row by row. */
export function gridCells(xs: readonly number[], ys: readonly number[]): Rect[] {
  return ys
    .slice(1)
    .flatMap((bottom, row) =>
      xs
        .slice(1)
        .map((right, column) => ({ x: xs[column], y: ys[row], w: right - xs[column], h: bottom - ys[row] })),
    );
}

const piecesOf = (length: number, division: Division): number =>
  'size' in division ? Math.ceil(length / division.size) : Math.max(1, Math.round(division.count));

/** Returns the positions of all cuts, including both ends. Skips a last piece of less than half a point. */
function cutsOf(start: number, length: number, division: Division): number[] {
  const pieces = piecesOf(length, division);
  const step = 'size' in division ? division.size : length / pieces;
  const cuts = [start];
  for (let k = 1; k < pieces; k++) if (k * step < length - 0.5) cuts.push(Math.round(start + k * step));
  return [...new Set([...cuts, start + length])];
}
