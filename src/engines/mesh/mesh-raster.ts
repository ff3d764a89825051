import { valueAt } from '../../core/geometry/cubic';
import { applyMatrix } from '../../core/geometry/matrix';
import type { Matrix, Rect, Segment } from '../../core/geometry/types';
import { fillGouraudTriangle, type RasterTarget, VERTEX } from './gouraud-triangle';
import { type MeshGrid, type MeshPatch, meshPatch, meshPointRgba } from './mesh-node';

/**
 * Size of the cells in which a patch is drawn, in pixels. Cells are larger where the difference isn't
 * visible.
 */
const MESH_RASTER_CELL = 4;
/** Maximum number of cells along one side of a patch. Visible cells that are too large are split again. */
const MESH_MAX_SUBDIVISIONS = 128;

export interface MeshRaster extends RasterTarget {
  /** The bytes of `pixels`. */
  data: Uint8ClampedArray<ArrayBuffer>;
}

/**
 * Renders a mesh to pixels. `matrix` maps document coordinates to pixels. Later patches cover earlier ones.
 * The colors extend two pixels beyond the border, since callers clip the result.
 */
export function rasterizeMesh(
  mesh: MeshGrid,
  matrix: Readonly<Matrix>,
  width: number,
  height: number,
): MeshRaster {
  const raster = emptyRaster(width, height);
  for (let i = 0; i < mesh.rows; i++)
    for (let j = 0; j < mesh.cols; j++) {
      const patch = mappedPatch(meshPatch(mesh, i, j), matrix);
      if (isInSight(patchBox(patch), raster, 0)) new PatchPainter(raster, patch).paint();
    }
  dilateRaster(raster);
  return raster;
}

/**
 * Returns a box that contains the whole patch. It can be larger than the edges, as the inside may bulge
 * further.
 */
export function patchBox({ top, bottom, left, right, A, B, C, D }: MeshPatch): Rect {
  const range = (axis: 0 | 1): [number, number] => {
    const name = axis ? 'y' : 'x';
    const corners = [A[name], B[name], C[name], D[name]];
    const [rows, cols] = [bulge(axis, top, bottom), bulge(axis, left, right)];
    return [Math.min(...corners) + rows[0] + cols[0], Math.max(...corners) + rows[1] + cols[1]];
  };
  const [x0, x1] = range(0);
  const [y0, y1] = range(1);
  return { x: x0, y: y0, w: x1 - x0, h: y1 - y0 };
}

/** Fills untouched pixels next to drawn ones with the color of a neighbor, and then those next to these. */
function dilateRaster({ width, height, pixels, mask }: RasterTarget): void {
  for (let pass = 0; pass < 2; pass++) {
    const filled: number[] = [];
    for (let row = 0, at = 0; row < height; row++)
      for (let column = 0; column < width; column++, at++) {
        if (mask[at]) continue;
        if (column > 0 && mask[at - 1]) filled.push(at, pixels[at - 1]);
        else if (column < width - 1 && mask[at + 1]) filled.push(at, pixels[at + 1]);
        else if (row > 0 && mask[at - width]) filled.push(at, pixels[at - width]);
        else if (row < height - 1 && mask[at + width]) filled.push(at, pixels[at + width]);
      }
    if (!filled.length) return;
    for (let k = 0; k < filled.length; k += 2) {
      pixels[filled[k]] = filled[k + 1];
      mask[filled[k]] = 2;
    }
  }
}

/** Returns the number of line segments needed to approximate a cubic curve within a tenth of a pixel. */
function stepsForBend([x0, y0, ax, ay, bx, by, x1, y1]: Segment): number {
  const first = Math.hypot(x0 - 2 * ax + bx, y0 - 2 * ay + by);
  const second = Math.hypot(ax - 2 * bx + x1, ay - 2 * by + y1);
  return Math.sqrt((0.75 * Math.max(first, second)) / 0.1);
}

/** Returns the length of the control polygon, which is the maximum length of the curve. */
function controlPolygonLength([x0, y0, ax, ay, bx, by, x1, y1]: Segment): number {
  return Math.hypot(ax - x0, ay - y0) + Math.hypot(bx - ax, by - ay) + Math.hypot(x1 - bx, y1 - by);
}

function emptyRaster(width: number, height: number): MeshRaster {
  const [w, h] = [Math.max(1, Math.ceil(width)), Math.max(1, Math.ceil(height))];
  const data = new Uint8ClampedArray(4 * w * h);
  return { width: w, height: h, data, pixels: new Uint32Array(data.buffer), mask: new Uint8Array(w * h) };
}

