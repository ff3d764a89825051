import { type FilterContext, wholePicture } from './filter-context';
import { cellHash } from './noise';
import type { PixelPlanes } from './pixel-planes';
import { unwrittenPlane } from './plane-memory';
import { sampleClamped, sampleZero } from './sampling';

/** An image divided into cells (a Voronoi diagram). Each pixel belongs to the nearest point. */
export interface VoronoiCells {
  /** For each pixel, the index of its cell and the distances to the nearest and second nearest points. */
  site: Int32Array;
  d1: Float32Array;
  d2: Float32Array;
  /** The positions of the points in pixels of the whole image, and the first row of this part of it. */
  sx: Float32Array;
  sy: Float32Array;
  top: number;
  cols: number;
  rows: number;
  /** The average distance between the points, in pixels. */
  size: number;
  /** The first column and row, relative to the object's corner. */
  i0: number;
  j0: number;
}

/**
 * Divides an image into cells. `size` is in points. With a `jitter` of 0, the points form a grid. Distances
 * are divided by the `reach` of a point, so points with a larger reach have larger cells.
 */
export function voronoiCells(
  planes: PixelPlanes,
  context: FilterContext,
  size: number,
  seed: number,
  jitter = 1,
  reach: (i: number, j: number) => number = () => 1,
): VoronoiCells {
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
  // The nine cells whose points can be the nearest, with values that are shared by adjacent pixels.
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

/** Returns the colors and opacities of an image at the points of its cells. */
export function sampleSites({ w, h, r, g, b, a }: PixelPlanes, { sx, sy, top }: VoronoiCells) {
  return {
    colors: [r, g, b].map(channel => sx.map((x, cell) => sampleClamped(channel, w, h, x, sy[cell] - top))),
    alpha: sx.map((x, cell) => sampleZero(a, w, h, x, sy[cell] - top)),
  };
}

/**
 * Returns how many rows away the color of a pixel can come from. `size` is the cell size in pixels, and
 * `away` the maximum distance in cells.
 */
export function cellReach(size: number, away: number): number {
  return Math.ceil(away * Math.max(0.75, size)) + 2;
}
