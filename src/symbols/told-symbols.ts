import { UserError } from '../base/user-error';
import { type Needs, needsOf } from '../core/document/definitions';
import type { Editor } from '../core/editor/editor';
import type { App } from '../shell/app/app';
import type { RepeatedCommand } from '../shell/commands/command';
import { getSymbol, symbolDefinitions } from './model/symbol-store';
import { currentPanelSymbol, selectedPanelSymbols, symbolPanelState } from './symbol-selection';

/** How commands are told which symbols they are about; without it they go by what is selected in the panel. */
export interface SymbolArgument {
  id?: string;
  ids?: readonly string[];
  /** In recorded steps: other documents have them under other ids. */
  symbols?: readonly { name: string }[];
  /** In recorded steps: what this command has selected in the panel before, whatever that is in another document. */
  by?: string;
  /** The document gets the symbol from there if it doesn't have it. */
  needs?: Needs;
}

/** The symbols that a command is about, as far as the document has them. */
export function toldSymbols(editor: Editor | null, argument: unknown): string[] {
  if (!editor) return [];
  const { doc } = editor;
  const { id, ids, symbols, by } = (argument ?? {}) as SymbolArgument;
  if (id || ids) return (ids ?? [id!]).filter(each => getSymbol(doc, each));
  if (symbols) {
    const names = new Set(symbols.map(({ name }) => String(name).toLowerCase()));
    return symbolDefinitions(doc).flatMap(each => (names.has(each.name.toLowerCase()) ? each.id : []));
  }
  return by && by !== symbolPanelState(editor).by ? [] : selectedPanelSymbols(editor);
}

/** The same for a command that runs: where a recorded one names a symbol that the document lacks, the user is told. */
export function foundSymbols(editor: Editor | null, argument: unknown): string[] {
  const told = toldSymbols(editor, argument);
  const [missed] = (!told.length && (argument as SymbolArgument | undefined)?.symbols) || [];
  if (missed) throw new UserError(`This document has no symbol "${missed.name}".`);
  return told;
}

/** The one that a command is about which takes a single symbol. */
export function toldSymbol(editor: Editor | null, argument: unknown): string | null {
  const told = foundSymbols(editor, argument);
  const current = currentPanelSymbol(editor);
  return current && told.includes(current) ? current : (told[0] ?? null);
}

/** Has a recorded command find the same symbols by their names; `only` says that it takes a single one. */
export const byName =
  (id: string, { only = false } = {}) =>
  ({ editor }: App, argument?: unknown): RepeatedCommand => {
    const ids = only ? [toldSymbol(editor, argument)] : toldSymbols(editor, argument);
    const symbols = ids.flatMap(each => getSymbol(editor!.doc, each) ?? []).map(({ name }) => ({ name }));
    return { id, argument: selectedByCommand(editor, argument) ?? { symbols } };
  };

/** Has a recorded command bring its symbol along. */
export const withSymbol =
  (id: string) =>
  ({ editor }: App, argument?: unknown): RepeatedCommand => {
    const symbol = toldSymbol(editor, argument);
    const { point } = (argument ?? {}) as { point?: unknown };
    const place = point ? { point } : {};
    const selected = selectedByCommand(editor, argument);
    if (selected || !symbol) return { id, argument: { ...place, ...selected } };
    return { id, argument: { ...place, id: symbol }, needs: needsOf(editor!.doc, symbol) };
  };

/** What New Symbol or Select All Unused has selected isn't the same in the next document. */
function selectedByCommand(editor: Editor | null, argument: unknown): { by: string } | null {
  const { id, ids } = (argument ?? {}) as SymbolArgument;
  const by = editor && !id && !ids && symbolPanelState(editor).by;
  return by ? { by } : null;
}
