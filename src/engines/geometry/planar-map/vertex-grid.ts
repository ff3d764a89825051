import type { PlanarVertex } from './planar-types';

let lastId = 0;

/** Vertices filed by place, so that points within `reach` of each other become one vertex. */
export class VertexGrid {
  readonly vertices: PlanarVertex[] = [];
  private readonly cells = new Map<number, PlanarVertex[]>();
  private readonly reach: number;
  /** Cells are much larger than the reach, so that mostly a single one has to be searched. */
  private readonly size: number;

  constructor(reach: number) {
    this.reach = reach;
    this.size = reach * 16;
  }

  /** The nearest vertex within reach, or null. */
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

  /** The vertex at this place, made when there is none yet. It never moves. One that `before` had there is the same again. */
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

/** Small whole numbers are the quickest keys. Cells may share one; they then only hold more vertices that are too far away. */
const cellKey = (column: number, row: number) =>
  (Math.imul(column, 73856093) ^ Math.imul(row, 19349663)) >> 2;
