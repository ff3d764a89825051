import { frameAngleOf } from '../../core/bounds/frame-angle';
import { rotatedFrameBounds } from '../../core/bounds/frame-bounds';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { applyMatrix, invertMatrix, multiplyMatrix, rotateMatrix } from '../../core/geometry/matrix';
import type { Frame, Matrix, Point } from '../../core/geometry/types';

/** The turned box that a freeform gradient's points are measured in; null for an object without an area. */
export function freeformFrame(doc: DocumentView, node: Node): Frame | null {
  const angle = frameAngleOf(node);
  const bounds = rotatedFrameBounds(doc, node, angle);
  return bounds && bounds.w > 0 && bounds.h > 0 ? { ...bounds, angle } : null;
}

/** Leads from the unit square onto the frame. */
export function freeformFrameMatrix({ x, y, w, h, angle }: Frame): Matrix {
  return multiplyMatrix(rotateMatrix(angle), [w, 0, 0, h, x, y]);
}

export function freeformPointAt(frame: Frame, u: number, v: number): Point {
  return applyMatrix(freeformFrameMatrix(frame), u, v);
}

export function freeformPositionOf(frame: Frame, x: number, y: number): { u: number; v: number } {
  const at = applyMatrix(invertMatrix(freeformFrameMatrix(frame)), x, y);
  return { u: at.x, v: at.y };
}
