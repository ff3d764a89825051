import type { Point } from '../../core/geometry/types';

/** Closed outlines prepared for many hit tests, using the nonzero rule. */
export class FilledArea {
  /** The edges of the outlines, grouped by the rows that they cross. */
  private readonly rows: [from: Point, to: Point][][];
  private readonly top: number;
  private readonly height: number;

  constructor(outlines: readonly (readonly Point[])[]) {
    let [top, bottom, count] = [Infinity, -Infinity, 0];
    for (const points of outlines)
      for (const { y } of points) {
        top = Math.min(top, y);
        bottom = Math.max(bottom, y);
        count++;
      }
    this.rows = Array.from({ length: Math.ceil(Math.sqrt(count)) + 1 }, () => []);
    this.top = top;
    this.height = (bottom - top) / (this.rows.length - 1) || 1;
    for (const points of outlines)
      points.forEach((to, i) => {
        const from = points.at(i - 1)!;
        const last = this.rowOf(Math.max(from.y, to.y));
        for (let row = this.rowOf(Math.min(from.y, to.y)); row <= last; row++)
          this.rows[row].push([from, to]);
      });
  }

  holds(x: number, y: number): boolean {
    let winding = 0;
    for (const [a, b] of this.rows[this.rowOf(y)] ?? []) {
      if (a.y <= y === b.y <= y) continue;
      if (a.x + ((y - a.y) / (b.y - a.y)) * (b.x - a.x) > x) winding += b.y > a.y ? 1 : -1;
    }
    return winding !== 0;
  }

  private rowOf(y: number): number {
    return Math.floor((y - this.top) / this.height);
  }
}
