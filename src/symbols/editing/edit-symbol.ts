import { UserError } from '../../base/user-error';
import { freeFromPage } from '../../core/bounds/free-from-page';
import { transformNodes } from '../../core/bounds/transform-nodes';
import type { Document } from '../../core/document/document';
import { editsHere, layersInReach } from '../../core/document/edited-in-place';
import type { Node } from '../../core/document/node';
import {
  isInstance,
  isSymbolDefinition,
  SYMBOLS_NODE_ID,
  type SymbolsNode,
} from '../../core/document/symbol-records';
import type { Editor } from '../../core/editor/editor';
import { multiplyMatrix, translateMatrix } from '../../core/geometry/matrix';
import { finishMaskEditing } from '../../paint/transparency/change-opacity-masks';
import { isolate, maskEditGroup } from '../../paint/transparency/opacity-masks';
import type { App } from '../../shell/app/app';
import { symbolBounds } from '../model/symbol-bounds';
import {
  changeInstances,
  ensureSymbolsNode,
  getSymbol,
  symbolEditingStack,
  symbolsNode,
  updateSymbolDefinition,
} from '../model/symbol-store';
import { instanceRegistrationPoint } from '../place-instance';
import { currentPanelSymbol, selectedInstances } from '../symbol-selection';
import { syncSymbolEditing } from './symbol-editing-mode';

/** Opens a symbol, or that of an instance, for editing in the drawing. Defaults to the selection. */
export function editSymbol({ editor }: App, id: string | null = null): boolean {
  if (!editor) return false;
  const { doc } = editor;
  const instances = selectedInstances(editor, { sets: false });
  const node = doc.get(id ?? (instances.length === 1 ? instances[0].id : currentPanelSymbol(editor)) ?? '');
  if (!node) return false;
  if (!isInstance(node)) return enterSymbolEditing(editor, node.id);
  if (!getSymbol(doc, node.symbol)) throw new UserError('The symbol of this instance is missing.');
  return enterSymbolEditing(editor, node.symbol, node.id);
}

/**
 * Moves a symbol's artwork to the drawing and isolates it. If it is edited through the instance `via`, it
 * takes the instance's place, without its rotation and scale; otherwise, it is on top of a layer. If a
 * collaborator is already editing the symbol, both share the same artwork.
 */
function enterSymbolEditing(editor: Editor, symbolId: string, via: string | null = null): boolean {
  const { doc } = editor;
  if (!getSymbol(doc, symbolId) || editsHere(doc).some(({ id }) => id === symbolId)) return false;
  const instance = via ? doc.get(via) : undefined;
  // Nested editing is only possible if the symbol is used inside the one being edited. Leave all others
  // first.
  for (let inner = innermost(doc); inner; inner = innermost(doc)) {
    if ((instance && doc.isAncestor(inner, instance.id)) || doc.isAncestor(inner, symbolId)) break;
    exitSymbolEditing(editor, { select: false });
  }
  if (editor.joinEdit(symbolId)) {
    showArt(editor, symbolId);
    return true;
  }
  const parent = instance ? doc.parentOf(instance.id) : symbolEditTargetLayer(editor);
  if (!parent) throw new UserError('Unlock or show a layer to edit the symbol.');
  doc.transact('Edit Symbol', () => {
    ensureSymbolsNode(doc);
    if (isInstance(instance)) {
      const { reg } = getSymbol(doc, symbolId)!.symbolDef;
      const at = instanceRegistrationPoint(doc, instance);
      if (Math.hypot(at.x - reg.x, at.y - reg.y) > 1e-9)
        moveSymbolArt(doc, symbolId, at.x - reg.x, at.y - reg.y);
    }
    const { children, editing } = symbolsNode(doc)!;
    const index = children.indexOf(symbolId);
    doc.move(symbolId, parent.id, instance ? parent.children!.indexOf(instance.id) + 1 : undefined);
    const entry = { id: symbolId, index: index < 0 ? null : index, via: instance?.id ?? null };
    doc.update(SYMBOLS_NODE_ID, { editing: [...editing.filter(({ id }) => id !== symbolId), entry] });
  });
  syncSymbolEditing(editor);
  if (!instance) showArt(editor, symbolId);
  return true;
}

/** Ends the editing of the innermost symbol and moves its artwork back. */
export function exitSymbolEditing(editor: Editor, { select = true } = {}): boolean {
  const { doc } = editor;
  const stack = symbolEditingStack(doc);
  // A symbol that no longer exists still has an entry.
  const here = innermost(doc);
  const entry = stack.findLast(({ id }) => id === here) ?? stack.findLast(({ id }) => !doc.has(id));
  if (!entry) return false;
  finishMaskEditing(editor, entry.id);
  doc.transact('Exit Symbol Editing', () => {
    // A collaborator may be editing another symbol inside this one.
    const leaving = stack.filter(({ id }) => id === entry.id || doc.isAncestor(entry.id, id));
    for (const { id, index } of leaving.toReversed()) {
      if (!doc.has(id)) continue;
      const { children } = symbolsNode(doc) as SymbolsNode;
      freeFromPage(doc, doc.get(id)!.children ?? []);
      doc.move(id, SYMBOLS_NODE_ID, Math.min(index ?? children.length, children.length));
    }
    doc.update(SYMBOLS_NODE_ID, { editing: stack.filter(each => !leaving.includes(each)) });
  });
  syncSymbolEditing(editor);
  // The instance may be in a mask that is still being edited.
  const mask = maskEditGroup(doc);
  if (mask && entry.via && doc.isAncestor(mask.id, entry.via)) isolate(editor, mask.id, []);
  if (select && entry.via && doc.has(entry.via)) editor.select([entry.via]);
  return true;
}

/**
 * Moves a symbol's artwork in its own coordinates and adjusts all instances, so that they stay in place. Must
 * run inside a transaction.
 */
function moveSymbolArt(doc: Document, symbolId: string, dx: number, dy: number): void {
  const definition = getSymbol(doc, symbolId);
  if (!definition || (!dx && !dy)) return;
  const { reg, slice9 } = definition.symbolDef;
  transformNodes(doc, definition.children, translateMatrix(dx, dy), { asSeen: true });
  updateSymbolDefinition(doc, symbolId, {
    reg: { x: reg.x + dx, y: reg.y + dy },
    slice9: slice9 && { ...slice9, x: slice9.x + dx, y: slice9.y + dy },
  });
  const back = translateMatrix(-dx, -dy);
  changeInstances(doc, symbolId, ({ transform }) => ({ transform: multiplyMatrix(transform, back) }));
}

/** Returns the layer for editing a symbol that wasn't opened through an instance. */
function symbolEditTargetLayer(editor: Editor): Node | null {
  const { doc } = editor;
  const target = editor.targetLayer();
  if (target && !doc.isLocked(target.id) && !doc.isHidden(target.id) && !isSymbolDefinition(target))
    return target;
  return layersInReach(doc).findLast(layer => !layer.locked && !layer.hidden) ?? null;
}

function innermost(doc: Document): string | null {
  return editsHere(doc).findLast(({ id }) => getSymbol(doc, id))?.id ?? null;
}

function showArt(editor: Editor, symbolId: string): void {
  const definition = getSymbol(editor.doc, symbolId);
  const bounds = definition && symbolBounds(editor.doc, definition);
  if (!bounds) return;
  editor.view.centerOn(bounds.x + bounds.w / 2, bounds.y + bounds.h / 2);
  editor.viewChanged();
}
