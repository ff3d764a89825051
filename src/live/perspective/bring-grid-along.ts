import { sourceOf } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import { expandLiveNode } from '../../core/live/expand-live';
import type { ClipboardData, ClipboardHook } from '../../editing/operations/clipboard-hooks';
import { perspectiveCamera } from './camera';
import { docPerspectiveGrid, hasStoredGrid, soundGrid } from './document-grid';
import type { PerspectiveGrid } from './perspective-grid';
import { isPerspectiveAttachment, type PerspectiveAttachment } from './perspective-group';
import { ensureStoredGrid, storeGrid } from './store-grid';

/**
 * Copies the perspective grid together with perspective art. On paste, a document without a grid takes it
 * over. If the document's grid would show the art differently, the art is expanded to plain artwork that
 * looks the same.
 */
export const GRID_ON_CLIPBOARD: ClipboardHook = {
  copy(doc, _ids, data) {
    const grid = docPerspectiveGrid(doc);
    data.items = changedAttachments(data, group => ({ ...group, live: { grid, ...group.live } }));
  },

  paste(doc, data) {
    const isBack = data.source === sourceOf(doc) && hasStoredGrid(doc);
    const items = changedAttachments(data, group => {
      const { grid } = group.live;
      if (!isOnItsWay(group) || !(isBack || isSeenAlike(docPerspectiveGrid(doc), soundGrid(grid!))))
        return group;
      ensureStoredGrid(doc);
      return withoutGrid(group);
    });
    return { ...data, items };
  },

  placed(doc, ids) {
    const strangers: PerspectiveAttachment[] = [];
    for (const id of ids)
      doc.walk(node => void (isPerspectiveAttachment(node) && isOnItsWay(node) && strangers.push(node)), id);
    for (const group of strangers) settle(doc, group);
  },
};

/** Whether a group carries a grid only for the transfer between documents. */
const isOnItsWay = ({ live }: PerspectiveAttachment): boolean => !!live.grid && !live.page;

function settle(doc: Document, group: PerspectiveAttachment): void {
  const grid = soundGrid(group.live.grid!);
  if (!hasStoredGrid(doc)) storeGrid(doc, grid);
  if (isSeenAlike(docPerspectiveGrid(doc), grid)) doc.update(group.id, { live: withoutGrid(group).live });
  // Keeps the id of the pasted object.
  else expandLiveNode(doc, group.id);
}

function changedAttachments(
  { items }: ClipboardData,
  change: (group: PerspectiveAttachment) => Node,
): ClipboardData['items'] {
  return items.map(item =>
    item.nodes.some(isPerspectiveAttachment)
      ? { ...item, nodes: item.nodes.map(node => (isPerspectiveAttachment(node) ? change(node) : node)) }
      : item,
  );
}

function withoutGrid(group: PerspectiveAttachment): PerspectiveAttachment {
  const { grid: _, ...live } = group.live;
  return { ...group, live };
}

/** Whether art looks the same on both grids. Ignores settings such as colors and spacing. */
function isSeenAlike(a: PerspectiveGrid, b: PerspectiveGrid): boolean {
  const numbers = (grid: PerspectiveGrid): number[] => {
    const { px, py, d, A, B, U, O } = perspectiveCamera(grid);
    return [px, py, d, ...A, ...B, ...U, ...O];
  };
  const others = numbers(b);
  return numbers(a).every((value, i) => Math.abs(value - others[i]) < 1e-6);
}
