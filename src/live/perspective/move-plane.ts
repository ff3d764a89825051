import type { Document } from '../../core/document/document';
import { docPerspectiveGrid } from './document-grid';
import { withPlaneAt } from './grid-handles';
import type { PerspectivePlane } from './perspective-grid';
import { attachmentsOnPlane, isPerspectiveAttachment } from './perspective-group';
import { setPlaneOffset, storeGrid } from './store-grid';

/**
 * Moves a plane of the grid. Its objects stay, move along (`true`) or are copied to the new position. Returns
 * the ids of the moved groups. Must run inside a transaction.
 */
export function movePerspectivePlane(
  doc: Document,
  plane: PerspectivePlane,
  offset: number,
  objects: boolean | 'copy',
): string[] {
  const before = docPerspectiveGrid(doc);
  const moved = objects ? attachmentsOnPlane(doc, plane, before.planes[plane]).map(({ id }) => id) : [];
  storeGrid(doc, withPlaneAt(before, plane, offset));
  if (objects === 'copy') leaveCopies(doc, moved);
  const grid = docPerspectiveGrid(doc);
  for (const id of moved) {
    const group = doc.get(id);
    if (isPerspectiveAttachment(group)) setPlaneOffset(doc, grid, group, offset);
  }
  return moved;
}

/** Moves a plane of the grid to the position of a group, and returns that plane. */
export function movePlaneToMatch(doc: Document, id: string): PerspectivePlane | null {
  const group = doc.get(id);
  if (!isPerspectiveAttachment(group) || group.live.grid) return null;
  const { plane, offset = 0 } = group.live;
  storeGrid(doc, withPlaneAt(docPerspectiveGrid(doc), plane, offset));
  return plane;
}

/** Inserts a copy directly below each group; the copies stay when the groups are moved. */
export function leaveCopies(doc: Document, ids: readonly string[]): void {
  for (const id of ids) {
    const { node, descendants } = doc.cloneSubtree(id);
    const parent = doc.parentOf(id)!;
    doc.insert(node, parent.id, parent.children!.indexOf(id), descendants);
  }
}
