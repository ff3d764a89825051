import { takeOver } from '../core/document/definitions';
import { isSymbolDefinition } from '../core/document/symbol-records';
import { isSoundSubtree } from '../files/format/check-nodes';
import { packItems, readNeeds, type WithNeeds } from '../files/libraries/library-needs';
import { saveUserLibrary, type UserLibrary } from '../files/libraries/user-libraries';
import type { App } from '../shell/app/app';
import { type SymbolSubtree, symbolSubtree } from './exchange-symbols';
import { symbolDefinitions } from './model/symbol-store';
import { selectedPanelSymbols, setPanelSymbols } from './symbol-selection';

/** A symbol in a saved library. */
export type SavedSymbol = WithNeeds<SymbolSubtree>;

/** Saves the selected symbols, or all, as a library for other documents. */
export async function saveSymbolLibrary(app: App): Promise<void> {
  const { editor } = app;
  if (!editor) return;
  const { doc } = editor;
  const picked = selectedPanelSymbols(editor);
  const ids = picked.length ? picked : symbolDefinitions(doc).map(({ id }) => id);
  await saveUserLibrary(app, 'symbols', {
    title: 'Save Symbol Library',
    defaultName: 'My Symbols',
    items: packItems(
      doc,
      ids.map(id => symbolSubtree(doc, id)),
    ),
  });
}

/** Adds the symbols of a saved library to the document and selects them in the panel. */
export function openUserSymbolLibrary(app: App, library: UserLibrary<SavedSymbol>): void {
  const { editor } = app;
  if (!editor) return;
  const { doc } = editor;
  const needs = readNeeds(library.items);
  const symbols = library.items.flatMap(({ root, nodes }) => {
    const [top] = nodes ?? [];
    const isSound = isSoundSubtree({ root, nodes }) && isSymbolDefinition(top);
    return isSound ? { id: root, name: top.name, root, nodes } : [];
  });
  const inside = needs.symbols?.filter(({ id }) => !symbols.some(symbol => symbol.id === id)) ?? [];
  const ids = doc.transact('Add Symbols', () =>
    takeOver(
      doc,
      { ...needs, symbols: [...symbols, ...inside] },
      symbols.map(({ id }) => id),
    ),
  );
  setPanelSymbols(editor, [...new Set(ids)]);
  const count = `${ids.length} symbol${ids.length === 1 ? '' : 's'}`;
  app.notify(`Added ${library.name} (${count}) to Symbols.`, { polite: true });
}
