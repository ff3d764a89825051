import { newId } from '../../core/document/ids';
import type { Node, NodeBase } from '../../core/document/node';
import type { ColorFields } from '../../core/document/paint-types';
import { EPSILON } from '../../core/geometry/cubic';
import { subpathBounds } from '../../core/geometry/curves';
import type { Anchor, Matrix, Point, Rect, Segment } from '../../core/geometry/types';
import { hexToRgb, mixColors } from '../paint/color';

declare module '../../core/document/node' {
  interface NodeKinds {
    mesh: MeshNode;
  }
}

/** A grid point with the ends of its four handles. A handle that ends on the point doesn't exist. */
export interface GridPoint extends Point {
  /** Handles to the previous and the next column. */
  lx: number;
  ly: number;
  rx: number;
  ry: number;
  /** Handles to the rows above and below. */
  ux: number;
  uy: number;
  dx: number;
  dy: number;
}

/** A point of a gradient mesh. */
export interface MeshPoint extends GridPoint {
  /** `#rrggbb`. */
  c: string;
  /** Opacity. Defaults to 1. */
  a?: number;
  /** The linked global swatch. Ignored if its color no longer matches `c`. */
  link?: ColorFields;
}

/**
 * A grid of `rows` × `cols` patches. The points are stored row by row from the top, with one more in each
 * direction than there are patches.
 */
export interface MeshGrid<P extends GridPoint = MeshPoint> {
  readonly rows: number;
  readonly cols: number;
  readonly points: readonly P[];
}

/** A grid whose points may have no colors. */
export type BareGrid = MeshGrid<GridPoint>;

/** A gradient mesh, whose colors are interpolated between the points of a grid. It has no fill or stroke. */
export interface MeshNode extends NodeBase, MeshGrid {
  type: 'mesh';
}

export type MeshDirection = 'l' | 'r' | 'u' | 'd';

/**
 * The area between four adjacent points. The top and bottom edges go to the right, the left and right edges
 * go down.
 */
export interface MeshPatch<P extends GridPoint = MeshPoint> {
  top: Segment;
  bottom: Segment;
  left: Segment;
  right: Segment;
  /** The corners, clockwise from the top left. */
  A: P;
  B: P;
  C: P;
  D: P;
}

/** An edge of the grid, from point (`i`, `j`) to the next point in its row (`h`) or column (`v`). */
export interface MeshGridCurve {
  kind: 'h' | 'v';
  i: number;
  j: number;
  curve: Segment;
}

export function isMesh(node: Node | null | undefined): node is MeshNode {
  return node?.type === 'mesh';
}

/** Creates a point without handles. */
export function makeMeshPoint(x: number, y: number, c = '#ffffff', a = 1): MeshPoint {
  return { x, y, c, a, lx: x, ly: y, rx: x, ry: y, ux: x, uy: y, dx: x, dy: y };
}

export function makeMeshNode(
  rows: number,
  cols: number,
  points: readonly MeshPoint[],
  extra: Partial<MeshNode> = {},
): MeshNode {
  return {
    id: newId('m'),
    type: 'mesh',
    name: '',
    rows,
    cols,
    points,
    hidden: false,
    locked: false,
    opacity: 1,
    blendMode: 'normal',
    effects: [],
    ...extra,
  };
}

export function meshPointIndex({ cols }: Pick<BareGrid, 'cols'>, row: number, col: number): number {
  return row * (cols + 1) + col;
}

/** Returns the row and column of a point. */
export function meshRowCol({ cols }: Pick<BareGrid, 'cols'>, index: number): [row: number, col: number] {
  return [Math.floor(index / (cols + 1)), index % (cols + 1)];
}

/** Returns the directions in which a point can have handles. Leaves out those that point out of the grid. */
export function meshHandleDirections(mesh: BareGrid, index: number): MeshDirection[] {
  const [row, col] = meshRowCol(mesh, index);
  const directions: MeshDirection[] = [];
  if (col > 0) directions.push('l');
  if (col < mesh.cols) directions.push('r');
  if (row > 0) directions.push('u');
  if (row < mesh.rows) directions.push('d');
  return directions;
}

export function meshHandle(point: GridPoint, direction: MeshDirection): Point {
  return { x: point[`${direction}x`], y: point[`${direction}y`] };
}

export function withMeshHandle<P extends GridPoint>(point: P, direction: MeshDirection, { x, y }: Point): P {
  return { ...point, [`${direction}x`]: x, [`${direction}y`]: y };
}

export function hasMeshHandle(point: GridPoint, direction: MeshDirection): boolean {
  const end = meshHandle(point, direction);
  return Math.abs(end.x - point.x) > EPSILON || Math.abs(end.y - point.y) > EPSILON;
}

/** Returns the edge from a point to the next one in its row. */
export function meshRowEdge(mesh: BareGrid, row: number, col: number): Segment {
  const a = mesh.points[meshPointIndex(mesh, row, col)];
  const b = mesh.points[meshPointIndex(mesh, row, col + 1)];
  return [a.x, a.y, a.rx, a.ry, b.lx, b.ly, b.x, b.y];
}

/** Returns the edge from a point to the one below. */
export function meshColumnEdge(mesh: BareGrid, row: number, col: number): Segment {
  const a = mesh.points[meshPointIndex(mesh, row, col)];
  const b = mesh.points[meshPointIndex(mesh, row + 1, col)];
  return [a.x, a.y, a.dx, a.dy, b.ux, b.uy, b.x, b.y];
}

