import type { Document } from '../core/document/document';
import type { Subtree } from '../core/document/node';
import { isSoundSubtree } from '../files/format/check-nodes';
import { saveUserLibrary, type UserLibrary } from '../files/libraries/user-libraries';
import type { App } from '../shell/app/app';
import { type ClipboardData, clipboardHooks } from '../tools/operations/clipboard-hooks';
import { gatherNeeds } from '../tools/operations/copy-selection';
import { exportSymbolsFor, importSymbols } from './exchange-symbols';
import { makeInstance } from './model/symbol-records';
import { symbolDefinitions } from './model/symbol-store';
import { selectedPanelSymbols, setPanelSymbols } from './symbol-selection';

/** A symbol as a library of the user keeps it. The first one brings along what all of them need beside their nodes. */
export type SavedSymbol = Subtree & { needs?: Omit<ClipboardData, 'items' | 'symbols'> };

/** Keeps the symbols that are selected in the panel, or all, under a name for other documents. */
export async function saveSymbolLibrary(app: App): Promise<void> {
  const { editor } = app;
  if (!editor) return;
  const picked = selectedPanelSymbols(editor);
  const ids = picked.length ? picked : symbolDefinitions(editor.doc).map(({ id }) => id);
  await saveUserLibrary(app, 'symbols', {
    title: 'Save Symbol Library',
    defaultName: 'My Symbols',
    items: symbolsToSave(editor.doc, ids),
  });
}

function symbolsToSave(doc: Document, ids: readonly string[]): SavedSymbol[] {
  const symbols = exportSymbolsFor(
    doc,
    ids.map(id => makeInstance(id)),
  );
  const data: ClipboardData = { items: symbols, bounds: null, artboard: null, assets: {}, stamp: 0 };
  gatherNeeds(doc, [], data);
  // Patterns may show further symbols.
  const { items: _, symbols: all = symbols, ...needs } = data;
  return all.map((symbol, i) => (i ? symbol : { ...symbol, needs }));
}

/** Gives the document the symbols of a saved library and selects them in the panel. */
export function openUserSymbolLibrary(app: App, library: UserLibrary<SavedSymbol>): void {
  const { editor } = app;
  if (!editor) return;
  const { doc } = editor;
  const items = structuredClone(library.items);
  const needs = items[0]?.needs;
  const ids = doc.transact('Add Symbols', () => {
    for (const [id, asset] of Object.entries(needs?.assets ?? {}))
      if (!doc.assets.has(id)) doc.assets.set(id, asset);
    if (needs) for (const hook of clipboardHooks) hook.paste?.(doc, { ...needs, items: [] }, []);
    const { symbols } = importSymbols(doc, items.filter(isSoundSubtree));
    return [...new Set(symbols.values())];
  });
  setPanelSymbols(editor, ids);
  const count = `${ids.length} symbol${ids.length === 1 ? '' : 's'}`;
  app.notify(`Added ${library.name} (${count}) to Symbols.`, { polite: true });
}
