import type { FilterContext } from './filter-context';
import { cellHash } from './noise';
import type { PixelPlanes } from './pixel-planes';
import { sampleClamped, sampleZero } from './sampling';

/** A picture divided among points that are strewn over it; each pixel belongs to the nearest. */
export interface Cells {
  /** The cell of each pixel, with its distances to the nearest and the second nearest point. */
  site: Int32Array;
  d1: Float32Array;
  d2: Float32Array;
  /** Where the points lie, in pixels. */
  sx: Float32Array;
  sy: Float32Array;
  cols: number;
  rows: number;
  /** The distance of the points from each other, in pixels. */
  size: number;
  /** The first column and row, counted from the object's corner. */
  i0: number;
  j0: number;
}

/** `size` is in points; with a `jitter` of 0 the points form a grid. */
export function strewnCells(
  { w, h }: PixelPlanes,
  { k, ox, oy }: FilterContext,
  size: number,
  seed: number,
  jitter = 1,
): Cells {
  const s = Math.max(0.75, size * k);
  const i0 = Math.floor(ox / s) - 1;
  const j0 = Math.floor(oy / s) - 1;
  const cols = Math.floor((ox + w) / s) + 2 - i0;
  const rows = Math.floor((oy + h) / s) + 2 - j0;
  const sx = new Float32Array(cols * rows);
  const sy = new Float32Array(cols * rows);
  for (let r = 0, cell = 0; r < rows; r++) {
    for (let c = 0; c < cols; c++, cell++) {
      const [i, j] = [c + i0, r + j0];
      sx[cell] = (i + 0.5 + (cellHash(i, j, seed) - 0.5) * jitter) * s - ox;
      sy[cell] = (j + 0.5 + (cellHash(i, j, seed + 7) - 0.5) * jitter) * s - oy;
    }
  }
  const site = new Int32Array(w * h);
  const d1 = new Float32Array(w * h);
  const d2 = new Float32Array(w * h);
  const cells = { site, d1, d2, sx, sy, cols, rows, size: s, i0, j0 };
  for (let y = 0, p = 0; y < h; y++) {
    for (let x = 0; x < w; x++, p++) {
      let [nearest, second, found] = [Infinity, Infinity, 0];
      forCellsAround(cells, x + ox, y + oy, cell => {
        const [dx, dy] = [sx[cell] - x, sy[cell] - y];
        const distance = dx * dx + dy * dy;
        if (distance < nearest) {
          second = nearest;
          nearest = distance;
          found = cell;
        } else if (distance < second) second = distance;
      });
      site[p] = found;
      d1[p] = Math.sqrt(nearest);
      d2[p] = Math.sqrt(second);
    }
  }
  return cells;
}

/** The nine cells whose points can be nearest to a pixel, which is counted from the object's corner. */
export function forCellsAround(
  { cols, rows, size, i0, j0 }: Pick<Cells, 'cols' | 'rows' | 'size' | 'i0' | 'j0'>,
  gx: number,
  gy: number,
  visit: (cell: number) => void,
): void {
  const column = Math.floor(gx / size) - i0;
  const row = Math.floor(gy / size) - j0;
  const [left, right] = [Math.max(0, column - 1), Math.min(cols - 1, column + 1)];
  const bottom = Math.min(rows - 1, row + 1);
  for (let r = Math.max(0, row - 1); r <= bottom; r++)
    for (let c = left; c <= right; c++) visit(r * cols + c);
}

/** The colours and opacities that a picture has at the points of cells. */
export function colorsOfCells({ w, h, r, g, b, a }: PixelPlanes, { sx, sy }: Cells) {
  const at = (sample: typeof sampleZero, channel: Float32Array) =>
    sx.map((x, cell) => sample(channel, w, h, x, sy[cell]));
  return {
    colors: [r, g, b].map(channel => at(sampleClamped, channel)),
    alpha: at(sampleZero, a),
  };
}
