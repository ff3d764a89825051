import { getOrMake } from '../../base/get-or-make';
import type { Point, Segment } from '../../core/geometry/types';
import { meshPatch } from '../../engines/mesh/mesh-node';
import type { EnvelopeMesh } from './envelope-records';

/** Returns the positions of the mesh lines as fractions of the contents' width and height. */
export function envelopeGridStops({ rows, cols, rowStops, colStops }: EnvelopeMesh): {
  cols: readonly number[];
  rows: readonly number[];
} {
  const stops = (given: readonly number[] | undefined, count: number) =>
    given?.length === count + 1 ? given : Array.from({ length: count + 1 }, (_, i) => i / count);
  return { cols: stops(colStops, cols), rows: stops(rowStops, rows) };
}

/** Returns the point of the surface for a position in the contents. `u` and `v` run from 0 to 1. */
export function envelopeMeshPoint(mesh: EnvelopeMesh, u: number, v: number): Point {
  const point = { x: 0.5, y: 0.5 };
  surfaceOf(mesh).place(u, v, point);
  return point;
}

const surfaces = new WeakMap<EnvelopeMesh, MeshSurface>();

export function surfaceOf(mesh: EnvelopeMesh): MeshSurface {
  return getOrMake(surfaces, mesh, () => new MeshSurface(mesh));
}

/** The number of factors for each patch: twelve for each coordinate. */
const PATCH = 24;

/**
 * The surface of a mesh. Drags evaluate it several hundred thousand times in each frame, so each patch is
 * stored as the factors of a polynomial.
 */
class MeshSurface {
  readonly cols: readonly number[];
  readonly rows: readonly number[];
  private readonly factors: Float64Array;

  constructor(mesh: EnvelopeMesh) {
    const { rows, cols } = mesh;
    const stops = envelopeGridStops(mesh);
    this.cols = stops.cols;
    this.rows = stops.rows;
    this.factors = new Float64Array(rows * cols * PATCH);
    for (let i = 0; i < rows; i++)
      for (let j = 0; j < cols; j++) {
        const { top, bottom, left, right } = meshPatch(mesh, i, j);
        const at = (i * cols + j) * PATCH;
        for (const axis of [0, 1] as const)
          this.factors.set(patchFactors(top, bottom, left, right, axis), at + (axis * PATCH) / 2);
      }
  }

  /** Writes the point of the surface to `to`. Outside the mesh, the outermost patches are extended. */
  place(u: number, v: number, to: Point): void {
    const { cols, rows, factors: f } = this;
    const j = cellAt(cols, u);
    const i = cellAt(rows, v);
    const s = (u - cols[j]) / (cols[j + 1] - cols[j] || 1);
    const t = (v - rows[i]) / (rows[i + 1] - rows[i] || 1);
    const k = (i * (cols.length - 1) + j) * PATCH;
    to.x =
      f[k] +
      s * (f[k + 1] + s * (f[k + 2] + s * f[k + 3])) +
      t * (f[k + 4] + s * (f[k + 5] + s * (f[k + 6] + s * f[k + 7]))) +
      t * t * (f[k + 8] + s * f[k + 9] + t * (f[k + 10] + s * f[k + 11]));
    to.y =
      f[k + 12] +
      s * (f[k + 13] + s * (f[k + 14] + s * f[k + 15])) +
      t * (f[k + 16] + s * (f[k + 17] + s * (f[k + 18] + s * f[k + 19]))) +
      t * t * (f[k + 20] + s * f[k + 21] + t * (f[k + 22] + s * f[k + 23]));
  }
}

/** Returns the last cell that begins at or before a position. */
function cellAt(stops: readonly number[], place: number): number {
  let low = 0;
  let high = stops.length - 2;
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if (stops[middle] <= place) low = middle;
    else high = middle - 1;
  }
  return low;
}

/** Returns the factors of a Coons patch on one axis, for 1, s, s², s³, t, ts, ts², ts³, t², t²s, t³, t³s. */
function patchFactors(
  topEdge: Segment,
  bottomEdge: Segment,
  leftEdge: Segment,
  rightEdge: Segment,
  axis: 0 | 1,
): number[] {
  const powers = (edge: Segment): [number, number, number, number] => {
    const [a, b, c, d] = [edge[axis], edge[2 + axis], edge[4 + axis], edge[6 + axis]];
    return [a, 3 * (b - a), 3 * (a - 2 * b + c), d - a + 3 * (b - c)];
  };
  const [top, bottom] = [powers(topEdge), powers(bottomEdge)];
  const [left, right] = [powers(leftEdge), powers(rightEdge)];
  const [a, b, c, d] = [topEdge[axis], topEdge[6 + axis], bottomEdge[6 + axis], bottomEdge[axis]];
  const twist = a - b + c - d;
  return [
    ...top,
    left[1],
    bottom[1] - top[1] + right[1] - left[1] - twist,
    bottom[2] - top[2],
    bottom[3] - top[3],
    left[2],
    right[2] - left[2],
    left[3],
    right[3] - left[3],
  ];
}
