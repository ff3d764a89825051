/*
 * Restacks selected objects among their siblings, or moves the selection into a given layer. Child
 * lists run from bottom to top, so the last entry is the front. Each affected parent gets its new
 * order from a pure helper, and all parents change in one transaction and thus one undo step.
 */
import { sameItems } from '../../base/equal';
import { UserError } from '../../base/user-error';
import { clippingPathId } from '../../core/document/clipping-path';
import type { Editor } from '../../core/editor/editor';
import { moveObjects, selectedObjects } from './selected-objects';

export type ArrangeMode = 'front' | 'forward' | 'backward' | 'back';

const LABELS: Record<ArrangeMode, string> = {
  front: 'Bring to Front',
  forward: 'Bring Forward',
  backward: 'Send Backward',
  back: 'Send to Back',
};

/** Changes the stacking order of the selected objects among their siblings. */
export function arrangeSelection(editor: Editor, mode: ArrangeMode): void {
  const { doc } = editor;
  const selected = new Set(editor.topSelection());
  const parents = new Set([...selected].map(id => doc.parentOf(id)).filter(parent => !!parent));
  doc.transact(LABELS[mode], tx => {
    for (const parent of parents) {
      const children = parent.children!;
      // The clipping path has to stay the last child.
      const clipping = clippingPathId(parent);
      // A selected clipping path stays put too, because it is taken out before the reordering and
      // put back afterwards.
      const stacked = reorder(clipping ? children.slice(0, -1) : children, selected, mode);
      if (clipping) stacked.push(clipping);
      // An object that is already at the front or back leaves its parent untouched.
      if (sameItems(stacked, children)) continue;
      tx.structural = true;
      doc.update(parent.id, { children: stacked });
    }
  });
}

/** Moves the selected objects to the top of a layer. */
export function sendToCurrentLayer(editor: Editor, layerId: string | undefined): void {
  const { doc, isolation } = editor;
  const ids = selectedObjects(editor);
  if (!ids.length || !layerId || !doc.has(layerId)) return;
  if (doc.isLocked(layerId) || doc.isHidden(layerId))
    throw new UserError('The target layer is locked or hidden.');
  doc.transact('Send to Current Layer', () => moveObjects(doc, ids, layerId, isolation));
}

/**
 * Returns a new array in every mode, so the caller may push to it without altering the document's
 * own child list.
 */
function reorder(ids: readonly string[], selected: ReadonlySet<string>, mode: ArrangeMode): string[] {
  const moving = ids.filter(id => selected.has(id));
  const others = ids.filter(id => !selected.has(id));
  if (mode === 'front') return [...others, ...moving];
  if (mode === 'back') return [...moving, ...others];
  const forward = mode === 'forward';
  // Adjacent selected objects move together, so the front one has to move first.
  const order = forward ? ids.toReversed() : [...ids];
  // Each selected object swaps with one unselected neighbour. With b and c selected, forward turns
  // [a, b, c, d] into d, c, b, a, then c, b, d, a, and returns [a, d, b, c]. An object at the end
  // has no neighbour to pass and stays.
  for (let i = 1; i < order.length; i++)
    if (selected.has(order[i]) && !selected.has(order[i - 1]))
      [order[i - 1], order[i]] = [order[i], order[i - 1]];
  return forward ? order.reverse() : order;
}
