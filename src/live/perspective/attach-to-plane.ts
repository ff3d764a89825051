import { geometricBounds } from '../../core/bounds/node-bounds';
import { pointsBounds, transformedRectCorners } from '../../core/bounds/rects';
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

/** So often what was put on a plane is moved back to where it was seen before. */
const CORRECTIONS = 3;

/**
 * Puts objects on a plane of the grid, inside a transaction, where they stay as large as they are and where they are seen.
 * Answers the groups that hold them.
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
    // What lies on a plane already is flat: its whole group can be taken elsewhere.
    if (!art || !parent || perspectiveGroupOf(doc, parent.id)) return [];
    const matrix = matrixOntoPlane(frame, art, planeCentrePoint(grid, plane, offset));
    if (matrix) transformNodes(doc, [id], matrix, ENLARGED);
    const group = createPerspectiveGroup(grid, plane, offset);
    doc.insert(group, parent.id, parent.children!.indexOf(id));
    doc.move(id, group.id);
    return group.id;
  });
}

/** Takes a group to another plane, where it is seen at the same place and as large as before. */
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
  const middle = middleOf(art);
  const seen = projectPlanePoint(from, middle.x, middle.y);
  const matrix = pagePlaneMatrix(to, seen, art, planeAttachScale(from, middle.x, middle.y));
  if (!matrix) return group.id;
  transformNodes(doc, group.children, matrix, ENLARGED);
  const { ox, oy } = grid;
  const { grid: _, page: __, ...live } = group.live;
  doc.update(group.id, { live: { ...live, plane, offset, ox, oy } });
  return group.id;
}

/** How much larger art is seen at a place than it is: by its height on a wall, by its area on the floor. */
function planeAttachScale(frame: PlaneFrame, u: number, v: number): number {
  if (frame.plane === 'floor') return planeScaleAt(frame, u, v);
  const slopes = homographyJacobian(frame.H, u, v);
  return slopes ? Math.hypot(slopes[2], slopes[3]) : 1;
}

/**
 * Takes a box of art onto a plane so that its middle is seen at a point of the page, `scale` times as large as it is. It
 * gets smaller where one of its corners would come too close to the eye. Null where the plane isn't seen there.
 */
function pagePlaneMatrix(frame: PlaneFrame, seen: Point, art: Rect, scale = 1): Matrix | null {
  const at = unprojectToPlane(frame, seen.x, seen.y);
  if (!at) return null;
  const { H, cam } = frame;
  const wanted = scale / Math.max(1e-6, planeAttachScale(frame, at.x, at.y));
  const nearer = (Math.abs(H[6]) * art.w + Math.abs(H[7]) * art.h) / (2 * cam.d);
  const largest = nearer > 0 ? planeDepthAt(frame, at.x, at.y) / 2 / nearer : wanted;
  const middle = middleOf(art);
  const enlarged = scaleMatrix(Math.min(wanted, largest));
  return multiplyMatrix(
    translateMatrix(at.x, at.y),
    multiplyMatrix(enlarged, translateMatrix(-middle.x, -middle.y)),
  );
}

/** The middle of the box in which a flat box is seen that a matrix has put on a plane. */
function projectedBoxCentre(frame: PlaneFrame, box: Rect, matrix: Matrix): Point {
  const corners = transformedRectCorners(box, matrix).map(({ x, y }) => projectPlanePoint(frame, x, y));
  return middleOf(pointsBounds(corners));
}

/** Where the middle of a drawn plane is seen. */
function planeCentrePoint(grid: PerspectiveGrid, plane: PerspectivePlane, offset: number): Point | null {
  const { left, right, height } = grid.extent;
  const [a, b] = { left: [left, height], right: [right, height], floor: [right, left] }[plane];
  return projectGridPoint(perspectiveCamera(grid), plane, offset, a / 2, b / 2);
}

/** Puts art where it is seen now, or in the middle of a plane that isn't seen there. */
function matrixOntoPlane(frame: PlaneFrame, art: Rect, centre: Point | null): Matrix | null {
  const seen = middleOf(art);
  let matrix = pagePlaneMatrix(frame, seen, art);
  if (!matrix) return centre && pagePlaneMatrix(frame, centre, art);
  // In perspective the middle of a thing isn't seen in the middle of its image.
  const errorOf = (tried: Matrix): Point => {
    const centre = projectedBoxCentre(frame, art, tried);
    return { x: seen.x - centre.x, y: seen.y - centre.y };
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

function middleOf({ x, y, w, h }: Rect): Point {
  return { x: x + w / 2, y: y + h / 2 };
}
