import { clamp } from '../../base/numbers';
import { makeAnchor } from '../../core/geometry/curves';
import { applyMatrix, IDENTITY_MATRIX } from '../../core/geometry/matrix';
import type { Anchor, Matrix, Point, Rect } from '../../core/geometry/types';
import { distortSubpaths } from '../../engines/distortion/distort-subpaths';
import type { WarpOptions } from '../../engines/distortion/effect-options';
import { normalizeWarp, warpMapping } from '../../engines/distortion/warp';
import {
  deleteMeshColumn,
  deleteMeshRow,
  insertMeshColumn,
  insertMeshRow,
} from '../../engines/mesh/mesh-edits';
import { type GridPoint, meshOutline } from '../../engines/mesh/mesh-node';
import { contentsCorners, envelopeFrame, envelopeMapping, envelopeTolerance } from './envelope-mapping';
import type { EnvelopeMesh, EnvelopeRecord } from './envelope-records';
import { envelopeGridStops, envelopeMeshPoint } from './mesh-surface';

/** The maximum number of rows or columns. */
export const MOST_LINES = 50;

export function clampEnvelopeGrid(count: unknown): number {
  return clamp(Math.round(Number(count)) || 1, 1, MOST_LINES);
}

/** Creates a mesh on a surface defined over the unit square. The handles are tangents of the surface. */
export function meshFromMapping(
  surface: (u: number, v: number) => Point,
  rowCount: number,
  colCount: number,
): EnvelopeMesh {
  const [rows, cols] = [clampEnvelopeGrid(rowCount), clampEnvelopeGrid(colCount)];
  /** Returns the derivative of the surface along one axis, one-sided at the border. */
  const slope = (place: number, at: (place: number) => Point): Point => {
    const [before, after] = [Math.max(0, place - 1e-4), Math.min(1, place + 1e-4)];
    const [from, to] = [at(before), at(after)];
    return { x: (to.x - from.x) / (after - before), y: (to.y - from.y) / (after - before) };
  };
  const points: GridPoint[] = [];
  for (let r = 0; r <= rows; r++)
    for (let c = 0; c <= cols; c++) {
      const [u, v] = [c / cols, r / rows];
      const { x, y } = surface(u, v);
      const along = slope(u, place => surface(place, v));
      const down = slope(v, place => surface(u, place));
      const [left, right] = [c && -1 / (3 * cols), c < cols ? 1 / (3 * cols) : 0];
      const [up, below] = [r && -1 / (3 * rows), r < rows ? 1 / (3 * rows) : 0];
      points.push({
        x,
        y,
        lx: x + along.x * left,
        ly: y + along.y * left,
        rx: x + along.x * right,
        ry: y + along.y * right,
        ux: x + down.x * up,
        uy: y + down.y * up,
        dx: x + down.x * below,
        dy: y + down.y * below,
      });
    }
  return { rows, cols, points };
}

/** Creates a mesh that doesn't distort the contents of a box. */
export function flatEnvelopeMesh(
  { x, y, w, h }: Rect,
  rows: number,
  cols: number,
  frame: Readonly<Matrix> = IDENTITY_MATRIX,
): EnvelopeMesh {
  return meshFromMapping((u, v) => applyMatrix(frame, x + u * w, y + v * h), rows, cols);
}

/** Creates a mesh with the same distortion as a warp. */
export function meshFromWarp(
  warp: Partial<WarpOptions> | undefined,
  bounds: Rect,
  rows: number,
  cols: number,
  frame: Readonly<Matrix> = IDENTITY_MATRIX,
): EnvelopeMesh {
  const bend = warpMapping(normalizeWarp(warp), bounds);
  const at = { x: 0.5, y: 0.5 };
  const surface = (u: number, v: number) => {
    bend(bounds.x + u * bounds.w, bounds.y + v * bounds.h, at);
    return applyMatrix(frame, at.x, at.y);
  };
  return meshFromMapping(surface, rows, cols);
}

/** Returns the number of rows and columns needed to approximate a warp. */
function warpMeshGrid(warp: Partial<WarpOptions> | undefined): { rows: number; cols: number } {
  const { style, bend, vertical, distortH, distortV } = normalizeWarp(warp);
  if (!bend && !distortH && !distortV) return { rows: 1, cols: 1 };
  const [along, across] = LINES_OF_WARPS[style] ?? [4, 2];
  return vertical ? { rows: along, cols: across } : { rows: across, cols: along };
}

