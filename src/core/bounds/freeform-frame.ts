import { isPathOrCompound } from '../document/appearance';
import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import type { FreeformPaint, Paint } from '../document/paint-types';
import { applyMatrix, invertMatrix, multiplyMatrix, rotateMatrix } from '../geometry/matrix';
import type { Frame, Matrix, Point, Rect } from '../geometry/types';
import { frameAngleOf } from './frame-angle';
import { rotatedFrameBounds } from './frame-bounds';
import { angleThroughMatrix, pointsBounds, rectCorners, transformedRectCorners } from './rects';
import { strokedBounds } from './stroked-bounds';

const UNIT_SQUARE: Rect = { x: 0, y: 0, w: 1, h: 1 };
const UNIT_CORNERS = rectCorners(UNIT_SQUARE);

/** The position of a freeform gradient, and the part of it that an object shows. */
export interface FreeformPlace {
  /** Maps the unit square with the color points to the document. */
  matrix: Matrix;
  /** Width of that square in the document divided by its height. */
  aspect: number;
  /** Sides of the visible part in the unit square: left, top, right and bottom. */
  shown: [left: number, top: number, right: number, bottom: number];
}

/**
 * Returns the rotated box of an object that freeform gradients fit. For a straight line it is as thick as the
 * stroke.
 */
function freeformFrame(doc: DocumentView, node: Node): Frame | null {
  const angle = frameAngleOf(node);
  const bounds = rotatedFrameBounds(doc, node, angle);
  if (!bounds) return null;
  const { x, y, w, h } = bounds;
  const thickness = node.strokeWidth || 1;
  const [dx, dy] = [w, h].map(side => (side > 0 ? 0 : thickness / 2));
  return { x: x - dx, y: y - dy, w: w + 2 * dx, h: h + 2 * dy, angle };
}

/** Returns the matrix from the unit square to a frame. */
export function freeformFrameMatrix({ x, y, w, h, angle }: Frame): Matrix {
  return multiplyMatrix(rotateMatrix(angle), [w, 0, 0, h, x, y]);
}

/**
 * Returns where a freeform gradient is on an object, or null if the object has no position. The visible part
 * is slightly larger than the object, for strokes and smooth edges.
 */
export function freeformPlace(
  doc: DocumentView,
  node: Node,
  { frame: own }: FreeformPaint,
): FreeformPlace | null {
  const frame = freeformFrame(doc, node);
  if (!frame) return null;
  const box = freeformFrameMatrix(frame);
  const matrix = own ?? box;
  const [a, b, c, d] = matrix;
  if (!(Math.abs(a * d - b * c) > 1e-9)) return null;
  const [w, h] = [Math.hypot(a, b), Math.hypot(c, d)];
  const toSquare = invertMatrix(matrix);
  const corners = own ? transformedRectCorners(UNIT_SQUARE, multiplyMatrix(toSquare, box)) : UNIT_CORNERS;
  // Effects, arrowheads and sharp corners can reach beyond the object's own frame.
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

/** Returns the matrix from the unit square to the visible part in the document. */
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

/**
 * Returns a freeform gradient that keeps its current position in the document, even if the object changes.
 */
export function fixFreeform<P extends Paint | null | undefined>(doc: DocumentView, node: Node, paint: P): P {
  if (paint?.type !== 'freeform' || paint.frame) return paint;
  const frame = freeformFrame(doc, node);
  return frame ? { ...paint, frame: freeformFrameMatrix(frame) } : paint;
}

/**
 * Whether a matrix neither mirrors nor skews an object relative to its frame. The frame then transforms like
 * its contents.
 */
export function frameGoesThrough(node: Node, matrix: Readonly<Matrix>): boolean {
  const [a, b, c, d] = withinFrame(node, matrix);
  return a > 0 && d > 0 && Math.abs(b) + Math.abs(c) < 1e-6 * (a + d);
}

/**
 * Mirrors a freeform gradient that fits its object's frame, if the matrix mirrors the contents of the frame.
 */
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

/** Returns what a matrix does to the contents of an object's frame, relative to the transformed frame. */
function withinFrame(node: Node, matrix: Readonly<Matrix>): Matrix {
  const angle = frameAngleOf(node);
  const back = rotateMatrix(-angleThroughMatrix(angle, matrix));
  return multiplyMatrix(back, multiplyMatrix(matrix, rotateMatrix(angle)));
}