export function meshPatch<P extends GridPoint>(mesh: MeshGrid<P>, i: number, j: number): MeshPatch<P> {
  const [A, B, C, D] = meshCellPoints(mesh, i, j).map(index => mesh.points[index]);
  return {
    top: meshRowEdge(mesh, i, j),
    bottom: meshRowEdge(mesh, i + 1, j),
    left: meshColumnEdge(mesh, i, j),
    right: meshColumnEdge(mesh, i, j + 1),
    A,
    B,
    C,
    D,
  };
}

/** Returns the indexes of a patch's corners, clockwise from the top left. */
export function meshCellPoints(mesh: BareGrid, i: number, j: number): [number, number, number, number] {
  const top = meshPointIndex(mesh, i, j);
  const bottom = meshPointIndex(mesh, i + 1, j);
  return [top, top + 1, bottom + 1, bottom];
}

/** Returns all edges of the grid: first those of the rows, then those of the columns. */
export function meshGridCurves(mesh: BareGrid): MeshGridCurve[] {
  const { rows, cols } = mesh;
  const curves: MeshGridCurve[] = [];
  for (let i = 0; i <= rows; i++)
    for (let j = 0; j < cols; j++) curves.push({ kind: 'h', i, j, curve: meshRowEdge(mesh, i, j) });
  for (let i = 0; i < rows; i++)
    for (let j = 0; j <= cols; j++) curves.push({ kind: 'v', i, j, curve: meshColumnEdge(mesh, i, j) });
  return curves;
}

const outlines = new WeakMap<readonly GridPoint[], Anchor[]>();

/** Returns the closed outline, clockwise from the top left point. */
export function meshOutline(mesh: BareGrid): Anchor[] {
  const known = outlines.get(mesh.points);
  if (known) return known;
  const { rows, cols, points } = mesh;
  const border: Anchor[] = [];
  const add = (row: number, col: number, before: MeshDirection, after: MeshDirection) => {
    const point = points[meshPointIndex(mesh, row, col)];
    const [from, to] = [meshHandle(point, before), meshHandle(point, after)];
    border.push({ x: point.x, y: point.y, ix: from.x, iy: from.y, ox: to.x, oy: to.y });
  };
  for (let col = 0; col < cols; col++) add(0, col, col ? 'l' : 'd', 'r');
  for (let row = 0; row < rows; row++) add(row, cols, row ? 'u' : 'l', 'd');
  for (let col = cols; col > 0; col--) add(rows, col, col < cols ? 'r' : 'u', 'l');
  for (let row = rows; row > 0; row--) add(row, 0, row < rows ? 'd' : 'r', 'u');
  outlines.set(points, border);
  return border;
}

export function meshBounds(mesh: BareGrid): Rect {
  return subpathBounds(meshOutline(mesh), true)!;
}

const gridPaths = new WeakMap<readonly GridPoint[], Path2D>();

/** Returns a path with all lines of the grid, for strokes. */
export function meshGridPath2D(mesh: BareGrid): Path2D {
  const known = gridPaths.get(mesh.points);
  if (known) return known;
  const path = new Path2D();
  const add = ([x0, y0, ax, ay, bx, by, x1, y1]: Segment, isFirst: boolean) => {
    if (isFirst) path.moveTo(x0, y0);
    path.bezierCurveTo(ax, ay, bx, by, x1, y1);
  };
  const { rows, cols } = mesh;
  for (let i = 0; i <= rows; i++) for (let j = 0; j < cols; j++) add(meshRowEdge(mesh, i, j), j === 0);
  for (let j = 0; j <= cols; j++) for (let i = 0; i < rows; i++) add(meshColumnEdge(mesh, i, j), i === 0);
  gridPaths.set(mesh.points, path);
  return path;
}

/** Transforms points and their handles. */
export function transformMeshPoints<P extends GridPoint>(points: readonly P[], m: Readonly<Matrix>): P[] {
  const [a, b, c, d, e, f] = m;
  const x = (px: number, py: number) => a * px + c * py + e;
  const y = (px: number, py: number) => b * px + d * py + f;
  return points.map(p => ({
    ...p,
    x: x(p.x, p.y),
    y: y(p.x, p.y),
    lx: x(p.lx, p.ly),
    ly: y(p.lx, p.ly),
    rx: x(p.rx, p.ry),
    ry: y(p.rx, p.ry),
    ux: x(p.ux, p.uy),
    uy: y(p.ux, p.uy),
    dx: x(p.dx, p.dy),
    dy: y(p.dx, p.dy),
  }));
}

export function translateMeshPoint<P extends GridPoint>(point: P, dx: number, dy: number): P {
  return transformMeshPoints([point], [1, 0, 0, 1, dx, dy])[0];
}

/** Returns red, green and blue from 0 to 255, and alpha from 0 to 1. */
export function meshPointRgba({ c, a = 1 }: MeshPoint): [number, number, number, number] {
  const { r, g, b } = hexToRgb(c);
  return [r, g, b, a];
}

/** Interpolates the color and opacity of two points. */
export function mixMeshPoints(
  from: MeshPoint,
  to: MeshPoint,
  t: number,
): Required<Pick<MeshPoint, 'c' | 'a'>> {
  const [a, b] = [from.a ?? 1, to.a ?? 1];
  return { c: mixColors(from.c, to.c, t), a: a + (b - a) * t };
}
