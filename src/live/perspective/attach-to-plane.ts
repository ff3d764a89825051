import { geometricBounds } from '../../core/bounds/node-bounds';
import { pointsBounds, rectCenter, transformedRectCorners } from '../../core/bounds/rects';
import { transformNodes } from '../../core/bounds/transform-nodes';
import { ENLARGED } from '../../core/bounds/transform-options';
import type { Document } from '../../core/document/document';
import { multiplyMatrix, scaleMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Matrix, Point, Rect } from '../../core/geometry/types';
import { perspectiveCamera, projectGridPoint } from './camera';
import { docPerspectiveGrid } from './document-grid';
import type { PerspectiveGrid, PerspectivePlane } from './perspective-grid';
import {
  attachmentArtBounds,
  attachmentFrame,
  createPerspectiveGroup,
  isPerspectiveAttachment,
  type PerspectiveAttachment,
  perspectiveGroupOf,
} from './perspective-group';
import {
  gridPlaneFrame,
  homographyJacobian,
  type PlaneFrame,
  planeDepthAt,
  planeScaleAt,
  projectPlanePoint,
  unprojectToPlane,
} from './plane-frame';
import { ensureStoredGrid } from './store-grid';

/** The number of iterations that correct the position of an attached object. */
const CORRECTIONS = 3;

/**
 * Attaches objects to a plane of the grid. They keep their visible size and position. Returns the ids of the
 * groups that contain them. Must run inside a transaction.
 */
export function attachToPlane(doc: Document, ids: readonly string[], plane: PerspectivePlane): string[] {
  ensureStoredGrid(doc);
  const grid = docPerspectiveGrid(doc);
  const offset = grid.planes[plane];
  const frame = gridPlaneFrame(grid, plane, offset);
  return ids.flatMap(id => {
    const node = doc.get(id);
    if (!node || node.type === 'layer' || node.type === 'root') return [];
    if (isPerspectiveAttachment(node)) return reattachToPlane(doc, node, plane, offset);
    const art = geometricBounds(doc, node);
    const parent = doc.parentOf(id);
    // Objects inside a perspective group are already flat; only the whole group can be attached elsewhere.
    if (!art || !parent || perspectiveGroupOf(doc, parent.id)) return [];
    const matrix = matrixOntoPlane(frame, art, planeCentrePoint(grid, plane, offset));
    if (matrix) transformNodes(doc, [id], matrix, ENLARGED);
    const group = createPerspectiveGroup(grid, plane, offset);
    doc.insert(group, parent.id, parent.children!.indexOf(id));
    doc.move(id, group.id);
    return group.id;
  });
}

/** Moves a perspective group to another plane, keeping its visible position and size. */
function reattachToPlane(
  doc: Document,
  group: PerspectiveAttachment,
  plane: PerspectivePlane,
  offset: number,
): string {
  const art = attachmentArtBounds(doc, group);
  if (!art) return group.id;
  const grid = docPerspectiveGrid(doc);
  const [from, to] = [attachmentFrame(doc, group), gridPlaneFrame(grid, plane, offset)];
  const middle = rectCenter(art);
  const seen = projectPlanePoint(from, middle.x, middle.y);
  const matrix = pagePlaneMatrix(to, seen, art, planeAttachScale(from, middle.x, middle.y));
  if (!matrix) return group.id;
  transformNodes(doc, group.children, matrix, ENLARGED);
  const { ox, oy } = grid;
  const { grid: _, page: __, ...live } = group.live;
  doc.update(group.id, { live: { ...live, plane, offset, ox, oy } });
  return group.id;
}

/** Returns how much the projection enlarges art at a point: by height on walls, by area on the floor. */
function planeAttachScale(frame: PlaneFrame, u: number, v: number): number {
  if (frame.plane === 'floor') return planeScaleAt(frame, u, v);
  const slopes = homographyJacobian(frame.H, u, v);
  return slopes ? Math.hypot(slopes[2], slopes[3]) : 1;
}

/**
 * Returns the matrix that puts a box of art on a plane. Its center is then visible at `seen`, and its visible
 * size is `scale` times its own. It gets smaller if a corner would come too close to the camera. Returns null
 * if the plane isn't visible at `seen`.
 */
function pagePlaneMatrix(frame: PlaneFrame, seen: Point, art: Rect, scale = 1): Matrix | null {
  const at = unprojectToPlane(frame, seen.x, seen.y);
  if (!at) return null;
  const { H, cam } = frame;
  const wanted = scale / Math.max(1e-6, planeAttachScale(frame, at.x, at.y));
  const nearer = (Math.abs(H[6]) * art.w + Math.abs(H[7]) * art.h) / (2 * cam.d);
  const largest = nearer > 0 ? planeDepthAt(frame, at.x, at.y) / 2 / nearer : wanted;
  const middle = rectCenter(art);
  const enlarged = scaleMatrix(Math.min(wanted, largest));
  return multiplyMatrix(
    translateMatrix(at.x, at.y),
    multiplyMatrix(enlarged, translateMatrix(-middle.x, -middle.y)),
  );
}

/** Returns the center of the projected bounding box of a flat box after `matrix` was applied. */
function projectedBoxCentre(frame: PlaneFrame, box: Rect, matrix: Matrix): Point {
  const corners = transformedRectCorners(box, matrix).map(({ x, y }) => projectPlanePoint(frame, x, y));
  return rectCenter(pointsBounds(corners));
}

/** Returns the projected center of the drawn part of a plane. */
function planeCentrePoint(grid: PerspectiveGrid, plane: PerspectivePlane, offset: number): Point | null {
  const { left, right, height } = grid.extent;
  const [a, b] = { left: [left, height], right: [right, height], floor: [right, left] }[plane];
  return projectGridPoint(perspectiveCamera(grid), plane, offset, a / 2, b / 2);
}

/**
 * Returns the matrix that keeps art at its visible position or, if the plane isn't visible there, moves it to
 * the center of the plane.
 */
function matrixOntoPlane(frame: PlaneFrame, art: Rect, center: Point | null): Matrix | null {
  const seen = rectCenter(art);
  let matrix = pagePlaneMatrix(frame, seen, art);
  if (!matrix) return center && pagePlaneMatrix(frame, center, art);
  // The center of an object isn't projected to the center of its image, so correct the position step by step.
  const errorOf = (tried: Matrix): Point => {
    const center = projectedBoxCentre(frame, art, tried);
    return { x: seen.x - center.x, y: seen.y - center.y };
  };
  let error = errorOf(matrix);
  const aim = { ...seen };
  for (let i = 0; i < CORRECTIONS; i++) {
    aim.x += error.x;
    aim.y += error.y;
    const better = pagePlaneMatrix(frame, aim, art);
    const left = better && errorOf(better);
    if (!left || Math.hypot(left.x, left.y) >= Math.hypot(error.x, error.y)) break;
    [matrix, error] = [better, left];
  }
  return matrix;
}
