import type { SpaceFace } from './face-order';
import type { Projection } from './projection';
import type { Ring } from './rings';

/** The longer side of the raster on which faces are compared. */
const CELLS = 2048;

/**
 * Leaves out the faces of which nothing is seen, as the sides of a fill within its stroke. They come from the farthest to the
 * nearest; `isOpaque` tells which ones hide what lies behind them.
 */
export function withoutCovered(
  groups: readonly SpaceFace[][],
  { project }: Projection,
  isOpaque: (face: SpaceFace) => boolean,
): SpaceFace[][] {
  const outlines = new Map(
    groups.flat().map(face => [face, [face.points, ...face.holes].map(ring => ring.map(project))]),
  );
  const raster = new CoverRaster([...outlines.values()]);
  const seen = new Set<SpaceFace>();
  for (const [face, rings] of [...outlines].reverse()) {
    if (raster.covers(rings[0])) continue;
    seen.add(face);
    if (isOpaque(face)) raster.add(rings);
  }
  return groups.map(group => group.filter(face => seen.has(face)));
}

/** Cells of the page; each knows whether something covers its middle. */
class CoverRaster {
  private readonly left: number;
  private readonly top: number;
  private readonly scale: number;
  private readonly width: number;
  private readonly height: number;
  private readonly cells: Uint8Array;
  /** For each row of cells how far the outline reaches that is looked at, and where the one that is added crosses it. */
  private readonly from: Float64Array;
  private readonly to: Float64Array;
  private readonly crossings: number[][];

  constructor(outlines: readonly (readonly Ring[])[]) {
    let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
    for (const [outer] of outlines)
      for (const [x, y] of outer) {
        left = Math.min(left, x);
        top = Math.min(top, y);
        right = Math.max(right, x);
        bottom = Math.max(bottom, y);
      }
    const size = Math.max(right - left, bottom - top, 1e-6);
    this.scale = CELLS / size;
    // Around all that is drawn lies a margin that nothing covers.
    this.left = left - 3 / this.scale;
    this.top = top - 3 / this.scale;
    this.width = Math.ceil((right - left) * this.scale) + 6 || 1;
    this.height = Math.ceil((bottom - top) * this.scale) + 6 || 1;
    this.cells = new Uint8Array(this.width * this.height);
    this.from = new Float64Array(this.height);
    this.to = new Float64Array(this.height);
    this.crossings = Array.from({ length: this.height }, () => []);
  }

  /** Whether an outline is covered, with all cells that it touches and those beside them. */
  covers(ring: Ring): boolean {
    const { width, cells, from, to } = this;
    const [x, y] = ring[0];
    // Most of what is seen shows a corner.
    if (!cells[Math.floor((y - this.top) * this.scale) * width + Math.floor((x - this.left) * this.scale)])
      return false;
    let [first, last] = [Infinity, -Infinity];
    this.eachEdge(ring, (_x0, y0, _x1, y1) => {
      first = Math.min(first, Math.floor(y0));
      last = Math.max(last, Math.floor(y1));
    });
    from.fill(Infinity, first - 2, last + 3);
    to.fill(-Infinity, first - 2, last + 3);
    this.eachEdge(ring, (x0, y0, x1, y1) => {
      const slope = y1 > y0 ? (x1 - x0) / (y1 - y0) : 0;
      const bottom = Math.floor(y1);
      for (let row = Math.floor(y0); row <= bottom; row++) {
        const a = slope ? x0 + (Math.max(row, y0) - y0) * slope : x0;
        const b = slope ? x0 + (Math.min(row + 1, y1) - y0) * slope : x1;
        from[row] = Math.min(from[row], a, b);
        to[row] = Math.max(to[row], a, b);
      }
    });
    for (let row = first - 1; row <= last + 1; row++) {
      const start = row * width + Math.floor(Math.min(from[row - 1], from[row], from[row + 1])) - 1;
      const end = row * width + Math.floor(Math.max(to[row - 1], to[row], to[row + 1])) + 1;
      for (let cell = start; cell <= end; cell++) if (!cells[cell]) return false;
    }
    return true;
  }

  /** Covers the cells whose middle lies within an odd number of outlines. */
  add(rings: readonly Ring[]): void {
    const { width, cells, crossings } = this;
    let [first, last] = [Infinity, -Infinity];
    for (const ring of rings)
      this.eachEdge(ring, (x0, y0, x1, y1) => {
        const slope = (x1 - x0) / (y1 - y0);
        let row = Math.ceil(y0 - 0.5);
        first = Math.min(first, row);
        for (; row + 0.5 < y1; row++) crossings[row].push(x0 + (row + 0.5 - y0) * slope);
        last = Math.max(last, row);
      });
    for (let row = first; row < last; row++) {
      const places = crossings[row];
      if (places.length > 2) places.sort((a, b) => a - b);
      for (let i = 1; i < places.length; i += 2) {
        const [left, right] =
          places[i] < places[i - 1] ? [places[i], places[i - 1]] : [places[i - 1], places[i]];
        cells.fill(1, row * width + Math.ceil(left - 0.5), row * width + Math.ceil(right - 0.5));
      }
      places.length = 0;
    }
  }

  /** The edges in cells, each downwards, so that faces that share one meet in the same places. */
  private eachEdge(ring: Ring, call: (x0: number, y0: number, x1: number, y1: number) => void): void {
    const { left, top, scale } = this;
    for (let i = 0, j = ring.length - 1; i < ring.length; j = i++) {
      const [from, to] = ring[j][1] <= ring[i][1] ? [ring[j], ring[i]] : [ring[i], ring[j]];
      call((from[0] - left) * scale, (from[1] - top) * scale, (to[0] - left) * scale, (to[1] - top) * scale);
    }
  }
}
