/*
 * Carries symbols along with copied artwork into another document. A symbol is exported as a
 * subtree whose first node is its definition, compared with one the document owns, or added as a
 * fresh copy under the symbols node. The origin stored in the definition links copies to each
 * other, while equal artwork decides whether two of them still count as the same.
 */
import { deepEqual } from '../base/equal';
import { copySubtrees } from '../core/document/copy-subtrees';
import { type Definition, defineKind } from '../core/document/definitions';
import type { Document } from '../core/document/document';
import { renamedIn } from '../core/document/named-records';
import type { Node, Subtree } from '../core/document/node';
import { SYMBOLS_NODE_ID, type SymbolDefinition } from '../core/document/symbol-records';
import {
  ensureSymbolsNode,
  getSymbol,
  symbolDefinitions,
  symbolNameCache,
  uniqueSymbolName,
} from './model/symbol-store';

/** A symbol with its artwork, independent of a document. */
export type SymbolSubtree = Definition & Subtree;

declare module '../core/document/definitions' {
  interface Needs {
    symbols?: readonly SymbolSubtree[];
  }
}

/** Describes how symbols are copied with their instances. A copied symbol is recognized by its origin. */
export const SYMBOL_KIND = defineKind<SymbolSubtree>({
  key: 'symbols',
  list: doc => symbolDefinitions(doc).map(({ id }) => symbolSubtree(doc, id)),
  isSame(own, given) {
    if (originOf(own) !== originOf(given) || own.nodes.length !== given.nodes.length) return false;
    // Copies have their own node ids, so the given ids are mapped by position to the own ones
    // before comparing. The length check above keeps own.nodes[i] defined.
    const ids = new Map(given.nodes.map(({ id }, i) => [id, own.nodes[i].id]));
    return deepEqual(lookOf(own.nodes), lookOf(renamedIn(given.nodes, ids)));
  },
  add(doc, given) {
    ensureSymbolsNode(doc);
    const [{ node, descendants }] = copySubtrees([given]);
    const name = uniqueSymbolName(doc, given.name);
    // A copy of a copy keeps the first origin: copying S stores S, and copying that copy stores S
    // again.
    const symbolDef = { ...(node as SymbolDefinition).symbolDef, origin: originOf(given) };
    const { id } = doc.insert({ ...node, name, symbolDef } as Node, SYMBOLS_NODE_ID, undefined, descendants);
    symbolNameCache.set(id, name);
    return id;
  },
  parts: ({ nodes }) => nodes.map(({ id }) => id),
});

export function symbolSubtree(doc: Document, id: string): SymbolSubtree {
  return { id, name: getSymbol(doc, id)!.name, ...doc.exportSubtree(id) };
}

const originOf = ({ root, nodes }: SymbolSubtree) => (nodes[0] as SymbolDefinition).symbolDef.origin ?? root;

/** Returns the artwork without properties that differ between copies. */
function lookOf([root, ...parts]: readonly Node[]): readonly unknown[] {
  // Without the name, a renamed symbol still counts as the same.
  const { name: _, parent: __, symbolDef, ...look } = root as SymbolDefinition;
  const { origin: ___, ...definition } = symbolDef;
  return [{ ...look, definition }, ...parts];
}
