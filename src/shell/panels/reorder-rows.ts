import { clippingPathId } from '../../core/document/clipping-path';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import { removeEmptyContainers } from '../../editing/gestures/remove-empty-containers';
import { stopClipping } from '../../editing/operations/selected-objects';

/** Where something is dropped on a row, as the panel shows it: above means in front. */
export type DropPosition = 'above' | 'below' | 'into';

export interface DropOptions {
  isOpen(id: string): boolean;
  /** Stays even when it becomes empty. */
  isolation?: string | null;
}

/**
 * Moves nodes to a row of the Layers panel as one undo step; they keep their order among themselves. Answers the
 * containers that something went into because it was dropped on them.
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

/** A place in a container, counted without the node that goes there. */
interface RowPlace {
  container: Node;
  index: number;
  /** The node goes into the row itself, not beside it. */
  entered?: boolean;
}

/** The place of a node that is dropped on a row, or null where it can't go. */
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
  // What an open row holds is listed right below it.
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

/** Moves a node to the place, or to the nearest one at which the container's clipping path keeps clipping. */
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
