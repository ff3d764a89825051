import { geometricBounds, idsBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect } from '../../core/bounds/rects';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { objectsInReach } from './layer-objects';

/** The properties that make an object unselectable. */
export type Flag = 'locked' | 'hidden';

const LABELS = {
  locked: { selection: 'Lock', all: 'Unlock All', others: 'Lock Others', above: 'Lock All Artwork Above' },
  hidden: { selection: 'Hide', all: 'Show All', others: 'Hide Others', above: 'Hide All Artwork Above' },
};

/** Locks and deselects the selected objects. */
export function lockSelection(editor: Editor): void {
  flagSelection(editor, 'locked');
}

export function hideSelection(editor: Editor): void {
  flagSelection(editor, 'hidden');
}

/** Unlocks and selects all objects outside locked layers. Doesn't unlock layers. */
export function unlockAll(editor: Editor): void {
  clearFlag(editor, 'locked');
}

/** Shows and selects all objects outside hidden layers. Doesn't show hidden layers. */
export function showAll(editor: Editor): void {
  clearFlag(editor, 'hidden');
}

/** Locks or hides all reachable objects except the selected ones and their ancestors. */
export function lockOrHideOthers(editor: Editor, flag: Flag): void {
  const { doc } = editor;
  const top = editor.topSelection();
  const kept = new Set([...top, ...top.flatMap(id => doc.ancestors(id).map(node => node.id))]);
  const others = objectsInReach(editor).filter(node => !kept.has(node.id) && !node[flag]);
  setFlag(editor, LABELS[flag].others, others, flag);
}

/** Locks or hides the objects above the selection that overlap it. Returns their number. */
export function lockOrHideArtworkAbove(editor: Editor, flag: Flag): number {
  const { doc } = editor;
  const top = editor.topSelection();
  const area = idsBounds(doc, top, true);
  if (!area) return 0;
  const order = doc.paintOrder();
  const selected = new Set(top);
  const reference = order.get(top.at(-1)!)!;
  const above = objectsInReach(editor).filter(node => {
    if (selected.has(node.id) || node.locked || node.hidden || order.get(node.id)! <= reference) return false;
    const bounds = geometricBounds(doc, node);
    return !!bounds && rectsIntersect(bounds, area);
  });
  setFlag(editor, LABELS[flag].above, above, flag);
  return above.length;
}

function flagSelection(editor: Editor, flag: Flag): void {
  const { doc } = editor;
  const top = editor.topSelection();
  if (!top.length) return;
  doc.transact(LABELS[flag].selection, () => {
    for (const id of top) doc.update(id, { [flag]: true });
    editor.clearSelection();
  });
}

function clearFlag(editor: Editor, flag: Flag): void {
  const { doc } = editor;
  const found: string[] = [];
  const isFound = (node: Node) => node[flag] && editor.inIsolation(node.id) && node.id !== editor.isolation;
  doc.walk(node => {
    if (node.type === 'layer') return !node[flag];
    if (isFound(node)) found.push(node.id);
    return true;
  });
  if (!found.length) return;
  doc.transact(LABELS[flag].all, () => {
    for (const id of found) doc.update(id, { [flag]: false });
    editor.select(found);
  });
}

function setFlag({ doc }: Editor, label: string, nodes: readonly Node[], flag: Flag): void {
  if (!nodes.length) return;
  doc.transact(label, () => {
    for (const { id } of nodes) doc.update(id, { [flag]: true });
  });
}
