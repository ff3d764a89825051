import { clamp } from '../../base/numbers';
import { reverseSegment } from '../../core/geometry/curves';
import type { Matrix, Rect, Segment } from '../../core/geometry/types';
import { type MeshGrid, type MeshPoint, meshBounds, meshPatch } from './mesh-node';

/**
 * Number of bytes of a patch without its colors: the flag, and twelve points with two 32-bit numbers each.
 */
const PLACES = 1 + 12 * 8;

/**
 * How far a mesh reaches in the space of its shading. Browsers draw shadings in a bitmap that ends at a whole
 * number, and colors on its right edge would show up as a hairline on the left.
 */
export const MESH_REACH = 0.98;

/**
 * Encodes the patches of a mesh for a PDF shading of type 6, whose coordinates range from 0 to `MESH_REACH`.
 * `matrix` maps them to the document. `valuesOf` returns the color components of a point, or its opacity for
 * a mask, from 0 to 1.
 */
export function meshShadingData(
  mesh: MeshGrid,
  valuesOf: (point: MeshPoint) => readonly number[],
): { bytes: Uint8Array<ArrayBuffer>; matrix: Matrix } {
  const { rows, cols } = mesh;
  const { x, y, size } = coordinateRange(mesh);
  const corner = 2 * valuesOf(mesh.points[0]).length;
  const bytes = new Uint8Array((PLACES + 4 * corner) * rows * cols);
  const view = new DataView(bytes.buffer);
  let at = 0;
  const place = (offset: number) => {
    view.setUint32(at, Math.round(clamp(offset / size, 0, 1) * 0xffffffff));
    at += 4;
  };
  const level = (value: number) => {
    view.setUint16(at, Math.round(clamp(value, 0, 1) * 0xffff));
    at += 2;
  };

  for (let i = 0; i < rows; i++)
    for (let j = 0; j < cols; j++) {
      const { top, right, bottom, left, A, B, C, D } = meshPatch(mesh, i, j);
      // Flag 0: the patch doesn't share an edge with the previous one.
      view.setUint8(at++, 0);
      const border = [
        ...top,
        ...after(right),
        ...after(reverseSegment(bottom)),
        ...after(reverseSegment(left)).slice(0, 4),
      ];
      for (let k = 0; k < border.length; k += 2) {
        place(border[k] - x);
        place(border[k + 1] - y);
      }
      for (const point of [A, B, C, D]) for (const value of valuesOf(point)) level(value);
    }
  const scale = size / MESH_REACH;
  return { bytes, matrix: [scale, 0, 0, scale, x, y] };
}

/** Returns the square that contains all points and handles. It is never empty. */
function coordinateRange(mesh: MeshGrid): { x: number; y: number; size: number } {
  const { x, y, w, h }: Rect = meshBounds(mesh);
  let [xmin, xmax, ymin, ymax] = [x, x + w, y, y + h];
  for (const point of mesh.points) {
    xmin = Math.min(xmin, point.x, point.lx, point.rx, point.ux, point.dx);
    xmax = Math.max(xmax, point.x, point.lx, point.rx, point.ux, point.dx);
    ymin = Math.min(ymin, point.y, point.ly, point.ry, point.uy, point.dy);
    ymax = Math.max(ymax, point.y, point.ly, point.ry, point.uy, point.dy);
  }
  return { x: xmin, y: ymin, size: Math.max(xmax - xmin, ymax - ymin, 1e-6) };
}

/** Returns an edge without its start point, which is the end of the previous edge. */
function after(edge: Segment): number[] {
  return edge.slice(2);
}
