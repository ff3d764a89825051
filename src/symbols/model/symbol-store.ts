import type { Document } from '../../core/document/document';
import { changeEverywhere, childRecords, type DocumentView } from '../../core/document/document-view';
import { newId } from '../../core/document/ids';
import type { Node, NodePatch, OpacityMask } from '../../core/document/node';
import {
  isInstance,
  isSymbolDefinition,
  SYMBOLS_NODE_ID,
  type SymbolDef,
  type SymbolDefinition,
  type SymbolEditEntry,
  type SymbolInstance,
  type SymbolKind,
  type SymbolsNode,
} from '../../core/document/symbol-records';
import type { Point, Rect } from '../../core/geometry/types';
import { patternsOf } from '../../engines/paint/pattern-definitions';

/** The names of symbols by id, for labels of instances. Shared by all open documents. */
export const symbolNameCache = new Map<string, string>();

export function symbolsNode(doc: DocumentView): SymbolsNode | null {
  const node = doc.get(SYMBOLS_NODE_ID);
  return node?.type === 'symbols' ? node : null;
}

/**
 * Returns the node that contains the symbol definitions and creates it if it is missing. Must run inside a
 * transaction.
 */
export function ensureSymbolsNode(doc: Document): SymbolsNode {
  const present = symbolsNode(doc);
  if (present) return present;
  const node: SymbolsNode = { id: SYMBOLS_NODE_ID, type: 'symbols', name: '', children: [], editing: [] };
  doc.insert(node, 'root');
  doc.updateRoot({ children: doc.root.children.filter(id => id !== SYMBOLS_NODE_ID) });
  return doc.update(SYMBOLS_NODE_ID, { parent: null }) as SymbolsNode;
}

export function symbolEditingStack(doc: DocumentView): readonly SymbolEditEntry[] {
  return symbolsNode(doc)?.editing ?? [];
}

/** Returns all symbols in panel order. Symbols that are being edited keep their position. */
export function symbolDefinitions(doc: DocumentView): SymbolDefinition[] {
  const store = symbolsNode(doc);
  if (!store) return [];
  const ids = [...store.children];
  for (const { id, index } of store.editing)
    if (!ids.includes(id)) ids.splice(Math.min(index ?? ids.length, ids.length), 0, id);
  const definitions = ids.flatMap(id => getSymbol(doc, id) ?? []);
  for (const { id, name } of definitions) symbolNameCache.set(id, name);
  return definitions;
}

/** Updates the cached names, which are used to label instances. */
export function refreshSymbolNames(doc: DocumentView): void {
  symbolDefinitions(doc);
}

export function getSymbol(doc: DocumentView, id: string | null | undefined): SymbolDefinition | null {
  const node = id ? doc.get(id) : undefined;
  return isSymbolDefinition(node) ? node : null;
}

/** Returns all instances in the document, including those in symbol sets and in other symbols. */
export function symbolInstances(doc: Document): SymbolInstance[] {
  return [...doc.nodes.values()].filter(isInstance);
}

/** Returns whether a node is on a layer, not in a stored symbol. */
export function isPlacedInArtwork(doc: Document, id: string): boolean {
  for (let node = doc.parentOf(id); node; node = doc.parentOf(node.id)) {
    if (node.type === 'layer') return true;
    if (node.type === 'symbols') return false;
  }
  return false;
}

/**
 * Returns the instances in patterns and opacity masks. These are stored in other records, so a search for
 * nodes doesn't find them.
 */
export function instancesElsewhere(doc: Document): SymbolInstance[] {
  const found = patternsOf(doc).flatMap(({ art }) => art.nodes.filter(isInstance));
  for (const { opacityMask } of doc.nodes.values())
    if (opacityMask) found.push(...opacityMask.art.nodes.filter(isInstance));
  return found;
}

/**
 * Changes all instances of a symbol, including those in patterns and opacity masks. Must run inside a
 * transaction.
 */