function mappedPatch(patch: MeshPatch, matrix: Readonly<Matrix>): MeshPatch {
  const [a, b, c, d, e, f] = matrix;
  const curve = (s: Segment) =>
    s.map((value, k) => (k % 2 ? b * s[k - 1] + d * value + f : a * value + c * s[k + 1] + e)) as Segment;
  const corner = (point: MeshPatch['A']) => ({ ...point, ...applyMatrix(matrix, point.x, point.y) });
  const { top, bottom, left, right, A, B, C, D } = patch;
  return {
    top: curve(top),
    bottom: curve(bottom),
    left: curve(left),
    right: curve(right),
    A: corner(A),
    B: corner(B),
    C: corner(C),
    D: corner(D),
  };
}

/**
 * Returns how far two opposite edges deviate from their chords on one axis: the minimum and maximum,
 * including 0.
 */
function bulge(axis: 0 | 1, ...edges: Segment[]): [number, number] {
  const offsets = edges.flatMap(s => {
    const [start, end] = [s[axis], s[6 + axis]];
    return [s[2 + axis] - start - (end - start) / 3, s[4 + axis] - end + (end - start) / 3];
  });
  return [Math.min(0, ...offsets), Math.max(0, ...offsets)];
}

function isInSight({ x, y, w, h }: Rect, { width, height }: RasterTarget, margin: number): boolean {
  return x + w >= -margin && y + h >= -margin && x <= width + margin && y <= height + margin;
}

/** Draws a patch as cells of two triangles each. */
class PatchPainter {
  private readonly target: RasterTarget;
  private readonly patch: MeshPatch;
  private readonly colors: readonly (readonly number[])[];
  private readonly wantedAcross: number;
  private readonly wantedDown: number;

  constructor(target: RasterTarget, patch: MeshPatch) {
    const { top, bottom, left, right, A, B, C, D } = patch;
    this.target = target;
    this.patch = patch;
    this.colors = [A, B, C, D].map(corner => {
      const [r, g, b, a] = meshPointRgba(corner);
      return [r, g, b, 255 * a];
    });
    const twist = this.stepsForTwist();
    const steps = (...edges: Segment[]) => {
      const longest = Math.max(...edges.map(controlPolygonLength)) / MESH_RASTER_CELL;
      const bent = Math.max(twist, ...edges.map(stepsForBend));
      return Math.max(1, Math.ceil(Math.min(longest, bent)));
    };
    this.wantedAcross = steps(top, bottom);
    this.wantedDown = steps(left, right);
  }

  /**
   * Returns the number of cells needed in each direction if the positions or colors of the corners don't form
   * a parallelogram. Triangles then deviate from the bilinear surface by at most half a color step and a
   * tenth of a pixel.
   */
  private stepsForTwist(): number {
    const [a, b, c, d] = this.colors;
    const { A, B, C, D } = this.patch;
    const color = Math.max(...a.map((_, k) => Math.abs(a[k] - b[k] + c[k] - d[k])));
    const place = Math.hypot(A.x - B.x + C.x - D.x, A.y - B.y + C.y - D.y);
    return Math.sqrt(Math.max(color / 2, place / 0.4));
  }

  paint(): void {
    const across = Math.min(MESH_MAX_SUBDIVISIONS, this.wantedAcross);
    const down = Math.min(MESH_MAX_SUBDIVISIONS, this.wantedDown);
    // At high zoom levels, cells would be visible as flat areas, so they are split again.
    const finerAcross = Math.min(MESH_MAX_SUBDIVISIONS, Math.ceil(this.wantedAcross / across));
    const finerDown = Math.min(MESH_MAX_SUBDIVISIONS, Math.ceil(this.wantedDown / down));
    const isFine = finerAcross === 1 && finerDown === 1;
    this.forEachCell(0, 1, across, 0, 1, down, (v, [tl, tr, bl, br], u0, u1, v0, v1) => {
      if (isFine) {
        this.fillCell(v, tl, tr, bl, br);
        return;
      }
      const xs = [v[tl], v[tr], v[bl], v[br]];
      const ys = [v[tl + 1], v[tr + 1], v[bl + 1], v[br + 1]];
      const [x, y] = [Math.min(...xs), Math.min(...ys)];
      const box = { x, y, w: Math.max(...xs) - x, h: Math.max(...ys) - y };
      // The curves between the corners of a cell extend beyond its box by less than its size.
      if (!isInSight(box, this.target, Math.max(box.w, box.h))) return;
      this.forEachCell(u0, u1, finerAcross, v0, v1, finerDown, (fine, corners) =>
        this.fillCell(fine, ...corners),
      );
    });
  }

