import type { PlanarVertex } from './planar-types';

/** Vertices filed by place, so that points within `reach` of each other become one vertex. */
export class VertexGrid {
  readonly vertices: PlanarVertex[] = [];
  private readonly cells = new Map<number, number[]>();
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
        for (const id of this.cells.get(cellKey(column, row)) ?? []) {
          const vertex = this.vertices[id];
          const gap = Math.hypot(vertex.x - x, vertex.y - y);
          if (gap > least) continue;
          least = gap;
          best = vertex;
        }
      }
    }
    return best;
  }

  /** The vertex at this place, made when there is none yet. It never moves. */
  add(x: number, y: number): PlanarVertex {
    const known = this.find(x, y);
    if (known) return known;
    const vertex = { id: this.vertices.length, x, y };
    this.vertices.push(vertex);
    const key = cellKey(Math.floor(x / this.size), Math.floor(y / this.size));
    const filed = this.cells.get(key);
    if (filed) filed.push(vertex.id);
    else this.cells.set(key, [vertex.id]);
    return vertex;
  }
}

/** Small whole numbers are the quickest keys. Cells may share one; they then only hold more vertices that are too far away. */
const cellKey = (column: number, row: number) =>
  (Math.imul(column, 73856093) ^ Math.imul(row, 19349663)) >> 2;
