import type { PlanarVertex } from './planar-types';

/** Vertices filed by place, so that points within one cell size of each other become one vertex. */
export class VertexGrid {
  readonly vertices: PlanarVertex[] = [];
  private readonly cells = new Map<string, number[]>();
  private readonly size: number;

  constructor(size: number) {
    this.size = size;
  }

  /** The nearest vertex within one cell size, or null. */
  find(x: number, y: number): PlanarVertex | null {
    const column = Math.floor(x / this.size);
    const row = Math.floor(y / this.size);
    let best: PlanarVertex | null = null;
    let least = this.size;
    for (let i = column - 1; i <= column + 1; i++) {
      for (let k = row - 1; k <= row + 1; k++) {
        for (const id of this.cells.get(`${i},${k}`) ?? []) {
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
    const cell = `${Math.floor(x / this.size)},${Math.floor(y / this.size)}`;
    const filed = this.cells.get(cell);
    if (filed) filed.push(vertex.id);
    else this.cells.set(cell, [vertex.id]);
    return vertex;
  }
}
