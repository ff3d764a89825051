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
  }

  /** Whether an outline is covered, with all cells that it touches and those beside them. */
  covers(ring: Ring): boolean {
    const { width } = this;
    const rows = new Map<number, [from: number, to: number]>();
    this.eachEdge(ring, (x0, y0, x1, y1) => {
      const slope = y1 > y0 ? (x1 - x0) / (y1 - y0) : 0;
      for (let row = Math.floor(y0); row <= Math.floor(y1); row++) {
        const [a, b] = [Math.max(row, y0), Math.min(row + 1, y1)].map(y => x0 + (y - y0) * slope);
        const [from, to] = slope ? [Math.min(a, b), Math.max(a, b)] : [Math.min(x0, x1), Math.max(x0, x1)];
        for (let near = row - 1; near <= row + 1; near++) {
          const known = rows.get(near);
          if (!known) rows.set(near, [from, to]);
          else {
            known[0] = Math.min(known[0], from);
            known[1] = Math.max(known[1], to);
          }
        }
      }
    });
    for (const [row, [from, to]] of rows) {
      const start = row * width + Math.floor(from) - 1;
      const free = this.cells.indexOf(0, start);
      if (free >= 0 && free <= row * width + Math.floor(to) + 1) return false;
    }
    return true;
  }

  /** Covers the cells whose middle lies within an odd number of outlines. */
  add(rings: readonly Ring[]): void {
    const crossings = new Map<number, number[]>();
    for (const ring of rings)
      this.eachEdge(ring, (x0, y0, x1, y1) => {
        for (let row = Math.ceil(y0 - 0.5); row + 0.5 < y1; row++) {
          const x = x0 + ((row + 0.5 - y0) * (x1 - x0)) / (y1 - y0);
          const known = crossings.get(row);
          if (known) known.push(x);
          else crossings.set(row, [x]);
        }
      });
    for (const [row, places] of crossings) {
      places.sort((a, b) => a - b);
      for (let i = 1; i < places.length; i += 2)
        this.cells.fill(
          1,
          row * this.width + Math.ceil(places[i - 1] - 0.5),
          row * this.width + Math.ceil(places[i] - 0.5),
        );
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
