import type { Rect } from '../../../core/geometry/types';

/** Maximum cells per side. With more, long thin boxes would cost more than the grid saves. */
const MOST_CELLS = 48;

const NONE: readonly number[] = [];

/** A spatial index: a grid that finds the boxes near a place without checking all of them. */
export class BoxGrid {
  private readonly left: number = 0;
  private readonly top: number = 0;
  private readonly side: number;
  private readonly cellWidth: number;
  private readonly cellHeight: number;
  /** Index in `filed` at which the boxes of each cell start. */
  private readonly starts: Int32Array;
  private readonly filed: Int32Array;
  /** For each box, the last query that found it. Prevents duplicates. */
  private readonly seen: Int32Array;
  private asked = 0;

  constructor(boxes: readonly Rect[]) {
    let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
    for (const { x, y, w, h } of boxes) {
      left = Math.min(left, x);
      top = Math.min(top, y);
      right = Math.max(right, x + w);
      bottom = Math.max(bottom, y + h);
    }
    this.seen = new Int32Array(boxes.length);
    this.side = Math.min(MOST_CELLS, Math.ceil(Math.sqrt(boxes.length)) || 1);
    if (boxes.length) [this.left, this.top] = [left, top];
    this.cellWidth = Math.max(right - left, 1e-6) / this.side;
    this.cellHeight = Math.max(bottom - top, 1e-6) / this.side;
    this.starts = new Int32Array(this.side * this.side + 1);
    for (const box of boxes) this.visit(box, cell => void this.starts[cell + 1]++);
    for (let cell = 0; cell < this.side * this.side; cell++) this.starts[cell + 1] += this.starts[cell];
    this.filed = new Int32Array(this.starts[this.side * this.side]);
    const next = this.starts.slice();
    boxes.forEach((box, i) => void this.visit(box, cell => void (this.filed[next[cell]++] = i)));
  }

  /** Returns the indexes of boxes that may be within `reach` of an area. */
  near({ x, y, w, h }: Rect, reach = 0): ArrayLike<number> {
    const { side, starts, filed, seen } = this;
    const firstColumn = this.cellOf((x - reach - this.left) / this.cellWidth);
    const lastColumn = this.cellOf((x + w + reach - this.left) / this.cellWidth);
    const firstRow = this.cellOf((y - reach - this.top) / this.cellHeight);
    const lastRow = this.cellOf((y + h + reach - this.top) / this.cellHeight);
    const first = firstRow * side + firstColumn;
    if (firstColumn === lastColumn && firstRow === lastRow)
      return starts[first] === starts[first + 1] ? NONE : filed.subarray(starts[first], starts[first + 1]);
    const found: number[] = [];
    this.asked++;
    for (let row = firstRow; row <= lastRow; row++) {
      // The cells of a row are stored one after another.
      const end = starts[row * side + lastColumn + 1];
      for (let at = starts[row * side + firstColumn]; at < end; at++) {
        const box = filed[at];
        if (seen[box] === this.asked) continue;
        seen[box] = this.asked;
        found.push(box);
      }
    }
    return found;
  }

  private visit({ x, y, w, h }: Rect, each: (cell: number) => void): void {
    const firstColumn = this.cellOf((x - this.left) / this.cellWidth);
    const lastColumn = this.cellOf((x + w - this.left) / this.cellWidth);
    const lastRow = this.cellOf((y + h - this.top) / this.cellHeight);
    for (let row = this.cellOf((y - this.top) / this.cellHeight); row <= lastRow; row++)
      for (let column = firstColumn; column <= lastColumn; column++) each(row * this.side + column);
  }

  /** Limits a cell index to the grid. Places outside belong to the border cells. */
  private cellOf(at: number): number {
    return Math.min(this.side - 1, Math.max(0, Math.floor(at)));
  }
}
