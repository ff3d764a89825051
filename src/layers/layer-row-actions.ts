import type { Node } from '../core/document/node';
import type { Editor } from '../core/editor/editor';
import { freeObjectsIn } from '../editing/operations/layer-objects';
import type { App } from '../shell/app/app';
import type { LayerFlag } from './layer-flags';
import { dropUnreachable } from './picked-layers';

/** The undo texts for turning a flag off and on. */
const FLAG_LABELS: Record<LayerFlag, [off: string, on: string]> = {
  hidden: ['Show', 'Hide'],
  locked: ['Unlock', 'Lock'],
  outline: ['Preview Layer', 'Outline Layer'],
};

/** Toggles a flag of a node. With `others`, toggles it for the siblings and clears it for the node. */
export function toggleRowFlag(editor: Editor, { id }: Node, flag: LayerFlag, others: boolean): void {
  const { doc } = editor;
  const has = (node: Node | undefined) => !!(node as Partial<Record<LayerFlag, boolean>> | undefined)?.[flag];
  const wasOn = has(doc.get(id));
  doc.transact(FLAG_LABELS[flag][wasOn ? 0 : 1], () => {
    const set = (target: string, on: boolean) =>
      has(doc.get(target)) !== on && doc.update(target, { [flag]: on });
    if (others) {
      const siblings = (doc.parentOf(id)?.children ?? []).filter(each => each !== id);
      const all = siblings.every(each => has(doc.get(each)));
      for (const each of siblings) set(each, !all);
      set(id, false);
    } else set(id, !wasOn);
    dropUnreachable(editor);
  });
}

/** Selects the object of a row, or all objects on a layer. Hidden and locked ones can't be selected. */
export function selectRowNode(editor: Editor, { id }: Node, extend: boolean): void {
  const { doc } = editor;
  const node = doc.get(id);
  if (!node || doc.isHidden(id) || doc.isLocked(id)) return;
  if (node.type !== 'layer') {
    editor.select([id], { toggle: extend });
    return;
  }
  const objects = freeObjectsIn(doc, node).map(object => object.id);
  editor.select(objects, { add: extend });
  editor.layerTarget = extend ? null : { id, version: editor.selection.version };
  editor.activeLayerId = id;
  editor.emit('active-layer');
}

/** Adds the objects of some rows to the selection. Objects in a group that is added, too, are left out. */
export function selectRowNodes(editor: Editor, ids: readonly string[]): void {
  const { doc } = editor;
  const isObject = (id: string) => !!doc.get(id) && doc.get(id)!.type !== 'layer';
  const objects = new Set(ids.filter(id => isObject(id) && !doc.isHidden(id) && !doc.isLocked(id)));
  const whole = [...objects].filter(id => !doc.ancestors(id).some(node => objects.has(node.id)));
  editor.select(whole, { add: true });
}

/** Releases the selected clip groups. Without any, clips the selection or the objects of the active layer. */
export function makeOrReleaseMask(editor: Editor, app: App): unknown {
  if (editor.selectedNodes().some(node => node.type === 'group' && node.clip))
    return app.commands.run('object.clipRelease');
  const layer = editor.doc.get(editor.activeLayerId ?? '');
  const objects = editor.hasSelection()
    ? editor.topSelection()
    : layer
      ? freeObjectsIn(editor.doc, layer).map(({ id }) => id)
      : [];
  if (objects.length < 2) {
    app.notify('A clipping mask needs at least two objects: the top one clips the others.');
    return undefined;
  }
  if (!editor.hasSelection()) editor.select(objects);
  return app.commands.run('object.clipMake');
}

/** Adds a sublayer at the top of the active layer and returns its id. */
export function addSublayer(editor: Editor): string | null {
  const { doc, activeLayerId } = editor;
  const parent = activeLayerId && doc.get(activeLayerId)?.type === 'layer' ? activeLayerId : null;
  if (!parent) return null;
  return doc.transact('New Sublayer', () => {
    const { id } = doc.addLayer();
    doc.move(id, parent);
    let count = 0;
    doc.walk(node => {
      if (node.type !== 'layer') return false;
      count++;
      return true;
    });
    doc.update(id, { name: `Layer ${count}` });
    return id;
  });
}
