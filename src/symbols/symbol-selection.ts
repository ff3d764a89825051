import {
  isInstance,
  isSymbolDefinition,
  isSymbolSet,
  type SymbolInstance,
} from '../core/document/symbol-records';
import type { Editor } from '../core/editor/editor';
import type { App } from '../shell/app/app';
import { getSymbol, isPlacedInArtwork, symbolDefinitions, symbolInstances } from './model/symbol-store';

/** The selection in the Symbols panel. Commands and tools apply to it. */
export interface SymbolPanelState {
  selected: ReadonlySet<string>;
  /** The last clicked symbol. */
  current: string | null;
}

declare module '../core/editor/editor' {
  interface EditorExtras {
    symbolPanel?: SymbolPanelState;
  }
}
declare module '../core/editor/editor-types' {
  interface EditorEvents {
    /** Emitted when the selection in the panel changes. */
    symbols: undefined;
  }
}

export function symbolPanelState(editor: Editor): SymbolPanelState {
  return (editor.symbolPanel ??= { selected: new Set(), current: null });
}

/** Returns the selected symbols that still exist, in panel order. */
export function selectedPanelSymbols(editor: Editor | null): string[] {
  if (!editor) return [];
  const { selected } = symbolPanelState(editor);
  if (!selected.size) return [];
  return symbolDefinitions(editor.doc).flatMap(({ id }) => (selected.has(id) ? id : []));
}

/** Returns the default symbol for commands. */
export function currentPanelSymbol(editor: Editor | null): string | null {
  if (!editor) return null;
  const { selected, current } = symbolPanelState(editor);
  if (current && selected.has(current) && getSymbol(editor.doc, current)) return current;
  return selectedPanelSymbols(editor)[0] ?? null;
}

/** The argument that tells a command which symbols to use, instead of those selected in the panel. */
export interface SymbolArgument {
  id?: string;
  ids?: readonly string[];
}

/** Returns the existing symbols that a command applies to. */
export function targetSymbols(editor: Editor | null, argument: unknown): string[] {
  if (!editor) return [];
  const { id, ids } = (argument ?? {}) as SymbolArgument;
  if (id || ids) return (ids ?? [id!]).filter(each => getSymbol(editor.doc, each));
  return selectedPanelSymbols(editor);
}

/** Returns the symbol for a command that takes a single one. */
export function targetSymbol(editor: Editor | null, argument: unknown): string | null {
  const targets = targetSymbols(editor, argument);
  const current = currentPanelSymbol(editor);
  return current && targets.includes(current) ? current : (targets[0] ?? null);
}

export function setPanelSymbols(
  editor: Editor,
  ids: readonly string[],
  current: string | null = ids.at(-1) ?? null,
): void {
  editor.symbolPanel = { selected: new Set(ids), current };
  editor.emit('symbols');
}

/** Returns the selected instances. With `sets`, includes those in selected symbol sets. */
export function selectedInstances(editor: Editor | null, { sets = true } = {}): SymbolInstance[] {
  if (!editor) return [];
  const { doc } = editor;
  return editor.memo(`symbol-instances:${sets}`, () =>
    editor.topSelection().flatMap(id => {
      const node = doc.get(id);
      if (isInstance(node)) return node;
      return sets && isSymbolSet(node) ? doc.children(id).filter(isInstance) : [];
    }),
  );
}

/**
 * Returns the selected objects that can become a symbol. A path inside a compound path stands for the whole
 * compound path.
 */
export function symbolArtSelection(editor: Editor | null): string[] {
  if (!editor) return [];
  const { doc } = editor;
  const art = editor.topSelection().flatMap(id => {
    const node = doc.parentOf(id)?.type === 'compound' ? doc.parentOf(id) : doc.get(id);
    return node && node.type !== 'layer' && !isSymbolDefinition(node) ? node.id : [];
  });
  return [...new Set(art)];
}

/** Selects all editable instances of the given symbols on the canvas and returns their ids. */
export function selectSymbolInstances({ editor }: App, symbolIds: readonly string[]): string[] {
  if (!editor) return [];
  const { doc } = editor;
  const wanted = new Set(symbolIds);
  const ids = symbolInstances(doc)
    .filter(({ id, symbol }) => wanted.has(symbol) && isPlacedInArtwork(doc, id) && editor.inIsolation(id))
    .flatMap(({ id }) => (doc.isHidden(id) || doc.isLocked(id) ? [] : id));
  editor.select(ids);
  return ids;
}
