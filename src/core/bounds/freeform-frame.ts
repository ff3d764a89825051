import { isPathOrCompound } from '../document/appearance';
import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import type { FreeformPaint, Paint } from '../document/paint-types';
import { subpathsBounds, transformAnchors } from '../geometry/curves';
import { applyMatrix, IDENTITY_MATRIX, invertMatrix, multiplyMatrix, rotateMatrix } from '../geometry/matrix';
import type { Frame, Matrix, Point, Rect, Subpath } from '../geometry/types';
import { frameAngleOf } from './frame-angle';
import { rotatedFrameBounds } from './frame-bounds';
import { angleThroughMatrix, pointsBounds, transformedRectCorners } from './rects';
import { strokedBounds } from './stroked-bounds';

const UNIT_SQUARE: Rect = { x: 0, y: 0, w: 1, h: 1 };
const UNIT_CORNERS = transformedRectCorners(UNIT_SQUARE, IDENTITY_MATRIX);

/** Where a freeform gradient lies, and the part of it that an object shows. */
export interface FreeformPlace {
  /** Leads from the unit square, in which the colour points lie, onto the document. */
  matrix: Matrix;
  /** The width of that square on the document divided by its height. */
  aspect: number;
  /** The sides of what is shown, in the unit square: left, top, right and bottom. */
  shown: [left: number, top: number, right: number, bottom: number];
}

/** The turned box that freeform gradients fit on an object. A straight line is as thick as its stroke there. */
function freeformFrame(doc: DocumentView, node: Node): Frame | null {
  const angle = frameAngleOf(node);
  const bounds = rotatedFrameBounds(doc, node, angle);
  if (!bounds) return null;
  const { x, y, w, h } = bounds;
  const thickness = node.strokeWidth || 1;
  const [dx, dy] = [w, h].map(side => (side > 0 ? 0 : thickness / 2));
  return { x: x - dx, y: y - dy, w: w + 2 * dx, h: h + 2 * dy, angle };
}

function frameToDocument({ x, y, w, h, angle }: Frame): Matrix {
  return multiplyMatrix(rotateMatrix(angle), [w, 0, 0, h, x, y]);
}

/** The same of outlines that turned with their object. */
export function outlinesFrame(subpaths: readonly Subpath[], angle: number): Matrix | null {
  const back = rotateMatrix(-angle);
  const upright = subpaths.map(({ anchors, closed }) => ({
    anchors: transformAnchors(anchors, back),
    closed,
  }));
  const bounds = subpathsBounds(angle ? upright : subpaths);
  return bounds && frameToDocument({ ...bounds, angle });
}

/** Null for an object without a place. The colours go on a little beyond it, for strokes and smooth edges. */
export function freeformPlace(
  doc: DocumentView,
  node: Node,
  { frame: own }: FreeformPaint,
): FreeformPlace | null {
  const frame = freeformFrame(doc, node);
  if (!frame) return null;
  const box = frameToDocument(frame);
  const matrix = own ?? box;
  const [a, b, c, d] = matrix;
  if (!(Math.abs(a * d - b * c) > 1e-9)) return null;
  const [w, h] = [Math.hypot(a, b), Math.hypot(c, d)];
  const toSquare = invertMatrix(matrix);
  const corners = own ? transformedRectCorners(UNIT_SQUARE, multiplyMatrix(toSquare, box)) : UNIT_CORNERS;
  // Effects, arrowheads and sharp corners lead out of the object's own frame.
  const around = isPathOrCompound(node) && strokedBounds(doc, node);
  const area = pointsBounds([...corners, ...(around ? transformedRectCorners(around, toSquare) : [])]);
  const margin = Math.max(0, node.strokeWidth ?? 0) + 1;
  const [mx, my] = [margin / w, margin / h];
  return {
    matrix,
    aspect: w / h,
    shown: [area.x - mx, area.y - my, area.x + area.w + mx, area.y + area.h + my],
  };
}

/** Leads from the unit square onto the part of the document that a place shows. */
export function shownMatrix({ matrix, shown: [left, top, right, bottom] }: FreeformPlace): Matrix {
  return multiplyMatrix(matrix, [right - left, 0, 0, bottom - top, left, top]);
}

export function freeformPointAt({ matrix }: Pick<FreeformPlace, 'matrix'>, u: number, v: number): Point {
  return applyMatrix(matrix, u, v);
}

export function freeformPositionOf(
  { matrix }: FreeformPlace,
  x: number,
  y: number,
): { u: number; v: number } {
  const at = applyMatrix(invertMatrix(matrix), x, y);
  return { u: at.x, v: at.y };
}

/** A freeform gradient that stays where it lies on an object, whatever becomes of the object. */
export function fixFreeform<P extends Paint | null | undefined>(doc: DocumentView, node: Node, paint: P): P {
  if (paint?.type !== 'freeform' || paint.frame) return paint;
  const frame = freeformFrame(doc, node);
  return frame ? { ...paint, frame: frameToDocument(frame) } : paint;
}

/** Whether an object's frame goes through a matrix as all that lies in it does: neither mirrored nor slanted. */
export function frameGoesThrough(node: Node, matrix: Readonly<Matrix>): boolean {
  const [a, b, c, d] = withinFrame(node, matrix);
  return a > 0 && d > 0 && Math.abs(b) + Math.abs(c) < 1e-6 * (a + d);
}

/** A freeform gradient that fits the frame that an object has after a matrix, mirrored where what lies in it is. */
export function mirrorFreeform<P extends Paint | null | undefined>(
  node: Node,
  paint: P,
  matrix: Readonly<Matrix>,
): P {
  const [a, , , d] = withinFrame(node, matrix);
  if (paint?.type !== 'freeform' || (a >= 0 && d >= 0)) return paint;
  const points = paint.points.map(point => ({
    ...point,
    x: a < 0 ? 1 - point.x : point.x,
    y: d < 0 ? 1 - point.y : point.y,
  }));
  return { ...paint, points };
}

/** What a matrix does to that which lies in an object's frame, beside taking it along with that. */
function withinFrame(node: Node, matrix: Readonly<Matrix>): Matrix {
  const angle = frameAngleOf(node);
  const back = rotateMatrix(-angleThroughMatrix(angle, matrix));
  return multiplyMatrix(back, multiplyMatrix(matrix, rotateMatrix(angle)));
}
