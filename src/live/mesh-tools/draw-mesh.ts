import { intersectRect, unionRect } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { applyLinear } from '../../core/geometry/matrix';
import type { Matrix, Point, Rect } from '../../core/geometry/types';
import { contextMatrix, devicePixelRect } from '../../core/render/device-rect';
import type { DrawOptions } from '../../core/render/draw-options';
import { tracedPath } from '../../core/render/trace-path';
import { averageMeshColor } from '../../engines/mesh/expand-mesh';
import {
  isMesh,
  type MeshGrid,
  type MeshNode,
  type MeshPoint,
  meshBounds,
  meshCellPoints,
  meshOutline,
  meshPatch,
  transformMeshPoints,
} from '../../engines/mesh/mesh-node';
import { patchBox, rasterizeMesh } from '../../engines/mesh/mesh-raster';

/** The cached rendering of a mesh at one scale, for a rectangle of device pixels. */
interface MeshPicture {
  grid: MeshGrid;
  matrix: Matrix;
  rect: Rect;
  canvas: HTMLCanvasElement;
}

/** The cached renderings, with the most recent one last. */
const meshRasterCache = new Map<string, MeshPicture>();
/** Total number of pixels in the cache. */
const MOST_PIXELS = 16_000_000;
/**
 * Width of the margin in pixels, in which colors extend beyond the border of the mesh. The border clips it.
 */
const FRINGE = 2;

const outlinePaths = new WeakMap<readonly MeshPoint[], Path2D>();

/** Draws the colors of a mesh, or only its outline in outline view. */
export function drawMesh(
  context: CanvasRenderingContext2D,
  _doc: DocumentView,
  node: Node,
  { outline, outlineColor = '#000', hairline = 1 }: DrawOptions,
): void {
  if (!isMesh(node)) return;
  const border = meshOutlinePath2D(node);
  if (outline) {
    context.strokeStyle = outlineColor;
    context.lineWidth = hairline;
    context.setLineDash([]);
    context.stroke(border);
    return;
  }
  const rect = devicePixelRect(context, meshBounds(node), 0);
  if (!rect) return;
  const picture = pictureOf(node, contextMatrix(context), rect);
  context.save();
  context.clip(border);
  if (picture) {
    context.resetTransform();
    context.drawImage(picture.canvas, picture.rect.x, picture.rect.y);
  } else {
    context.fillStyle = averageMeshColor(node);
    context.fill(border);
  }
  context.restore();
}

export function meshOutlinePath2D({ rows, cols, points }: MeshGrid): Path2D {
  let path = outlinePaths.get(points);
  if (!path) {
    path = tracedPath([{ anchors: meshOutline({ rows, cols, points }), closed: true }]);
    outlinePaths.set(points, path);
  }
  return path;
}

/**
 * Returns a rendering of a mesh for a rectangle of device pixels. Reuses the previous rendering at the same
 * scale, so that only newly visible areas and patches with changed points are drawn.
 */
function pictureOf({ id, rows, cols, points }: MeshNode, matrix: Matrix, rect: Rect): MeshPicture | null {
  if (typeof document === 'undefined') return null;
  const grid = { rows, cols, points };
  const key = [id, ...matrix.slice(0, 4)].join();
  const earlier = meshRasterCache.get(key);
  const known = earlier && rows === earlier.grid.rows && cols === earlier.grid.cols ? earlier : undefined;
  const offset = known ? offsetOfAll(known.grid.points, points) : null;
  const moved = known
    ? moveTo(known, matrix, offset ?? { x: 0, y: 0 })
    : { matrix, rect: { x: 0, y: 0, w: 0, h: 0 } };
  const changed = known && !offset ? changedArea(known.grid, grid, moved.matrix) : null;

  const missing = [...outside(rect, moved.rect), ...(changed ? [intersectRect(rect, changed)] : [])];
  const stale = missing.filter(part => !!part).flatMap(part => wholePixels(part, rect) ?? []);
  // The cached canvas can be reused if its position and size are still right.
  const keeps = known && (!stale.length || sameRect(rect, moved.rect));
  const canvas = keeps ? known.canvas : emptyCanvas(rect);
  const picture: MeshPicture = { grid, matrix: moved.matrix, rect: keeps ? moved.rect : rect, canvas };
  const context = stale.length ? canvas.getContext('2d') : null;
  if (stale.length && !context) return null;
  if (known && !keeps) context?.drawImage(known.canvas, moved.rect.x - rect.x, moved.rect.y - rect.y);
  for (const part of stale) paintPart(context!, picture, part);
  meshRasterCache.delete(key);
  meshRasterCache.set(key, picture);
  forgetOldPictures();
  return picture;
}

/**
 * Moves a rendering to a new view of the same scale, for a mesh that was moved by `offset`. Rounds to whole
 * pixels: an error of half a pixel isn't visible in the colors, and the border is always drawn exactly.
 */
