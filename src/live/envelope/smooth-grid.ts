import type { WarpedImageNode } from './warped-image';

/** The places of a grid of points, x and y in turn, row by row. */
export interface PlaceGrid {
  nu: number;
  nv: number;
  grid: readonly number[];
}

/** Into how many cells each one is cut, along either side. */
const PARTS = 3;

const smoothed = new WeakMap<WarpedImageNode, PlaceGrid>();

/** A finer grid through the points of an image's own one: straight cells would show in round things. */
export function smoothGrid(node: WarpedImageNode): PlaceGrid {
  let fine = smoothed.get(node);
  if (!fine) smoothed.set(node, (fine = refinedRows(turned(refinedRows(turned(node))))));
  return fine;
}

/** Puts points between the neighbours of each row, on curves through all of them. */
function refinedRows({ nu, nv, grid }: PlaceGrid): PlaceGrid {
  const fine: number[] = [];
  for (let j = 0; j <= nv; j++) {
    const row = 2 * j * (nu + 1);
    /** Beyond the ends the row goes on as it came. */
    const at = (i: number, axis: number): number => {
      if (i < 0) return 2 * at(0, axis) - at(1, axis);
      return i > nu ? 2 * at(nu, axis) - at(nu - 1, axis) : grid[row + 2 * i + axis];
    };
    for (let i = 0; i < nu; i++)
      for (let part = 0; part < PARTS; part++)
        for (const axis of [0, 1]) {
          const [a, b, c, d] = [at(i - 1, axis), at(i, axis), at(i + 1, axis), at(i + 2, axis)];
          fine.push(between(a, b, c, d, part / PARTS));
        }
    fine.push(at(nu, 0), at(nu, 1));
  }
  return { nu: nu * PARTS, nv, grid: fine };
}

/** The place between `b` and `c` on a curve that also goes through the points before and after. */
function between(a: number, b: number, c: number, d: number, t: number): number {
  return b + (t / 2) * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)));
}

/** The grid with its columns for rows. */
function turned({ nu, nv, grid }: PlaceGrid): PlaceGrid {
  const other: number[] = [];
  for (let i = 0; i <= nu; i++)
    for (let j = 0; j <= nv; j++) {
      const k = 2 * (j * (nu + 1) + i);
      other.push(grid[k], grid[k + 1]);
    }
  return { nu: nv, nv: nu, grid: other };
}
