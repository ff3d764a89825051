import type { Point2, Ring } from './rings';

/** Four numbers for each edge: x and y of its start, then of its end. */
type Edges = number[];

/** Outline edges grouped into horizontal bands, so that a point is only tested against nearby edges. */
export class EdgeBands {
  private readonly bands: Edges[];
  private readonly top: number;
  private readonly height: number;

  constructor(rings: readonly Ring[]) {
    let [top, bottom, count] = [Infinity, -Infinity, 0];
    for (const ring of rings)
      for (const [, y] of ring) {
        top = Math.min(top, y);
        bottom = Math.max(bottom, y);
        count++;
      }
    this.bands = Array.from({ length: Math.ceil(Math.sqrt(count)) || 1 }, () => []);
    this.top = top;
    this.height = (bottom - top) / this.bands.length || 1;
    for (const ring of rings)
      ring.forEach(([x, y], i) => {
        const [fromX, fromY] = ring.at(i - 1)!;
        const last = this.bandAt(Math.max(y, fromY));
        for (let band = this.bandAt(Math.min(y, fromY)); band <= last; band++)
          this.bands[band].push(fromX, fromY, x, y);
      });
  }

  /** Returns whether a point is inside the outlines, by the even-odd rule. */
  isInside([x, y]: Point2): boolean {
    const edges = this.bands[this.bandAt(y)];
    let inside = false;
    for (let i = 0; i < edges.length; i += 4) {
      const [ax, ay, bx, by] = [edges[i + 2], edges[i + 3], edges[i], edges[i + 1]];
      if (ay > y !== by > y && x < ((bx - ax) * (y - ay)) / (by - ay) + ax) inside = !inside;
    }
    return inside;
  }

  /** Returns the distance from a point to the nearest edge. */
  distance([x, y]: Point2): number {
    const { bands, top, height } = this;
    const own = this.bandAt(y);
    let least = Infinity;
    for (let away = 0; away < bands.length; away++) {
      for (const band of away ? [own - away, own + away] : [own])
        if (bands[band]) least = Math.min(least, squaredDistance(bands[band], x, y));
      // Edges in bands that haven't been checked are farther away than this.
      const seen = Math.min(y - top - (own - away) * height, (own + away + 1) * height + top - y);
      if (seen > 0 && least <= seen * seen) break;
    }
    return Math.sqrt(least);
  }

  private bandAt(y: number): number {
    return Math.min(this.bands.length - 1, Math.max(0, Math.floor((y - this.top) / this.height)));
  }
}

function squaredDistance(edges: Edges, x: number, y: number): number {
  let least = Infinity;
  for (let i = 0; i < edges.length; i += 4) {
    const [fromX, fromY] = [edges[i], edges[i + 1]];
    const [dx, dy] = [edges[i + 2] - fromX, edges[i + 3] - fromY];
    const length = dx * dx + dy * dy;
    const along = length < 1e-12 ? 0 : ((x - fromX) * dx + (y - fromY) * dy) / length;
    const t = Math.min(1, Math.max(0, along));
    const [ex, ey] = [x - fromX - t * dx, y - fromY - t * dy];
    least = Math.min(least, ex * ex + ey * ey);
  }
  return least;
}
