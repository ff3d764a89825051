import { copySubtrees } from '../core/document/copy-subtrees';
import type { Document } from '../core/document/document';
import { recordsNamedIn } from '../core/document/named-records';
import type { Node, Subtree } from '../core/document/node';
import { patternsOf } from '../paint/model/pattern-definitions';
import type { ClipboardHook } from '../tools/operations/clipboard-hooks';
import {
  isInstance,
  isSymbolDefinition,
  makeInstance,
  SYMBOLS_NODE_ID,
  type SymbolDefinition,
  type SymbolInstance,
} from './model/symbol-records';
import {
  ensureSymbolsNode,
  getSymbol,
  symbolDefinitions,
  symbolNameCache,
  uniqueSymbolName,
} from './model/symbol-store';

declare module '../tools/operations/clipboard-hooks' {
  interface ClipboardData {
    /** The symbols that the copied instances show, and those in them. */
    symbols?: Subtree[];
  }
}

/** What became of symbols that came from elsewhere. */
export interface ImportedSymbols {
  /** The document's definitions by the ids that they had there. */
  symbols: ReadonlyMap<string, string>;
  /** The same for the nodes of their art. */
  parts: ReadonlyMap<string, string>;
}

/** The symbols that instances among the nodes show, each before those that stand in it. */
export function exportSymbolsFor(doc: Document, nodes: Iterable<Node>): Subtree[] {
  const exported = new Map<string, Subtree>();
  const add = (node: Node): void => {
    if (!isInstance(node) || exported.has(node.symbol) || !getSymbol(doc, node.symbol)) return;
    exported.set(node.symbol, doc.exportSubtree(node.symbol));
    for (const each of doc.descendants(node.symbol)) add(each);
  };
  for (const node of nodes) add(node);
  return [...exported.values()];
}

/**
 * Gives a document symbols from another one or from a library. Those that it has already, however far they have
 * travelled, aren't added again. Inside a transaction.
 */
export function importSymbols(doc: Document, subtrees: readonly Subtree[]): ImportedSymbols {
  const symbols = new Map<string, string>();
  const parts = new Map<string, string>();
  const added: string[] = [];
  for (const subtree of subtrees) {
    const given = subtree.nodes.find(({ id }) => id === subtree.root);
    if (!isSymbolDefinition(given)) continue;
    const match = findMatchingSymbol(doc, given);
    if (match) {
      symbols.set(given.id, match.id);
      pairParts(subtree, [match, ...doc.descendants(match.id)], parts);
      continue;
    }
    ensureSymbolsNode(doc);
    const [{ node, descendants }] = copySubtrees([subtree], parts);
    const name = uniqueSymbolName(doc, given.name);
    const symbolDef = { ...given.symbolDef, origin: given.symbolDef.origin ?? given.id };
    const { id } = doc.insert({ ...node, name, symbolDef } as Node, SYMBOLS_NODE_ID, undefined, descendants);
    symbolNameCache.set(id, name);
    symbols.set(given.id, id);
    added.push(id);
  }
  const imported = { symbols, parts };
  linkPatterns(doc, imported);
  for (const id of added) {
    for (const node of doc.descendants(id)) {
      const linked = withImportedSymbol(node, imported);
      if (linked !== node) doc.update(node.id, linked);
    }
  }
  return imported;
}

/** The definition that is the given one, or that both were copied from one. */
function findMatchingSymbol(doc: Document, given: SymbolDefinition): SymbolDefinition | null {
  const origin = given.symbolDef.origin ?? given.id;
  return (
    getSymbol(doc, given.id) ??
    symbolDefinitions(doc).find(({ id, symbolDef }) => id === origin || symbolDef.origin === origin) ??
    null
  );
}

/** Has instances name the symbols of the document that they came into. */
function remapInstanceSymbols(nodes: readonly Node[], imported: ImportedSymbols): Node[] {
  return nodes.map(node => withImportedSymbol(node, imported));
}

/** Takes the symbols of copied instances along to other documents. */
export const symbolClipboardHook: ClipboardHook = {
  gather(doc, data) {
    const definitions = new Map(symbolDefinitions(doc).map(each => [each.id, each]));
    // They also stand in patterns, opacity masks and in each other.
    const named = [...recordsNamedIn(data, definitions).keys()];
    const symbols = exportSymbolsFor(
      doc,
      named.map(id => makeInstance(id)),
    );
    if (symbols.length) data.symbols = symbols;
  },
  paste(doc, { symbols }, items) {
    if (!symbols?.length) return null;
    const imported = importSymbols(doc, symbols);
    return items.map(({ root, nodes }) => ({ root, nodes: remapInstanceSymbols(nodes, imported) }));
  },
};

/** Patterns come before the symbols in their artwork, and name them as the other document did. */
function linkPatterns(doc: Document, imported: ImportedSymbols): void {
  const isLost = (node: Node) =>
    isInstance(node) && !getSymbol(doc, node.symbol) && imported.symbols.has(node.symbol);
  const linked = patternsOf(doc).map(pattern => {
    const { roots, nodes } = pattern.art;
    return nodes.some(isLost)
      ? { ...pattern, art: { roots, nodes: remapInstanceSymbols(nodes, imported) } }
      : pattern;
  });
  if (linked.some((pattern, i) => pattern !== patternsOf(doc)[i])) doc.updateRoot({ patterns: linked });
}

function withImportedSymbol(given: Node, imported: ImportedSymbols): Node {
  const { symbols, parts } = imported;
  const { opacityMask } = given;
  const node = opacityMask?.art.nodes.some(isInstance)
    ? {
        ...given,
        opacityMask: {
          ...opacityMask,
          art: { ...opacityMask.art, nodes: remapInstanceSymbols(opacityMask.art.nodes, imported) },
        },
      }
    : given;
  const symbol = isInstance(node) ? symbols.get(node.symbol) : undefined;
  if (!isInstance(node) || !symbol || symbol === node.symbol) return node;
  const overrides = node.overrides && {
    overrides: Object.fromEntries(
      Object.entries(node.overrides).map(([id, override]) => [parts.get(id) ?? id, override]),
    ),
  };
  return { ...node, symbol, ...overrides } satisfies SymbolInstance;
}

/** A copy of a symbol has the same parts in the same order, unless somebody has edited it since. */
function pairParts({ nodes }: Subtree, present: readonly Node[], parts: Map<string, string>): void {
  const isSame = nodes.length === present.length && nodes.every(({ type }, i) => type === present[i]!.type);
  if (isSame) for (const [i, { id }] of nodes.entries()) parts.set(id, present[i]!.id);
}