/** The number of cells along and across the bend, for styles that need other values than 4 and 2. */
const LINES_OF_WARPS: { readonly [S in WarpOptions['style']]?: readonly [number, number] } = {
  wave: [8, 2],
  flag: [6, 2],
  fisheye: [6, 6],
  twist: [6, 6],
  inflate: [4, 4],
  squeeze: [4, 4],
  bulge: [4, 4],
};

const warpMeshes = new WeakMap<EnvelopeRecord, { bounds: Rect; mesh: EnvelopeMesh }>();

/** Returns the mesh for editing an envelope: its own, or one equivalent to its warp. */
export function envelopeEditMesh(live: EnvelopeRecord, bounds: Rect | null): EnvelopeMesh | null {
  if (live.mode === 'mesh' && live.mesh) return live.mesh;
  if (!bounds) return null;
  const known = warpMeshes.get(live);
  if (known?.bounds === bounds) return known.mesh;
  const { rows, cols } = warpMeshGrid(live.warp);
  const mesh = meshFromWarp(live.warp, bounds, rows, cols, envelopeFrame({ live }));
  warpMeshes.set(live, { bounds, mesh });
  return mesh;
}

/** Returns the same surface with evenly spaced lines. Returns the same object if nothing changes. */
export function regridEnvelopeMesh(mesh: EnvelopeMesh, rowCount: number, colCount: number): EnvelopeMesh {
  const [rows, cols] = [clampEnvelopeGrid(rowCount), clampEnvelopeGrid(colCount)];
  if (rows === mesh.rows && cols === mesh.cols && !mesh.colStops && !mesh.rowStops) return mesh;
  return meshFromMapping((u, v) => envelopeMeshPoint(mesh, u, v), rows, cols);
}

/** Inserts a line between column `j` and the next one without changing the surface. */
export function insertEnvelopeColumn(mesh: EnvelopeMesh, j: number, t: number): EnvelopeMesh {
  const colStops = splitStop(envelopeGridStops(mesh).cols, j, t);
  return { ...withoutColors(insertMeshColumn(colored(mesh), j, t)), ...rowStopsOf(mesh), colStops };
}

/** Inserts a line between row `i` and the next one without changing the surface. */
export function insertEnvelopeRow(mesh: EnvelopeMesh, i: number, t: number): EnvelopeMesh {
  const rowStops = splitStop(envelopeGridStops(mesh).rows, i, t);
  return { ...withoutColors(insertMeshRow(colored(mesh), i, t)), ...colStopsOf(mesh), rowStops };
}

export function deleteEnvelopeColumn(mesh: EnvelopeMesh, j: number): EnvelopeMesh {
  if (!(j > 0 && j < mesh.cols)) return mesh;
  const colStops = envelopeGridStops(mesh).cols.toSpliced(j, 1);
  return { ...deleteMeshColumn(mesh, j), ...rowStopsOf(mesh), colStops };
}

export function deleteEnvelopeRow(mesh: EnvelopeMesh, i: number): EnvelopeMesh {
  if (!(i > 0 && i < mesh.rows)) return mesh;
  const rowStops = envelopeGridStops(mesh).rows.toSpliced(i, 1);
  return { ...deleteMeshRow(mesh, i), ...colStopsOf(mesh), rowStops };
}

/** Returns the distorted border of the contents' bounds. */
export function envelopeOutline(live: EnvelopeRecord, bounds: Rect | null): Anchor[] | null {
  if (live.mode === 'mesh' && live.mesh) return meshOutline(live.mesh);
  const mapping = envelopeMapping(live, bounds);
  if (!mapping || !bounds) return null;
  const box = contentsCorners(live, bounds).map(({ x, y }) => makeAnchor(x, y));
  const tolerance = envelopeTolerance(live.options?.fidelity ?? 50, Math.hypot(bounds.w, bounds.h));
  return distortSubpaths([{ anchors: box, closed: true }], mapping, { tolerance })[0].anchors;
}

function splitStop(stops: readonly number[], at: number, t: number): number[] {
  return stops.toSpliced(at + 1, 0, stops[at] + t * (stops[at + 1] - stops[at]));
}

const rowStopsOf = ({ rowStops }: EnvelopeMesh) => rowStops && { rowStops };
const colStopsOf = ({ colStops }: EnvelopeMesh) => colStops && { colStops };

function colored({ rows, cols, points }: EnvelopeMesh) {
  return { rows, cols, points: points.map(point => ({ ...point, c: '#000000' })) };
}

function withoutColors({ rows, cols, points }: ReturnType<typeof insertMeshColumn>): EnvelopeMesh {
  return { rows, cols, points: points.map(({ c: _, a: __, ...place }) => place) };
}