  private fillCell(v: Float64Array, tl: number, tr: number, bl: number, br: number): void {
    fillGouraudTriangle(this.target, v, tl, tr, br);
    fillGouraudTriangle(this.target, v, tl, br, bl);
  }

  /** Calls `visit` for each cell in a part of the patch, with the indexes of its corners in `vertices`. */
  private forEachCell(
    u0: number,
    u1: number,
    across: number,
    v0: number,
    v1: number,
    down: number,
    visit: (
      vertices: Float64Array,
      corners: [tl: number, tr: number, bl: number, br: number],
      u0: number,
      u1: number,
      v0: number,
      v1: number,
    ) => void,
  ): void {
    const columns = this.sampleColumns(u0, u1, across);
    const line = (across + 1) * VERTEX;
    // Two rows of vertices that alternate: one above the current cells and one below.
    const vertices = new Float64Array(2 * line);
    const vAt = (row: number) => v0 + ((v1 - v0) * row) / down;
    const uAt = (column: number) => u0 + ((u1 - u0) * column) / across;
    this.sampleRow(vertices, 0, columns, v0);
    for (let row = 0; row < down; row++) {
      const above = row % 2 ? line : 0;
      const below = line - above;
      this.sampleRow(vertices, below, columns, vAt(row + 1));
      for (let column = 0; column < across; column++) {
        const at = column * VERTEX;
        visit(
          vertices,
          [above + at, above + at + VERTEX, below + at, below + at + VERTEX],
          uAt(column),
          uAt(column + 1),
          vAt(row),
          vAt(row + 1),
        );
      }
    }
  }

  /** Returns `u` and the points on the top and bottom edges for each column. */
  private sampleColumns(u0: number, u1: number, across: number): Float64Array {
    const { top, bottom } = this.patch;
    const columns = new Float64Array(5 * (across + 1));
    for (let k = 0; k <= across; k++) {
      const u = u0 + ((u1 - u0) * k) / across;
      columns.set([u, xOn(top, u), yOn(top, u), xOn(bottom, u), yOn(bottom, u)], 5 * k);
    }
    return columns;
  }

  private sampleRow(vertices: Float64Array, offset: number, columns: Float64Array, v: number): void {
    const { left, right, A, B, C, D } = this.patch;
    const [a, b, c, d] = this.colors;
    const [lx, ly, rx, ry] = [xOn(left, v), yOn(left, v), xOn(right, v), yOn(right, v)];
    const mix = (from: number, to: number) => from + (to - from) * v;
    // The left and right ends of the row: positions on the bilinear surface between the corners, and colors.
    const [ax, ay, bx, by] = [mix(A.x, D.x), mix(A.y, D.y), mix(B.x, C.x), mix(B.y, C.y)];
    const [r0, r1] = [mix(a[0], d[0]), mix(b[0], c[0])];
    const [g0, g1] = [mix(a[1], d[1]), mix(b[1], c[1])];
    const [b0, b1] = [mix(a[2], d[2]), mix(b[2], c[2])];
    const [a0, a1] = [mix(a[3], d[3]), mix(b[3], c[3])];
    for (let k = 0, at = offset; k < columns.length; k += 5, at += VERTEX) {
      const u = columns[k];
      vertices[at] = mix(columns[k + 1], columns[k + 3]) + (1 - u) * (lx - ax) + u * (rx - bx);
      vertices[at + 1] = mix(columns[k + 2], columns[k + 4]) + (1 - u) * (ly - ay) + u * (ry - by);
      vertices[at + 2] = r0 + (r1 - r0) * u;
      vertices[at + 3] = g0 + (g1 - g0) * u;
      vertices[at + 4] = b0 + (b1 - b0) * u;
      vertices[at + 5] = a0 + (a1 - a0) * u;
    }
  }
}

function xOn(s: Segment, t: number): number {
  return valueAt(s[0], s[2], s[4], s[6], t);
}

function yOn(s: Segment, t: number): number {
  return valueAt(s[1], s[3], s[5], s[7], t);
}
