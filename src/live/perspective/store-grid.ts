import { transformNodes } from '../../core/bounds/transform-nodes';
import type { Document } from '../../core/document/document';
import { walkArtwork } from '../../core/document/document-view';
import { translateMatrix } from '../../core/geometry/matrix';
import { docPerspectiveGrid, hasStoredGrid } from './document-grid';
import type { PerspectiveGrid } from './perspective-grid';
import {
  attachmentArtBounds,
  isPerspectiveAttachment,
  type PerspectiveAttachment,
} from './perspective-group';
import { gridPlaneFrame } from './plane-frame';

/** Gives the document another grid, inside a transaction. */
export function storeGrid(doc: Document, grid: PerspectiveGrid): void {
  keepArtInPlace(doc, docPerspectiveGrid(doc), grid);
  doc.updateRoot({ perspective: { ...grid } });
}

/** Ties art to the grid that it is put on, whatever becomes of the artboards. */
export function ensureStoredGrid(doc: Document): void {
  if (!hasStoredGrid(doc)) storeGrid(doc, docPerspectiveGrid(doc));
}

/**
 * A plane that passes the eye is seen from its other side, and its coordinates then run the other way, so that art reads
 * right. This takes the art to where it lay before the grid changes from one to another.
 */
function keepArtInPlace(doc: Document, from: PerspectiveGrid, to: PerspectiveGrid): void {
  const groups: PerspectiveAttachment[] = [];
  walkArtwork(doc, node => void (isPerspectiveAttachment(node) && !node.live.grid && groups.push(node)));
  for (const group of groups) {
    const { plane, offset = 0 } = group.live;
    const [before, after] = [from, to].map(grid => gridPlaneFrame(grid, plane, offset).flipped);
    if (before !== after) moveAcross(doc, group);
  }
}

/** Puts a group at another distance from the corner, inside a transaction. Its art stays where it lies on the plane. */
export function setPlaneOffset(
  doc: Document,
  grid: PerspectiveGrid,
  group: PerspectiveAttachment,
  offset: number,
): void {
  const { plane, offset: before = 0 } = group.live;
  if (offset === before) return;
  if (gridPlaneFrame(grid, plane, before).flipped !== gridPlaneFrame(grid, plane, offset).flipped)
    moveAcross(doc, group);
  doc.update(group.id, { live: { ...group.live, offset } });
}

function moveAcross(doc: Document, group: PerspectiveAttachment): void {
  const art = attachmentArtBounds(doc, group);
  if (art) transformNodes(doc, group.children, translateMatrix(2 * (group.live.ox - art.x - art.w / 2), 0));
}