function moveTo(
  { matrix: [a, b, c, d, e, f], rect }: MeshPicture,
  to: Matrix,
  offset: Point,
): Pick<MeshPicture, 'matrix' | 'rect'> {
  const by = applyLinear(to, offset.x, offset.y);
  const [dx, dy] = [Math.round(to[4] + by.x - e), Math.round(to[5] + by.y - f)];
  const matrix: Matrix = [a, b, c, d, e + dx - by.x, f + dy - by.y];
  return { matrix, rect: { ...rect, x: rect.x + dx, y: rect.y + dy } };
}

const PLACES = ['x', 'lx', 'rx', 'ux', 'dx', 'y', 'ly', 'ry', 'uy', 'dy'] as const;

/** Returns how far a mesh was moved, or null if it was changed in another way. */
function offsetOfAll(before: readonly MeshPoint[], after: readonly MeshPoint[]): Point | null {
  if (before === after) return { x: 0, y: 0 };
  const [x, y] = [after[0].x - before[0].x, after[0].y - before[0].y];
  const isMoved = after.every((point, k) => {
    const old = before[k];
    if (point.c !== old.c || point.a !== old.a) return false;
    return PLACES.every((key, i) => Math.abs(point[key] - old[key] - (i < 5 ? x : y)) < 1e-6);
  });
  return isMoved ? { x, y } : null;
}

/**
 * Returns the bounding box, in device pixels, of all patches with a changed corner, before and after the
 * change.
 */
function changedArea(before: MeshGrid, after: MeshGrid, matrix: Matrix): Rect | null {
  let area: Rect | null = null;
  for (let i = 0; i < after.rows; i++)
    for (let j = 0; j < after.cols; j++) {
      const corners = meshCellPoints(after, i, j);
      if (corners.every(k => before.points[k] === after.points[k])) continue;
      for (const { points } of [before, after]) {
        const mapped = transformMeshPoints(
          corners.map(k => points[k]),
          matrix,
        );
        // The corners are in clockwise order, but grid points are stored row by row.
        const [A, B, C, D] = mapped;
        area = unionRect(area, patchBox(meshPatch({ rows: 1, cols: 1, points: [A, B, D, C] }, 0, 0)));
      }
    }
  return area;
}

/** Returns the parts of a rectangle that another one doesn't cover. */
function outside(rect: Rect, cover: Rect): Rect[] {
  const shared = intersectRect(rect, cover);
  if (!shared || !(shared.w > 0 && shared.h > 0)) return [rect];
  const { x, y, w, h } = rect;
  const [right, bottom] = [shared.x + shared.w, shared.y + shared.h];
  return [
    { x, y, w, h: shared.y - y },
    { x, y: bottom, w, h: y + h - bottom },
    { x, y: shared.y, w: shared.x - x, h: shared.h },
    { x: right, y: shared.y, w: x + w - right, h: shared.h },
  ].filter(part => part.w > 0 && part.h > 0);
}

/** Expands a part of a rectangle to whole pixels and adds a margin, as colors spread to adjacent pixels. */
function wholePixels(part: Rect, within: Rect): Rect | null {
  const x = Math.floor(part.x) - FRINGE;
  const y = Math.floor(part.y) - FRINGE;
  const w = Math.ceil(part.x + part.w) + FRINGE - x;
  const h = Math.ceil(part.y + part.h) + FRINGE - y;
  return intersectRect({ x, y, w, h }, within);
}

/**
 * Redraws a part of a rendering. Also calculates a margin around it, from which colors spread into the part.
 */
function paintPart(context: CanvasRenderingContext2D, { grid, matrix, rect }: MeshPicture, part: Rect): void {
  const [a, b, c, d, e, f] = matrix;
  const [x, y] = [part.x - FRINGE, part.y - FRINGE];
  const size = [part.w + 2 * FRINGE, part.h + 2 * FRINGE] as const;
  const raster = rasterizeMesh(grid, [a, b, c, d, e - x, f - y], ...size);
  const image = new ImageData(raster.data, raster.width, raster.height);
  context.putImageData(image, x - rect.x, y - rect.y, FRINGE, FRINGE, part.w, part.h);
}

function sameRect(a: Rect, b: Rect): boolean {
  return a.x === b.x && a.y === b.y && a.w === b.w && a.h === b.h;
}

function emptyCanvas({ w, h }: Rect): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = w;
  canvas.height = h;
  return canvas;
}

function forgetOldPictures(): void {
  let pixels = 0;
  for (const { canvas } of meshRasterCache.values()) pixels += canvas.width * canvas.height;
  for (const [key, { canvas }] of meshRasterCache) {
    if (pixels <= MOST_PIXELS || meshRasterCache.size === 1) return;
    meshRasterCache.delete(key);
    pixels -= canvas.width * canvas.height;
  }
}
