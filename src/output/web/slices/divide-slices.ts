import { UserError } from '../../../base/user-error';
import type { Document } from '../../../core/document/document';
import type { Rect } from '../../../core/geometry/types';
import { docSlices, newSlice, setSlices, sliceRect } from './slices';

/** In how many pieces a length is cut, or how long each is; the last one has what remains. */
export type Division = { count: number } | { size: number };

/** As many as a hundred rows and columns give. More would only keep the page busy. */
const MOST_CELLS = 10_000;

/** Cuts slices into rows and columns, within a transaction, and answers the new slices. */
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

/** The cells of a rectangle, row by row. */
export function divideRect({ x, y, w, h }: Rect, across: Division, down: Division): Rect[] {
  const [columns, rows] = [piecesOf(w, across), piecesOf(h, down)];
  if (columns * rows > MOST_CELLS)
    throw new UserError('That would make more than 10,000 slices. Choose larger or fewer pieces.');
  return gridCells(cutsOf(x, w, across), cutsOf(y, h, down));
}

/** The cells between cuts, row by row. */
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

/** Where a length is cut, both ends included. What is left at the end counts from half a point on. */
function cutsOf(start: number, length: number, division: Division): number[] {
  const pieces = piecesOf(length, division);
  const step = 'size' in division ? division.size : length / pieces;
  const cuts = [start];
  for (let k = 1; k < pieces; k++) if (k * step < length - 0.5) cuts.push(Math.round(start + k * step));
  return [...new Set([...cuts, start + length])];
}