export function changeInstances(
  doc: Document,
  symbolId: string,
  change: (instance: SymbolInstance) => NodePatch | null,
): void {
  const patchesOf = (nodes: Iterable<Node>): Map<string, NodePatch> => {
    const patches = new Map<string, NodePatch>();
    for (const node of nodes) {
      const patch = isInstance(node) && node.symbol === symbolId ? change(node) : null;
      const masked = node.opacityMask && patchedMask(node.opacityMask);
      if (patch || masked) patches.set(node.id, { ...patch, ...(masked && { opacityMask: masked }) });
    }
    return patches;
  };
  const patchedMask = (mask: OpacityMask): OpacityMask | null => {
    const patches = patchesOf(mask.art.nodes);
    if (!patches.size) return null;
    const nodes = mask.art.nodes.map(node => ({ ...node, ...patches.get(node.id) }) as Node);
    return { ...mask, art: { ...mask.art, nodes } };
  };
  changeEverywhere(doc, piece => piece.updateAll(patchesOf(piece.nodes.values())));
}

/** Returns the symbols without instances anywhere, including other symbols and patterns. */
export function unusedSymbols(doc: Document): SymbolDefinition[] {
  const used = new Set([...symbolInstances(doc), ...instancesElsewhere(doc)].map(({ symbol }) => symbol));
  return symbolDefinitions(doc).filter(({ id }) => !used.has(id));
}

/** Returns the name, with a number if another symbol has it. Ignores case. */
export function uniqueSymbolName(
  doc: DocumentView,
  name: string | null | undefined,
  exceptId: string | null = null,
): string {
  const base = String(name ?? '').trim() || 'New Symbol';
  const others = symbolDefinitions(doc).filter(({ id }) => id !== exceptId);
  const taken = new Set(others.map(each => each.name.toLowerCase()));
  if (!taken.has(base.toLowerCase())) return base;
  const stem = base.replace(/\s+\d+$/, '');
  for (let k = 2; ; k++) if (!taken.has(`${stem} ${k}`.toLowerCase())) return `${stem} ${k}`;
}

export interface NewSymbol {
  name?: string | null;
  kind?: SymbolKind;
  reg?: Point | null;
  slice9?: Rect | null;
  pixelAlign?: boolean;
  source?: string;
  index?: number;
}

/** Creates a symbol without artwork. Must run inside a transaction. */
export function createSymbol(doc: Document, symbol: NewSymbol): SymbolDefinition {
  ensureSymbolsNode(doc);
  const { reg, slice9 = null, pixelAlign, source, index } = symbol;
  const definition: SymbolDefinition = {
    id: newId('y'),
    type: 'group',
    name: uniqueSymbolName(doc, symbol.name),
    children: [],
    clip: false,
    hidden: false,
    locked: false,
    symbolDef: {
      kind: soundKind(symbol.kind),
      reg: reg ?? { x: 0, y: 0 },
      slice9,
      pixelAlign: !!pixelAlign,
      ...(source !== undefined && { source }),
    },
  };
  symbolNameCache.set(definition.id, definition.name);
  return doc.insert(definition, SYMBOLS_NODE_ID, index) as SymbolDefinition;
}

/** Changes the name and properties of a symbol. Must run inside a transaction. */
export function updateSymbolDefinition(
  doc: Document,
  id: string,
  { name, ...patch }: Partial<SymbolDef> & { name?: string },
): SymbolDefinition | null {
  const definition = getSymbol(doc, id);
  if (!definition) return null;
  const symbolDef = { ...definition.symbolDef, ...patch };
  symbolDef.kind = soundKind(symbolDef.kind);
  const renamed = name === undefined ? definition.name : uniqueSymbolName(doc, name, id);
  symbolNameCache.set(id, renamed);
  return doc.update(id, { name: renamed, symbolDef }) as SymbolDefinition;
}

/**
 * Returns the top-level nodes of a symbol's artwork, bottom to top. Excludes other symbols that are being
 * edited inside it.
 */
export function masterArt(doc: DocumentView, definition: SymbolDefinition): Node[] {
  return childRecords(doc, definition).filter(node => !isSymbolDefinition(node));
}

const soundKind = (kind: SymbolKind | undefined): SymbolKind => (kind === 'static' ? 'static' : 'dynamic');
