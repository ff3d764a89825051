import { type FilterContext, wholePicture } from './filter-context';
import { cellHash } from './noise';
import type { PixelPlanes } from './pixel-planes';
import { unwrittenPlane } from './plane-memory';
import { sampleClamped, sampleZero } from './sampling';

/** A picture divided among points that are strewn over it; each pixel belongs to the nearest. */
export interface Cells {
  /** The cell of each pixel, with its distances to the nearest and the second nearest point. */
  site: Int32Array;
  d1: Float32Array;
  d2: Float32Array;
  /** Where the points lie, in pixels of the whole picture, and which of its rows is the first here. */
  sx: Float32Array;
  sy: Float32Array;
  top: number;
  cols: number;
  rows: number;
  /** The distance of the points from each other, in pixels. */
  size: number;
  /** The first column and row, counted from the object's corner. */
  i0: number;
  j0: number;
}

/**
 * `size` is in points; with a `jitter` of 0 the points form a grid. A point with a larger `reach`, which goes by its column
 * and row, counts as nearer: distances are given in reaches.
 */
export function strewnCells(
  planes: PixelPlanes,
  context: FilterContext,
  size: number,
  seed: number,
  jitter = 1,
  reach: (i: number, j: number) => number = () => 1,
): Cells {
  const { w, h } = planes;
  const { k, ox, oy } = context;
  const whole = wholePicture(planes, context);
  const s = Math.max(0.75, size * k);
  const i0 = Math.floor(ox / s) - 1;
  const j0 = Math.floor(oy / s) - 1;
  const cols = Math.floor((ox + w) / s) + 2 - i0;
  const rows = Math.floor((oy + h) / s) + 2 - j0;
  const sx = new Float32Array(cols * rows);
  const sy = new Float32Array(cols * rows);
  const weights = new Float64Array(cols * rows);
  for (let r = 0, cell = 0; r < rows; r++) {
    for (let c = 0; c < cols; c++, cell++) {
      const [i, j] = [c + i0, r + j0];
      sx[cell] = (i + 0.5 + (cellHash(i, j, seed) - 0.5) * jitter) * s - ox;
      sy[cell] = (j + 0.5 + (cellHash(i, j, seed + 7) - 0.5) * jitter) * s - whole.oy;
      weights[cell] = 1 / reach(i, j) ** 2;
    }
  }
  const { buffer, byteOffset } = unwrittenPlane(w * h);
  const site = new Int32Array(buffer, byteOffset, w * h);
  const d1 = unwrittenPlane(w * h);
  const d2 = unwrittenPlane(w * h);
  // The nine cells whose points can be nearest, with what is the same of them from pixel to pixel.
  const around = new Int32Array(9);
  const columns = new Float64Array(9);
  const heights = new Float64Array(9);
  const shares = new Float64Array(9);
  for (let y = 0, p = 0; y < h; y++) {
    const row = Math.floor((y + oy) / s) - j0;
    let [column, count] = [Number.NaN, 0];
    for (let x = 0; x < w; x++, p++) {
      const here = Math.floor((x + ox) / s) - i0;
      if (here !== column) {
        column = here;
        count = 0;
        for (let r = Math.max(0, row - 1); r <= Math.min(rows - 1, row + 1); r++)
          for (let c = Math.max(0, column - 1); c <= Math.min(cols - 1, column + 1); c++) {
            const cell = r * cols + c;
            around[count] = cell;
            columns[count] = sx[cell];
            const dy = sy[cell] - whole.top - y;
            heights[count] = dy * dy;
            shares[count++] = weights[cell];
          }
      }
      let [nearest, second, found] = [Infinity, Infinity, 0];
      for (let n = 0; n < count; n++) {
        const dx = columns[n] - x;
        const distance = (dx * dx + heights[n]) * shares[n];
        if (distance < nearest) {
          second = nearest;
          nearest = distance;
          found = n;
        } else if (distance < second) second = distance;
      }
      site[p] = around[found];
      d1[p] = Math.sqrt(nearest);
      d2[p] = Math.sqrt(second);
    }
  }
  return { site, d1, d2, sx, sy, cols, rows, size: s, top: whole.top, i0, j0 };
}

/** The colours and opacities that a picture has at the points of cells. */
export function colorsOfCells({ w, h, r, g, b, a }: PixelPlanes, { sx, sy, top }: Cells) {
  return {
    colors: [r, g, b].map(channel => sx.map((x, cell) => sampleClamped(channel, w, h, x, sy[cell] - top))),
    alpha: sx.map((x, cell) => sampleZero(a, w, h, x, sy[cell] - top)),
  };
}

/** How many rows away cells find their colour, which are `size` pixels wide and have their points so many sizes away. */
export function cellReach(size: number, away: number): number {
  return Math.ceil(away * Math.max(0.75, size)) + 2;
}
