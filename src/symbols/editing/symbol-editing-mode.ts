import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { type EditInPlace, editsHere } from '../../core/document/edited-in-place';
import { isSymbolDefinition, SYMBOLS_NODE_ID } from '../../core/document/symbol-records';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { icon } from '../../shell/ui/icons';
import { getSymbol, symbolEditingStack, symbolsNode } from '../model/symbol-store';
import './symbol-editing-mode.css';

declare module '../../core/editor/editor' {
  interface EditorExtras {
    /** The innermost symbol that is being edited in this editor. */
    symbolEdit?: string | null;
  }
}

/** Returns the symbols being edited in the drawing, each with the instance that it replaces. */
export function symbolsInPlace(doc: DocumentView): readonly EditInPlace[] {
  const stack = symbolEditingStack(doc);
  return stack.length
    ? stack.flatMap(({ id, via }) =>
        isOut(doc, id) ? { id, insteadOf: via && doc.has(via) ? via : null } : [],
      )
    : stack;
}

export function editingSymbolId(editor: Editor | null): string | null {
  return editor?.symbolEdit ?? null;
}

/** Enters or leaves symbol editing to match the document, for example after undo. */
export function syncSymbolEditing(editor: Editor): void {
  const { doc } = editor;
  const innermost = editsHere(doc).findLast(({ id }) => isSymbolDefinition(doc.get(id)))?.id ?? null;
  const before = editingSymbolId(editor);
  if (before === innermost) return;
  editor.symbolEdit = innermost;
  if (innermost) {
    editor.isolation = innermost;
    editor.isolationLeaf = null;
    editor.clearSelection();
  } else {
    const isolated = editor.isolation ? doc.get(editor.isolation) : undefined;
    if (editor.isolation === before || !isolated || isSymbolDefinition(isolated)) editor.isolation = null;
  }
  editor.emit('isolation');
  editor.invalidate();
}

/**
 * Moves edited symbols back before their layer is deleted. If the edited symbol itself is deleted, which is
 * at the top of the Layers panel during editing, only its artwork is removed. Otherwise, all its instances
 * would disappear.
 */
export function keepEditedSymbols(
  doc: Document,
  leaving: readonly string[],
  keep: (id: string) => unknown,
): void {
  const store = symbolsNode(doc);
  for (const { id } of store?.editing ?? [])
    if (leaving.includes(id)) {
      keep(id);
      doc.removeAll(doc.get(id)!.children ?? []);
    }
  const kept = store?.editing.filter(
    ({ id }) => !leaving.includes(id) && leaving.some(container => doc.isAncestor(container, id)),
  );
  if (!kept?.length) return;
  for (const { id, index } of kept) doc.move(id, SYMBOLS_NODE_ID, index ?? undefined);
  doc.update(SYMBOLS_NODE_ID, { editing: store!.editing.filter(entry => !kept.includes(entry)) });
}

/**
 * Shows the name of the edited symbol in the bar above the canvas, unless a pattern is being edited outside
 * the symbol.
 */
export function labelIsolationBar({ isolationBar, editor }: App): void {
  const edited = editingSymbolId(editor);
  const { isolation } = editor ?? {};
  const isWithin =
    edited && (!isolation || isolation === edited || editor!.doc.isAncestor(edited, isolation));
  const id = isWithin ? edited : null;
  isolationBar.classList.toggle('symbol-edit', !!id);
  if (!id) return;
  const name = getSymbol(editor!.doc, id)?.name || 'Symbol';
  isolationBar.lastElementChild?.replaceChildren(icon('symbol', 13), `Editing symbol: ${name}`);
}

function isOut(doc: DocumentView, id: string): boolean {
  const node = doc.get(id);
  return !!node && node.parent !== SYMBOLS_NODE_ID;
}
