import { UserError } from '../../base/user-error';
import { transformNodes } from '../../core/bounds/transform-nodes';
import { copySubtrees } from '../../core/document/copy-subtrees';
import { takeOver } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import { layersInReach } from '../../core/document/edited-in-place';
import type { Subtree } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { DrawTarget } from '../../core/editor/editor-types';
import { translateMatrix } from '../../core/geometry/matrix';
import type { Point } from '../../core/geometry/types';
import { placeAbove, placeInside } from '../gestures/placement';
import { snapPlacing } from '../gestures/snap';
import { type ClipboardData, clipboardHooks, clipboardStore } from './clipboard-hooks';
import { selectedObjects } from './selected-objects';

/**
 * Where to paste: at the center of the view, at the original position, directly above or below the selection,
 * or at the original position on every artboard.
 */
export type PasteMode = 'center' | 'place' | 'front' | 'back' | 'all';

const NOWHERE: readonly Point[] = [{ x: 0, y: 0 }];

export interface PasteOptions {
  /** The undo text. */
  label?: string;
  /** The center of the pasted objects with mode `center`. Defaults to the center of the view. */
  center?: Point | null;
}

/**
 * Pastes the clipboard, or the given copy, and selects the new objects. Returns false if there is nothing to
 * paste.
 */
export function pasteClipboard(
  editor: Editor,
  mode: PasteMode = 'center',
  copied: ClipboardData | null = clipboardStore.data,
  { label = 'Paste', center }: PasteOptions = {},
): boolean {
  const { doc } = editor;
  if (!copied) return false;
  doc.transact(label, () => {
    const target = reachableTarget(editor, mode);
    const data = clipboardHooks.reduce((fitted, hook) => hook.paste?.(doc, fitted) ?? fitted, copied);
    const items = takeOver(doc, data, data.items);
    for (const hook of clipboardHooks) hook.check?.(doc, items);
    const besides = mode === 'front' || mode === 'back';
    const layers = besides ? new Map<string, string>() : layersFor(doc, data, items);
    const goals = new Set(items.map(({ root }) => layers.get(root)));
    const pasted = offsets(editor, data, mode, center).flatMap(({ x, y }) => {
      const copies = copySubtrees(items, id => !!data.isCut && !doc.has(id));
      const inserted = copies.map(({ node }) => node.id);
      for (const layer of goals) {
        const own = copies.filter((_, i) => layers.get(items[i].root) === layer);
        const { parentId, index } = layer ? placeInside(doc.get(layer)!) : target;
        doc.insertAll(own, parentId, index);
        if (!layer) target.index += own.length;
      }
      if (x || y) transformNodes(doc, inserted, translateMatrix(x, y));
      return inserted;
    });
    for (const hook of clipboardHooks) hook.placed?.(doc, pasted);
    editor.select(pasted);
  });
  return true;
}

/** Returns the distances from the original position, one for each copy to paste. */
function offsets(
  editor: Editor,
  { bounds, artboard }: ClipboardData,
  mode: PasteMode,
  wanted: Point | null | undefined,
): readonly Point[] {
  const { doc, view } = editor;
  if (mode === 'center' && bounds) {
    const center = wanted ?? view.center;
    const [x, y] = [center.x - bounds.x - bounds.w / 2, center.y - bounds.y - bounds.h / 2];
    return [snapPlacing(editor, bounds, x, y)];
  }
  if (mode !== 'all') return NOWHERE;
  return doc.artboards.map(({ x, y }) => (artboard ? { x: x - artboard.x, y: y - artboard.y } : NOWHERE[0]));
}

/**
 * Returns the position for the first item. If the container is locked, uses the lowest visible, unlocked
 * layer instead. Throws if the container is hidden.
 */
function reachableTarget(editor: Editor, mode: PasteMode): DrawTarget {
  const { doc } = editor;
  const target = wantedTarget(editor, mode);
  if (target && !doc.isLocked(target.parentId)) {
    if (doc.isHidden(target.parentId)) throw new UserError('The target layer is locked or hidden.');
    return { ...target };
  }
  const layer = layersInReach(doc).find(each => !each.locked && !each.hidden);
  if (!layer) throw new UserError('All layers are locked or hidden.');
  return placeInside(layer);
}

function wantedTarget(editor: Editor, mode: PasteMode): DrawTarget | null {
  if (mode === 'center' || mode === 'place') return editor.drawTarget();
  const { doc } = editor;
  const selected = mode === 'all' ? [] : selectedObjects(editor);
  if (selected.length && mode === 'front') return placeAbove(doc, selected.at(-1)!);
  const lowest = selected.length ? doc.get(selected[0]) : undefined;
  const parent = lowest && doc.parentOf(lowest.id);
  if (parent) return { parentId: parent.id, index: parent.children!.indexOf(lowest.id) };
  const layer = editor.targetLayer();
  return layer && placeInside(layer, mode === 'back' ? 0 : undefined);
}

function layersFor(doc: Document, data: ClipboardData, items: readonly Subtree[]): Map<string, string> {
  const layers = clipboardHooks.flatMap(hook => [...(hook.targetLayers?.(doc, data, items) ?? [])]);
  return new Map(layers);
}
