import { clippingPathId } from '../../core/document/clipping-path';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import { removeEmptyContainers } from '../../editing/gestures/remove-empty-containers';
import { stopClipping } from '../../editing/operations/selected-objects';

/** The drop position relative to a row. `above` means in front of it in the document. */
export type DropPosition = 'above' | 'below' | 'into';

export interface DropOptions {
  isOpen(id: string): boolean;
  /** The id of a container that stays even if it becomes empty. */
  isolation?: string | null;
}

/**
 * Moves nodes to a row of the Layers panel, in one undo step. The nodes keep their order. Returns the ids of
 * the containers that nodes were dropped into.
 */
export function dropOnRow(
  doc: Document,
  ids: readonly string[],
  targetId: string,
  position: DropPosition,
  { isOpen, isolation = null }: DropOptions,
): string[] {
  const moving = doc.sortByPaintOrder(
    ids.filter(id => doc.has(id) && id !== targetId && !doc.isAncestor(id, targetId)),
  );
  const entered: string[] = [];
  if (!moving.length) return entered;
  doc.transact('Reorder', () => {
    const parents = moving.flatMap(id => doc.get(id)?.parent ?? []);
    let [nextTo, where]: [string, DropPosition] = [targetId, position];
    for (const id of moving) {
      const place = placeOnRow(doc, id, nextTo, where, isOpen);
      if (!place) continue;
      moveTo(doc, id, place);
      if (place.entered) entered.push(place.container.id);
      [nextTo, where] = [id, 'above'];
    }
    removeEmptyContainers(doc, parents, isolation);
  });
  return entered;
}

/** A position in a container. `index` doesn't count the moved node. */
interface RowPlace {
  container: Node;
  index: number;
  /** True if the node goes into the row's container instead of beside it. */
  entered?: boolean;
}

/** Returns the position for a node that is dropped on a row, or null if it can't go there. */
function placeOnRow(
  doc: Document,
  id: string,
  targetId: string,
  position: DropPosition,
  isOpen: (id: string) => boolean,
): RowPlace | null {
  const isLayer = doc.get(id)?.type === 'layer';
  const target = doc.get(targetId)!;
  const parent = doc.parentOf(targetId);
  if (!parent) return null;
  const holds = !!target.children && target.type !== 'compound';
  // The contents of an open row are listed directly below it.
  const enters = position === 'below' && holds && isOpen(targetId) && (!isLayer || target.type === 'layer');
  if (position === 'into' || enters) {
    if (!holds || (isLayer && target.type !== 'layer')) return null;
    return { container: target, index: Number.POSITIVE_INFINITY, entered: true };
  }
  if (parent.type === 'root' && !isLayer)
    return { container: target, index: position === 'above' ? Number.POSITIVE_INFINITY : 0 };
  if (isLayer && parent.type !== 'root' && parent.type !== 'layer') return null;
  const at = parent.children!.indexOf(targetId);
  const own = parent.children!.indexOf(id);
  const index = own >= 0 && own < at ? at - 1 : at;
  return { container: parent, index: position === 'above' ? index + 1 : index };
}

/** Moves a node to a position, but never above the clipping path of the container. */
function moveTo(doc: Document, id: string, { container, index }: RowPlace): void {
  const children = container.children!;
  const own = children.indexOf(id);
  const clipping = clippingPathId(container);
  if (clipping === id) return;
  const count = own < 0 ? children.length : children.length - 1;
  const top = clipping ? count - 1 : count;
  const place = Math.max(0, Math.min(index, top));
  if (place === own) return;
  if (own < 0) stopClipping(doc, id);
  doc.move(id, container.id, place);
}
