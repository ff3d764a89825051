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
    /** The symbol that is being edited in the drawing, of nested ones the innermost. */
    symbolEdit?: string | null;
  }
}

/** The definitions that stand in the drawing to be edited, each in place of the instance that led there. */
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

/** Brings an editor in line with what its document says is being edited: undo, redo and files enter and leave the mode. */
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
 * A layer that is deleted doesn't take the symbol along that is being edited on it. Whoever deletes that symbol itself, which
 * heads the Layers panel meanwhile, means the art in it: without the symbol all its instances would vanish.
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

/** Has the bar above the canvas say which symbol is being edited, unless a pattern of it is edited outside of it. */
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
