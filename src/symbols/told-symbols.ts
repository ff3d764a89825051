import type { Editor } from '../core/editor/editor';
import { getSymbol } from './model/symbol-store';
import { currentPanelSymbol, selectedPanelSymbols } from './symbol-selection';

/** The argument that tells a command which symbols to use. Without it, the selection in the panel is used. */
export interface SymbolArgument {
  id?: string;
  ids?: readonly string[];
}

/** Returns the existing symbols that a command applies to. */
export function toldSymbols(editor: Editor | null, argument: unknown): string[] {
  if (!editor) return [];
  const { id, ids } = (argument ?? {}) as SymbolArgument;
  if (id || ids) return (ids ?? [id!]).filter(each => getSymbol(editor.doc, each));
  return selectedPanelSymbols(editor);
}

/** Returns the symbol for a command that takes a single one. */
export function toldSymbol(editor: Editor | null, argument: unknown): string | null {
  const told = toldSymbols(editor, argument);
  const current = currentPanelSymbol(editor);
  return current && told.includes(current) ? current : (told[0] ?? null);
}
