import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import { rotateMatrix } from '../geometry/matrix';
import type { Frame, Rect } from '../geometry/types';
import { frameAngleOf } from './frame-angle';
import { sharedBounds } from './node-bounds';
import { normalizeAngle, unionRect } from './rects';

/** Returns the bounds of a node in a frame that is rotated by `angle` around the document's origin. */
export function rotatedFrameBounds(
  doc: DocumentView,
  node: Node | null | undefined,
  angle: number,
  visual = false,
): Rect | null {
  const space = angle ? rotateMatrix(-angle) : null;
  const bounds = sharedBounds(doc, node, visual ? 'visual' : 'geometric', space);
  return bounds && { ...bounds };
}

/**
 * Returns the bounds of nodes in their common rotated frame, or unrotated bounds if their rotations differ.
 */
export function selectionFrameBounds(doc: DocumentView, ids: Iterable<string>, visual = false): Frame | null {
  const nodes = Array.from(ids).flatMap(id => doc.get(id) ?? []);
  const angle = commonAngle(nodes);
  let union: Rect | null = null;
  for (const node of nodes) union = unionRect(union, rotatedFrameBounds(doc, node, angle, visual));
  return union && { ...union, angle };
}

/** Returns the common rotation of all nodes' frames, or 0 if they differ. */
export function commonAngle(nodes: readonly Node[]): number {
  let common: number | null = null;
  for (const node of nodes) {
    const angle = frameAngleOf(node);
    common ??= angle;
    if (angle !== common && Math.abs(normalizeAngle(angle - common)) > 1e-6) return 0;
  }
  return common ?? 0;
}
