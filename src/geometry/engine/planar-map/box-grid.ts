import type { Rect } from '../../../core/geometry/types';

/** Cells along one side at most: more would cost long thin boxes more than they save. */
const MOST_CELLS = 48;

/** Files boxes by the cells of a grid, so that a look at one place passes over nearly all of them. */
export class BoxGrid {
  private readonly left: number = 0;
  private readonly top: number = 0;
  private readonly side: number;
  private readonly cellWidth: number;
  private readonly cellHeight: number;
  /** Where the boxes of each cell begin in `filed`. */
  private readonly starts: Int32Array;
  private readonly filed: Int32Array;
  /** For each box the number of the last question that found it, so that no answer has it twice. */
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
    for (const box of boxes) this.visit(box, 0, cell => void this.starts[cell + 1]++);
    for (let cell = 0; cell < this.side * this.side; cell++) this.starts[cell + 1] += this.starts[cell];
    this.filed = new Int32Array(this.starts[this.side * this.side]);
    const next = this.starts.slice();
    boxes.forEach((box, i) => void this.visit(box, 0, cell => void (this.filed[next[cell]++] = i)));
  }

  /** The indexes of all boxes that may lie within `reach` of an area. */
  near(area: Rect, reach = 0): ArrayLike<number> {
    const cells: number[] = [];
    this.visit(area, reach, cell => void cells.push(cell));
    if (cells.length === 1) return this.filed.subarray(this.starts[cells[0]], this.starts[cells[0] + 1]);
    const found: number[] = [];
    this.asked++;
    for (const cell of cells) {
      for (let at = this.starts[cell]; at < this.starts[cell + 1]; at++) {
        const box = this.filed[at];
        if (this.seen[box] === this.asked) continue;
        this.seen[box] = this.asked;
        found.push(box);
      }
    }
    return found;
  }

  private visit({ x, y, w, h }: Rect, reach: number, each: (cell: number) => void): void {
    const column = (at: number) => this.cellOf((at - this.left) / this.cellWidth);
    const row = (at: number) => this.cellOf((at - this.top) / this.cellHeight);
    const [firstColumn, lastColumn] = [column(x - reach), column(x + w + reach)];
    const lastRow = row(y + h + reach);
    for (let i = row(y - reach); i <= lastRow; i++)
      for (let j = firstColumn; j <= lastColumn; j++) each(i * this.side + j);
  }

  /** What lies outside of the grid belongs to its border. */
  private cellOf(at: number): number {
    return Math.min(this.side - 1, Math.max(0, Math.floor(at)));
  }
}
