import type { Editor } from '../core/editor/editor';
import { getSymbol } from './model/symbol-store';
import { currentPanelSymbol, selectedPanelSymbols } from './symbol-selection';

/** How commands are told which symbols they are about; without it they go by what is selected in the panel. */
export interface SymbolArgument {
  id?: string;
  ids?: readonly string[];
}

/** The symbols that a command is about, as far as the document has them. */
export function toldSymbols(editor: Editor | null, argument: unknown): string[] {
  if (!editor) return [];
  const { id, ids } = (argument ?? {}) as SymbolArgument;
  if (id || ids) return (ids ?? [id!]).filter(each => getSymbol(editor.doc, each));
  return selectedPanelSymbols(editor);
}

/** The one that a command is about which takes a single symbol. */
export function toldSymbol(editor: Editor | null, argument: unknown): string | null {
  const told = toldSymbols(editor, argument);
  const current = currentPanelSymbol(editor);
  return current && told.includes(current) ? current : (told[0] ?? null);
}
