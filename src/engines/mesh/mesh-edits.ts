import { clamp } from '../../base/numbers';
import { nearestOnSegment, splitCubic } from '../../core/geometry/curves';
import { distanceBetween } from '../../core/geometry/points';
import type { Segment } from '../../core/geometry/types';
import { patchColumnCurve, patchRowCurve } from './coons';
import { hitMeshLine, meshPatchAt } from './mesh-hits';
import {
  type BareGrid,
  type GridPoint,
  type MeshDirection,
  type MeshGrid,
  type MeshPoint,
  makeMeshPoint,
  meshColumnEdge,
  meshHandle,
  meshPatch,
  meshPointIndex,
  meshRowCol,
  meshRowEdge,
  mixMeshPoints,
  translateMeshPoint,
  withMeshHandle,
} from './mesh-node';

/** `h` is along the rows, `v` along the columns. */
export type MeshAxis = 'h' | 'v';

/** The handles of a point along an axis, towards the previous and the next point. */
const HANDLES: Record<MeshAxis, readonly [MeshDirection, MeshDirection]> = { h: ['l', 'r'], v: ['u', 'd'] };
const ACROSS: Record<MeshAxis, MeshAxis> = { h: 'v', v: 'h' };

/** Inserts a line between column `j` and the next one. Keeps the shape of the surface. */
export function insertMeshColumn(mesh: MeshGrid, j: number, t: number): MeshGrid {
  return insertLine(mesh, 'h', j, t);
}

/** Inserts a line between row `i` and the next one. Keeps the shape of the surface. */
export function insertMeshRow(mesh: MeshGrid, i: number, t: number): MeshGrid {
  return insertLine(mesh, 'v', i, t);
}

/**
 * Adds a point to a mesh, either on a grid line within `tolerance` or inside a patch. Returns the new mesh
 * and the index of the point, or null outside the mesh.
 */
export function addMeshPoint(
  mesh: MeshGrid,
  x: number,
  y: number,
  tolerance = 0,
): { mesh: MeshGrid; k: number } | null {
  const line = tolerance > 0 ? hitMeshLine(mesh, x, y, tolerance) : null;
  if (line) {
    const { kind, i, j } = line;
    const t = apart(line.t);
    const wider = kind === 'h' ? insertMeshColumn(mesh, j, t) : insertMeshRow(mesh, i, t);
    const [row, col] = kind === 'h' ? [i, j + 1] : [i + 1, j];
    return { mesh: wider, k: meshPointIndex(wider, row, col) };
  }
  const at = meshPatchAt(mesh, x, y);
  if (!at) return null;
  const { i, j, s, t } = at;
  const finer = insertMeshRow(insertMeshColumn(mesh, j, apart(s)), i, apart(t));
  return { mesh: finer, k: meshPointIndex(finer, i + 1, j + 1) };
}

/** Removes an inner column. Restores the edges that it had split. */
export function deleteMeshColumn<P extends GridPoint>(mesh: MeshGrid<P>, j: number): MeshGrid<P> {
  return deleteLine(mesh, 'h', j);
}

/** Removes an inner row. Restores the edges that it had split. */
export function deleteMeshRow<P extends GridPoint>(mesh: MeshGrid<P>, i: number): MeshGrid<P> {
  return deleteLine(mesh, 'v', i);
}

/** Removes all inner lines through the points. Returns the mesh itself if there are none. */
export function withoutLinesThrough(mesh: MeshGrid, indexes: Iterable<number>): MeshGrid {
  const rows = new Set<number>();
  const cols = new Set<number>();
  for (const index of indexes) {
    const [row, col] = meshRowCol(mesh, index);
    rows.add(row);
    cols.add(col);
  }
  // Starts with the last lines, so that the indexes of the others stay valid.
  const inner = (lines: Set<number>, end: number) =>
    [...lines].filter(at => at > 0 && at < end).sort((a, b) => b - a);
  const narrower = inner(cols, mesh.cols).reduce((left, col) => deleteMeshColumn(left, col), mesh);
  return inner(rows, mesh.rows).reduce((left, row) => deleteMeshRow(left, row), narrower);
}

/** Moves a point along its row (`h`) or column (`v`) without changing the shape of the line. */
export function slideMeshPoint<P extends GridPoint>(
  mesh: MeshGrid<P>,
  k: number,
  axis: MeshAxis,
  u: number,
): MeshGrid<P> {
  const line = lineThrough(mesh, k, axis);
  if (!line) return mesh;
  const [first, second] = splitCubic(line, clamp(u, 0.02, 0.98));
  const [back, ahead] = HANDLES[axis];
  const step = stepOf(mesh, axis);
  const points = [...mesh.points];
  const point = points[k];
  const moved = translateMeshPoint(point, first[6] - point.x, first[7] - point.y);
  const bent = withMeshHandle(moved, back, { x: first[4], y: first[5] });
  points[k] = withMeshHandle(bent, ahead, { x: second[2], y: second[3] });
  points[k - step] = withMeshHandle(points[k - step], ahead, { x: first[2], y: first[3] });
  points[k + step] = withMeshHandle(points[k + step], back, { x: second[4], y: second[5] });
  return { rows: mesh.rows, cols: mesh.cols, points };
}

/**
 * Returns the position on the row or column of a point that is nearest to a given position, or null if the
 * point can't slide.
 */
export function nearestSlide(
  mesh: BareGrid,
  k: number,
  x: number,
  y: number,
): { axis: MeshAxis; u: number; d: number } | null {
  let best: { axis: MeshAxis; u: number; d: number } | null = null;
  for (const axis of ['h', 'v'] as const) {
    const line = lineThrough(mesh, k, axis);
    const nearest = line && nearestOnSegment(line, x, y);
    if (nearest && (!best || nearest.d < best.d)) best = { axis, u: nearest.t, d: nearest.d };
  }
  return best;
}

