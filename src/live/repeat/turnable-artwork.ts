import { clippingPath, sharedBounds } from '../../core/bounds/node-bounds';
import { containsRect, transformRectBounds, unionRect } from '../../core/bounds/rects';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Matrix, Rect } from '../../core/geometry/types';
import { isPlainGroup, liveGeneratorOf } from '../../core/live/live-kinds';

/**
 * Adds the outlines of a node to `leaves`. Returns false if the node can't be drawn by transforming the
 * canvas, because it would look different, for example with effects.
 */
export function collectTurnable(doc: DocumentView, node: Node, leaves: Node[]): boolean {
  if (node.hidden) return true;
  const isStill =
    !!node.effects?.length ||
    !!node.appearance ||
    !!node.opacityMask ||
    node.fill?.type === 'freeform' ||
    node.stroke?.type === 'freeform';
  if (isStill || (node.type === 'group' ? !isPlainGroup(node) : liveGeneratorOf(node))) return false;
  if (node.type === 'group') {
    const inner: Node[] = [];
    if (!childRecords(doc, node).every(child => collectTurnable(doc, child, inner))) return false;
    const clipping = node.clip && clippingPath(doc, node);
    if (!clipping) for (const leaf of inner) leaves.push(leaf);
    else return collectTurnable(doc, { ...clipping, hidden: false } as Node, leaves);
    return true;
  }
  if (node.type === 'compound') for (const member of childRecords(doc, node)) leaves.push(member);
  else if (node.type === 'path' || node.type === 'text' || node.type === 'image') leaves.push(node);
  else return false;
  return true;
}

/** Returns the exact bounds of outlines that are drawn once for each matrix. */
export function turnedOutlineBounds(
  doc: DocumentView,
  leaves: readonly Node[],
  matrices: readonly Readonly<Matrix>[],
): Rect | null {
  let union: Rect | null = null;
  for (const leaf of leaves) {
    const box = sharedBounds(doc, leaf, 'geometric');
    if (!box) continue;
    for (const matrix of matrices) {
      // Outlines are only measured exactly if their transformed box extends beyond the current union.
      const around = transformRectBounds(box, matrix);
      if (!union || !containsRect(union, around))
        union = unionRect(union, isUpright(matrix) ? around : sharedBounds(doc, leaf, 'geometric', matrix));
    }
  }
  return union;
}

/** Whether a matrix keeps the sides of a box parallel to the axes. */
export function isUpright([a, b, c, d]: Readonly<Matrix>): boolean {
  return (b === 0 && c === 0) || (a === 0 && d === 0);
}
