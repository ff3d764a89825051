/*
 * Turns a closed outline into a mesh grid. The outline is first split into four sides, which also
 * suggest a grid size, and a Coons surface is spanned between them. Points are then laid out row
 * by row with handles that follow that surface, and colors are assigned last from each point's
 * place in the grid.
 */
import { clamp } from '../../base/numbers';
import type { Anchor, Point, Segment } from '../../core/geometry/types';
import { mixColors } from '../paint/color';
import { coonsSurface, type SurfacePoint } from './coons';
import {
  type MeshDirection,
  type MeshGrid,
  type MeshPoint,
  makeMeshPoint,
  withMeshHandle,
} from './mesh-node';
import { divideSide, type MeshSides, meshGridSize, meshSidesOfPath, sidePointAt } from './mesh-sides';

/** Where a new mesh has highlights. */
export type MeshAppearance = 'flat' | 'center' | 'edge';

export interface MeshOptions {
  /** Without these, the grid has a line at each anchor. */
  rows?: number;
  cols?: number;
  color?: string;
  appearance?: MeshAppearance;
  /** How close the highlights are to white, from 0 to 1. */
  highlight?: number;
  opacity?: number;
}

/** Creates a mesh that fills a closed outline. */
export function meshFromPath(anchors: readonly Anchor[], options: MeshOptions = {}): MeshGrid {
  const { color = '#ffffff', appearance = 'flat', highlight = 1, opacity = 1 } = options;
  const sides = meshSidesOfPath(anchors);
  const natural = meshGridSize(sides);
  // A missing, zero or NaN count falls back to the natural one. A value such as 0.3 rounds to 0
  // and is raised to 1, as later steps divide by the count.
  const rows = Math.max(1, Math.round(options.rows || natural.rows));
  const cols = Math.max(1, Math.round(options.cols || natural.cols));
  const light = mixColors(color, '#ffffff', clamp(highlight, 0, 1));
  const points = coonsGrid(sides, rows, cols, color).map((point, index) => {
    // Undoes the row-by-row order of `coonsGrid`: with 3 columns a row has 4 points, so index 6 is
    // row 1, column 2.
    const [row, col] = [Math.floor(index / (cols + 1)), index % (cols + 1)];
    const isBorder = row === 0 || col === 0 || row === rows || col === cols;
    // With 'center' only inner points are light, so a grid with a single row or column gets no
    // highlight.
    const isLight = appearance !== 'flat' && isBorder === (appearance === 'edge');
    return { ...point, a: opacity, c: isLight ? light : color };
  });
  return { rows, cols, points };
}

/**
 * Returns the grid points on the surface between four sides. Points on the border are exactly on the sides.
 */
export function coonsGrid(sides: MeshSides, rows: number, cols: number, color: string): MeshPoint[] {
  const top = divideSide(sides.top, cols);
  const bottom = divideSide(sides.bottom, cols);
  const left = divideSide(sides.left, rows);
  const right = divideSide(sides.right, rows);
  const points: MeshPoint[] = [];
  for (let r = 0; r <= rows; r++)
    for (let c = 0; c <= cols; c++) {
      const { p, su, sv } = surfaceAt(sides, c / cols, r / rows);
      // At corners, the top or bottom side decides the position, but handles come from both
      // adjoining sides.
      const along = r === 0 ? top : r === rows ? bottom : null;
      const down = c === 0 ? left : c === cols ? right : null;
      const { x, y } = along ? joint(along, c) : down ? joint(down, r) : p;
      let point = makeMeshPoint(x, y, color);
      const handle = (direction: MeshDirection, end: Point) => {
        point = withMeshHandle(point, direction, end);
      };
      const offset = (by: Point, share: number): Point => ({ x: x + by.x * share, y: y + by.y * share });
      // A cubic's handle is a third of the derivative at its end. `su` covers the whole width, so
      // with 4 columns the share is 1/12. Border points take the divided side's own control points
      // instead, which keeps the outline's shape.
      if (c > 0) handle('l', along ? endControl(along[c - 1]) : offset(su, -1 / (3 * cols)));
      if (c < cols) handle('r', along ? startControl(along[c]) : offset(su, 1 / (3 * cols)));
      if (r > 0) handle('u', down ? endControl(down[r - 1]) : offset(sv, -1 / (3 * rows)));
      if (r < rows) handle('d', down ? startControl(down[r]) : offset(sv, 1 / (3 * rows)));
      points.push(point);
    }
  return points;
}

function surfaceAt(sides: MeshSides, u: number, v: number): SurfacePoint {
  const edges = {
    top: sidePointAt(sides.top, u),
    bottom: sidePointAt(sides.bottom, u),
    left: sidePointAt(sides.left, v),
    right: sidePointAt(sides.right, v),
  };
  const [A, B] = [sidePointAt(sides.top, 0).p, sidePointAt(sides.top, 1).p];
  // The bottom side runs left to right, so its start is D and the corners are passed clockwise.
  const [D, C] = [sidePointAt(sides.bottom, 0).p, sidePointAt(sides.bottom, 1).p];
  return coonsSurface(edges, [A, B, C, D], u, v);
}

/** Returns the start of piece `i`, or the end of the last piece. */
function joint(pieces: readonly Segment[], i: number): Point {
  // There is one more joint than pieces, so the last index reuses the last piece. `pieces` must
  // not be empty.
  const [x0, y0, , , , , x1, y1] = pieces[Math.min(i, pieces.length - 1)];
  return i < pieces.length ? { x: x0, y: y0 } : { x: x1, y: y1 };
}

function startControl([, , x, y]: Segment): Point {
  return { x, y };
}

function endControl([, , , , x, y]: Segment): Point {
  return { x, y };
}