/** Inserts a line of points across `axis`, between line `at` and the next one. */
function insertLine(mesh: MeshGrid, axis: MeshAxis, at: number, t: number): MeshGrid {
  const isColumn = axis === 'h';
  const [back, ahead] = HANDLES[axis];
  const [before, after] = HANDLES[ACROSS[axis]];
  const lines = isColumn ? mesh.rows : mesh.cols;
  const edgeAt = (line: number) => (isColumn ? meshRowEdge(mesh, line, at) : meshColumnEdge(mesh, at, line));
  const indexAt = (line: number, along: number) =>
    isColumn ? meshPointIndex(mesh, line, along) : meshPointIndex(mesh, along, line);

  const points = [...mesh.points];
  const added: MeshPoint[] = [];
  for (let line = 0; line <= lines; line++) {
    const [first, second] = splitCubic(edgeAt(line), t);
    const [from, to] = [indexAt(line, at), indexAt(line, at + 1)];
    points[from] = withMeshHandle(points[from], ahead, { x: first[2], y: first[3] });
    points[to] = withMeshHandle(points[to], back, { x: second[4], y: second[5] });
    const { c, a } = mixMeshPoints(points[from], points[to], t);
    const point = withMeshHandle(makeMeshPoint(first[6], first[7], c, a), back, { x: first[4], y: first[5] });
    added.push(withMeshHandle(point, ahead, { x: second[2], y: second[3] }));
  }
  for (let line = 0; line < lines; line++) {
    const patch = isColumn ? meshPatch(mesh, line, at) : meshPatch(mesh, at, line);
    const curve = isColumn ? patchColumnCurve(patch, t) : patchRowCurve(patch, t);
    added[line] = withMeshHandle(added[line], after, { x: curve[2], y: curve[3] });
    added[line + 1] = withMeshHandle(added[line + 1], before, { x: curve[4], y: curve[5] });
  }
  if (!isColumn) {
    points.splice(meshPointIndex(mesh, at + 1, 0), 0, ...added);
    return { rows: mesh.rows + 1, cols: mesh.cols, points };
  }
  for (let row = mesh.rows; row >= 0; row--) points.splice(meshPointIndex(mesh, row, at + 1), 0, added[row]);
  return { rows: mesh.rows, cols: mesh.cols + 1, points };
}

/** Removes an inner line across `axis`. */
function deleteLine<P extends GridPoint>(mesh: MeshGrid<P>, axis: MeshAxis, at: number): MeshGrid<P> {
  const isColumn = axis === 'h';
  if (!(at > 0 && at < (isColumn ? mesh.cols : mesh.rows))) return mesh;
  const [back, ahead] = HANDLES[axis];
  const step = stepOf(mesh, axis);
  const isGone = (k: number) => meshRowCol(mesh, k)[isColumn ? 1 : 0] === at;
  const points = [...mesh.points];
  mesh.points.forEach((point, k) => {
    if (!isGone(k)) return;
    const ratio = handleSplitRatio(point, axis);
    const stretch = (index: number, direction: MeshDirection, by: number) => {
      const neighbor = points[index];
      const { x, y } = meshHandle(neighbor, direction);
      const end = { x: neighbor.x + (x - neighbor.x) / by, y: neighbor.y + (y - neighbor.y) / by };
      points[index] = withMeshHandle(neighbor, direction, end);
    };
    stretch(k - step, ahead, ratio);
    stretch(k + step, back, 1 - ratio);
  });
  return {
    rows: mesh.rows - (isColumn ? 0 : 1),
    cols: mesh.cols - (isColumn ? 1 : 0),
    points: points.filter((_, k) => !isGone(k)),
  };
}

/** Returns the two edges next to a point, joined to a single curve, or null on the border. */
function lineThrough(mesh: BareGrid, k: number, axis: MeshAxis): Segment | null {
  const [row, col] = meshRowCol(mesh, k);
  const isRow = axis === 'h';
  const at = isRow ? col : row;
  if (!(at > 0 && at < (isRow ? mesh.cols : mesh.rows))) return null;
  const before = isRow ? meshRowEdge(mesh, row, col - 1) : meshColumnEdge(mesh, row - 1, col);
  const after = isRow ? meshRowEdge(mesh, row, col) : meshColumnEdge(mesh, row, col);
  return mergeCubicPieces(before, after, handleSplitRatio(mesh.points[k], axis));
}

/** Restores a cubic curve that was split at `ratio`. */
function mergeCubicPieces(first: Segment, second: Segment, ratio: number): Segment {
  const [x0, y0, ax, ay] = first;
  const [, , , , bx, by, x1, y1] = second;
  return [
    x0,
    y0,
    x0 + (ax - x0) / ratio,
    y0 + (ay - y0) / ratio,
    x1 + (bx - x1) / (1 - ratio),
    y1 + (by - y1) / (1 - ratio),
    x1,
    y1,
  ];
}

/** Returns the ratio at which a point splits its line, based on the lengths of its handles. */
function handleSplitRatio(point: GridPoint, axis: MeshAxis): number {
  const [before, after] = HANDLES[axis].map(direction =>
    distanceBetween(point, meshHandle(point, direction)),
  );
  return before + after > 0 ? clamp(before / (before + after), 0.02, 0.98) : 0.5;
}

/** Returns the index difference between neighboring points along an axis. */
function stepOf({ cols }: Pick<MeshGrid, 'cols'>, axis: MeshAxis): number {
  return axis === 'h' ? 1 : cols + 1;
}

/** Keeps a new point away from its neighbors. */
function apart(t: number): number {
  return clamp(t, 0.001, 0.999);
}
