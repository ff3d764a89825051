import { Floats, Ints } from './growable.as';

/**
 * The points where pieces meet. Points closer together than `reach` become one vertex, at the position of the
 * first one. `reach` is far below anything visible and only absorbs rounding errors.
 */
export const vertexX = new Floats(4096);
export const vertexY = new Floats(4096);

const nextInCell = new Ints(4096);
const cells = new Ints(8192);
let cellMask: i32 = 0;
let cellSize: f64 = 1;
let reach: f64 = 0;

/** Removes all vertices. `expected` is their expected number, which sets the table's size. */
export function clearVertices(nearness: f64, expected: i32): void {
  reach = nearness;
  cellSize = nearness * 256;
  let size = 1024;
  while (size < expected) size <<= 1;
  cells.fill(size, -1);
  cellMask = size - 1;
  vertexX.n = 0;
  vertexY.n = 0;
  nextInCell.n = 0;
  vertexX.reserve(expected);
  vertexY.reserve(expected);
  nextInCell.reserve(expected);
}

/** Returns the vertex at a point. Creates it if there is none yet. */
export function vertexAt(x: f64, y: f64): i32 {
  const cx = Math.floor(x / cellSize);
  const cy = Math.floor(y / cellSize);
  const cell = cellOf(cx, cy);
  best = -1;
  bestGap = reach * reach;
  searchCell(cell, x, y);
  // Usually, the point is well inside its cell, so that no other cell can have a vertex near it.
  const left = x - cx * cellSize;
  const top = y - cy * cellSize;
  if (left <= reach || top <= reach || left >= cellSize - reach || top >= cellSize - reach) {
    for (let i = cx - 1; i <= cx + 1; i++) {
      for (let k = cy - 1; k <= cy + 1; k++) searchCell(cellOf(i, k), x, y);
    }
  }
  if (best >= 0) return best;
  const id = vertexX.n;
  vertexX.push(x);
  vertexY.push(y);
  nextInCell.push(unchecked(cells.a[cell]));
  unchecked((cells.a[cell] = id));
  return id;
}

/** The nearest vertex found so far, and the square of its distance. */
let best: i32 = -1;
let bestGap: f64 = 0;

function searchCell(cell: i32, x: f64, y: f64): void {
  for (let v = unchecked(cells.a[cell]); v >= 0; v = unchecked(nextInCell.a[v])) {
    const dx = unchecked(vertexX.a[v]) - x;
    const dy = unchecked(vertexY.a[v]) - y;
    const gap = dx * dx + dy * dy;
    if (gap > bestGap) continue;
    best = v;
    bestGap = gap;
  }
}

/** The products may lose bits where numbers are floats. Equal cells still give equal results. */
function cellOf(cx: f64, cy: f64): i32 {
  let h = ((cx as i32) * 73856093) ^ ((cy as i32) * 19349663);
  h ^= h >>> 15;
  h = (h * 0x2c1b3c6d) | 0;
  return (h ^ (h >>> 13)) & cellMask;
}
