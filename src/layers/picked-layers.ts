import { getOrMake } from '../base/get-or-make';
import { layersInReach } from '../core/document/edited-in-place';
import type { Editor } from '../core/editor/editor';

declare module '../core/editor/editor' {
  interface EditorExtras {
    /** The layer that appearance edits apply to, as long as the selection has this version. */
    layerTarget?: { id: string; version: number } | null;
  }
}

const picks = new WeakMap<Editor, Set<string>>();

/**
 * Returns the layers picked in the Layers panel. They aren't part of the selection; layer commands apply to
 * them.
 */
export function pickedLayers(editor: Editor): Set<string> {
  return getOrMake(picks, editor, () => new Set());
}

/** The version of the selection when layers were last picked. */
const pickedBeside = new WeakMap<Editor, number>();

/** Call this after layers were picked. Commands apply to them until the selection changes. */
export function notePick(editor: Editor): void {
  pickedBeside.set(editor, editor.selection.version);
}

/** Call this when the artwork is pressed. Commands then apply to the selected objects again. */
export function endPick(editor: Editor): void {
  pickedBeside.delete(editor);
}

/** Returns whether layers were picked after the last selection or press. */
export function werePickedLast(editor: Editor): boolean {
  return pickedBeside.get(editor) === editor.selection.version;
}

/** Returns whether commands apply to layers instead of selected objects. The last click decides. */
export function areLayersMeant(editor: Editor): boolean {
  return !editor.hasSelection() || werePickedLast(editor);
}

/** Returns the targets of layer commands, bottom to top: the picked layers, otherwise the active one. */
export function targetLayers(editor: Editor): string[] {
  const { doc, activeLayerId } = editor;
  const isLayer = (id: string | undefined) => !!id && doc.get(id)?.type === 'layer';
  const picked = [...pickedLayers(editor)].filter(isLayer);
  if (picked.length) return doc.sortByPaintOrder(picked);
  return [isLayer(activeLayerId) ? activeLayerId! : layersInReach(doc).at(-1)?.id].filter(
    id => id !== undefined,
  );
}

/** Activates a layer and makes it the only target of layer commands. */
export function activateLayer(editor: Editor, id: string): void {
  pickedLayers(editor).clear();
  editor.activeLayerId = id;
  editor.emit('active-layer');
}

/** Deselects objects that no longer exist, or are hidden or locked. */
export function dropUnreachable(editor: Editor): void {
  const { doc, selection, anchors } = editor;
  for (const id of [...selection]) {
    if (doc.has(id) && !doc.isHidden(id) && !doc.isLocked(id)) continue;
    selection.delete(id);
    anchors.delete(id);
  }
  editor.emit('selection');
}
