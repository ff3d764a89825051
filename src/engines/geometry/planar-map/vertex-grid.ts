import type { PlanarVertex } from './planar-types';

let lastId = 0;

/** A spatial index of vertices. Points within `reach` of each other become one vertex. */
export class VertexGrid {
  readonly vertices: PlanarVertex[] = [];
  private readonly cells = new Map<number, PlanarVertex[]>();
  private readonly reach: number;
  /** Cells are much larger than the reach, so that usually only one has to be searched. */
  private readonly size: number;

  constructor(reach: number) {
    this.reach = reach;
    this.size = reach * 16;
  }

  /** Returns the nearest vertex within reach, or null. */
  find(x: number, y: number): PlanarVertex | null {
    const { reach, size } = this;
    let best: PlanarVertex | null = null;
    let least = reach;
    const right = Math.floor((x + reach) / size);
    const bottom = Math.floor((y + reach) / size);
    for (let column = Math.floor((x - reach) / size); column <= right; column++) {
      for (let row = Math.floor((y - reach) / size); row <= bottom; row++) {
        for (const vertex of this.cells.get(cellKey(column, row)) ?? []) {
          const gap = Math.hypot(vertex.x - x, vertex.y - y);
          if (gap > least) continue;
          least = gap;
          best = vertex;
        }
      }
    }
    return best;
  }

  has(vertex: PlanarVertex): boolean {
    return this.find(vertex.x, vertex.y) === vertex;
  }

  /**
   * Returns the vertex at this place, or creates it. Vertices never move. Reuses the vertex of `before` if it
   * has the same position.
   */
  add(x: number, y: number, before?: VertexGrid): PlanarVertex {
    const known = this.find(x, y);
    if (known) return known;
    const same = before?.find(x, y);
    const vertex = same?.x === x && same.y === y ? same : { id: ++lastId, x, y };
    this.vertices.push(vertex);
    const key = cellKey(Math.floor(x / this.size), Math.floor(y / this.size));
    const filed = this.cells.get(key);
    if (filed) filed.push(vertex);
    else this.cells.set(key, [vertex]);
    return vertex;
  }
}

/**
 * Combines the cell's coordinates into a small integer, the fastest kind of key. Several cells may share a
 * key; their additional vertices are too far away to matter.
 */
const cellKey = (column: number, row: number) =>
  (Math.imul(column, 73856093) ^ Math.imul(row, 19349663)) >> 2;
