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

/** Replaces the grid of a document. Must run inside a transaction. */
export function storeGrid(doc: Document, grid: PerspectiveGrid): void {
  keepArtInPlace(doc, docPerspectiveGrid(doc), grid);
  doc.updateRoot({ perspective: { ...grid } });
}

/** Stores the default grid, so that attached art doesn't depend on the artboards. */
export function ensureStoredGrid(doc: Document): void {
  if (!hasStoredGrid(doc)) storeGrid(doc, docPerspectiveGrid(doc));
}

/**
 * If a plane is visible from its other side after the change, its `u` axis is reversed. Mirrors the position
 * of the art on such planes to keep it in place.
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

/** Changes the plane offset of a group. The art keeps its position on the plane. */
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
