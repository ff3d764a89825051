import { geometricBounds } from '../../core/bounds/node-bounds';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { transformAnchors } from '../../core/geometry/curves';
import { applyMatrix, IDENTITY_MATRIX, invertMatrix, multiplyMatrix } from '../../core/geometry/matrix';
import type { Anchor, Matrix, Point } from '../../core/geometry/types';
import type { DimensionRef } from './dimension-record';

type BoxRef = Extract<DimensionRef, { box: unknown }>;

/**
 * Updates a position in an object's bounding box after the object was rotated or reflected, so that it stays
 * on the same corner or edge. This is necessary because the bounding box doesn't rotate. `point` is the
 * previous position on the page.
 */
export function turnedBox(doc: DocumentView, ref: BoxRef, old: Node, now: Node, point: Point): BoxRef {
  const matrix = turnBetween(old, now);
  if (!matrix) return ref;
  const { x, y } = applyMatrix(matrix, point.x, point.y);
  const bounds = geometricBounds(doc, now);
  if (!bounds) return ref;
  const [fx, fy] = ref.box;
  const box: BoxRef['box'] = [
    bounds.w > 1e-6 ? (x - bounds.x) / bounds.w : fx,
    bounds.h > 1e-6 ? (y - bounds.y) / bounds.h : fy,
  ];
  return Math.abs(box[0] - fx) + Math.abs(box[1] - fy) < 1e-9 ? ref : { ...ref, box };
}

/**
 * Returns whether a matrix keeps each corner of a bounding box in its place, so that the box isn't rotated or
 * mirrored.
 */
const isUpright = ([a, b, c, d]: Matrix): boolean => a > 0 && d > 0 && Math.abs(b) + Math.abs(c) < 1e-9;

/**
 * Returns the matrix that rotated or reflected an object as a whole. Returns null if the object is still
 * upright or was changed in another way.
 */
export function turnBetween(old: Node, now: Node): Matrix | null {
  const matrix = matrixBetween(old, now);
  return matrix && isUpright(matrix) ? null : matrix;
}

/**
 * Returns the matrix that transformed an object as a whole, or null if its shape was changed in another way.
 */
function matrixBetween(old: Node, now: Node): Matrix | null {
  if (old.type === 'path' && now.type === 'path') return matrixOfAnchors(old.anchors, now.anchors);
  const [before, after] = [old, now].map(node => ('transform' in node && node.transform) || IDENTITY_MATRIX);
  return multiplyMatrix(after as Matrix, invertMatrix(before as Matrix));
}

function matrixOfAnchors(old: readonly Anchor[], now: readonly Anchor[]): Matrix | null {
  if (old === now || old.length !== now.length) return null;
  const corner = old.findIndex((_, i) => Math.abs(areaOf(frameAt(old, i))) > 1e-6);
  if (corner < 0) return null;
  const matrix = multiplyMatrix(frameAt(now, corner), invertMatrix(frameAt(old, corner)));
  const moved = transformAnchors(old, matrix);
  return moved.every(({ x, y }, i) => Math.hypot(x - now[i].x, y - now[i].y) < 1e-3) ? matrix : null;
}

const areaOf = ([a, b, c, d]: Matrix): number => a * d - b * c;

/** Returns the matrix that maps the unit square to an anchor and its two neighbors. */
function frameAt(anchors: readonly Anchor[], index: number): Matrix {
  const { x, y } = anchors[index];
  const next = anchors[(index + 1) % anchors.length];
  const last = anchors.at(index - 1)!;
  return [next.x - x, next.y - y, last.x - x, last.y - y, x, y];
}
