import { layersInReach } from '../core/document/edited-in-place';
import type { Editor } from '../core/editor/editor';

declare module '../core/editor/editor' {
  interface EditorExtras {
    /** The layer that appearance edits go to, for as long as the selection has this version. */
    layerTarget?: { id: string; version: number } | null;
  }
}

const picks = new WeakMap<Editor, Set<string>>();

/** The layers that were picked in the Layers panel. They are no selected objects: layer commands act on them. */
export function pickedLayers(editor: Editor): Set<string> {
  let picked = picks.get(editor);
  if (!picked) picks.set(editor, (picked = new Set()));
  return picked;
}

/** The selection beside which layers were picked last. */
const pickedBeside = new WeakMap<Editor, number>();

/** To be called when layers were picked: until something is selected, commands are for them. */
export function notePick(editor: Editor): void {
  pickedBeside.set(editor, editor.selection.version);
}

/** To be called when the artwork is pressed: commands are for what is selected again. */
export function endPick(editor: Editor): void {
  pickedBeside.delete(editor);
}

/** Whether layers were picked after anything else was selected or pressed. */
export function werePickedLast(editor: Editor): boolean {
  return pickedBeside.get(editor) === editor.selection.version;
}

/** Whether layers are meant, and not selected objects: what was clicked last decides. */
export function areLayersMeant(editor: Editor): boolean {
  return !editor.hasSelection() || werePickedLast(editor);
}

/** The layers that layer commands act on, bottom to top: the picked ones, else the active one. */
export function targetLayers(editor: Editor): string[] {
  const { doc, activeLayerId } = editor;
  const isLayer = (id: string | undefined) => !!id && doc.get(id)?.type === 'layer';
  const picked = [...pickedLayers(editor)].filter(isLayer);
  if (picked.length) return doc.sortByPaintOrder(picked);
  return [isLayer(activeLayerId) ? activeLayerId! : layersInReach(doc).at(-1)?.id].filter(
    id => id !== undefined,
  );
}

/** Makes a layer the active one and the only one that layer commands act on. */
export function activateLayer(editor: Editor, id: string): void {
  pickedLayers(editor).clear();
  editor.activeLayerId = id;
  editor.emit('active-layer');
}

/** Takes out of the selection what no longer exists or can't be reached any more. */
export function dropUnreachable(editor: Editor): void {
  const { doc, selection, anchors } = editor;
  for (const id of [...selection]) {
    if (doc.has(id) && !doc.isHidden(id) && !doc.isLocked(id)) continue;
    selection.delete(id);
    anchors.delete(id);
  }
  editor.emit('selection');
}
