import { sameItems } from '../../base/equal';
import { getOrMake } from '../../base/get-or-make';
import { UserError } from '../../base/user-error';
import { DocumentTree } from '../../core/document/document-tree';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { isInstance, isSymbolDefinition } from '../../core/document/symbol-records';
import { areUnchanged, type Dependence, dependencesOf } from '../../core/live/generate-live';
import { liveGeneratorOf } from '../../core/live/live-kinds';
import { VirtualDocument } from '../../core/live/virtual-document';
import { getSymbol, symbolEditingStack } from './symbol-store';

/**
 * The state of everything that a symbol displays. The object stays the same until something changes, so
 * instances can compare it instead of hundreds of records.
 */
export class SymbolState {
  /** The definition and its descendants, parents first, followed by those of nested symbols. */
  readonly records: readonly Node[];
  /** The number of nodes of an instance, including nested instances. */
  readonly size: number;
  /** The dependencies of live objects in the symbol. */
  readonly dependences: readonly Dependence[];
  private ids: ReadonlySet<string> | null = null;

  constructor(records: readonly Node[], size: number, dependences: readonly Dependence[]) {
    this.records = records;
    this.size = size;
    this.dependences = dependences;
  }

  /** Returns whether any of these nodes is part of the symbol. */
  includesAny(nodes: ReadonlySet<string>): boolean {
    this.ids ??= new Set(this.records.map(({ id }) => id));
    for (const id of nodes) if (this.ids.has(id)) return true;
    return false;
  }
}

interface Known {
  version: number | undefined;
  state: SymbolState;
  /** The list returned as an instance's dependencies. It has to be the same object each time. */
  list: readonly [SymbolState];
}

const known = new WeakMap<DocumentView, Map<string, Known>>();
const NOTHING: readonly Node[] = Object.freeze([]);
const EMPTY_STATE = new SymbolState(NOTHING, 0, []);

/** The symbols being collected now, to stop at recursive ones. */
const open = new Set<string>();

/** Returns the records that an instance of the symbol displays, with each nested symbol once. */
export function symbolDependencies(doc: DocumentView, symbolId: string): readonly Node[] {
  return symbolState(doc, symbolId).records;
}

export const IN_ITSELF = 'A symbol cannot be placed in itself.';

/** Throws an error if any node would place an edited symbol inside itself, because it would disappear. */
export function refuseInItself(doc: DocumentView, nodes: Iterable<Node>): void {
  for (const node of nodes)
    if (isInstance(node) && showsEdited(doc, node.symbol)) throw new UserError(IN_ITSELF);
}

/** Returns whether a symbol is being edited in the drawing or contains one that is. */
export function showsEdited(doc: DocumentView, symbolId: string): boolean {
  const edited = symbolEditingStack(doc).map(({ id }) => id);
  return edited.length > 0 && symbolDependencies(doc, symbolId).some(({ id }) => edited.includes(id));
}

export function symbolState(doc: DocumentView, symbolId: string): SymbolState {
  return dependenciesOfInstance(doc, symbolId)[0];
}

/** Returns the state of a symbol as a list with one entry. The list stays the same while the state does. */
export function dependenciesOfInstance(doc: DocumentView, symbolId: string): readonly [SymbolState] {
  const home = homeOf(doc);
  const symbols = getOrMake(known, home, () => new Map());
  const before = symbols.get(symbolId);
  const version = home.nodesVersion;
  const isSame = before && version !== undefined && (before.version === version || isUntouched(home, before));
  if (isSame && areUnchanged(home, before.state.dependences)) {
    before.version = version;
    return before.list;
  }
  if (open.has(symbolId)) return [EMPTY_STATE];
  open.add(symbolId);
  try {
    const records = collect(home, symbolId);
    if (before && sameItems(before.state.records, records) && areUnchanged(home, before.state.dependences)) {
      before.version = version;
      return before.list;
    }
    const dependences = records.flatMap(record =>
      isInstance(record) || !liveGeneratorOf(record)?.deps ? [] : dependencesOf(home, record, NOTHING),
    );
    const state = new SymbolState(records, expandedSize(home, symbolId), dependences);
    const list = [state] as const;
    symbols.set(symbolId, { version, state, list });
    return list;
  } finally {
    open.delete(symbolId);
  }
}

/**
 * Returns whether all changes since the last check are outside the symbol, which is faster than checking a
 * large symbol again. Returns false if there are more changes than records in the symbol.
 */
function isUntouched(home: DocumentView, { version, state }: Known): boolean {
  if (!(home instanceof DocumentTree) || version === undefined) return false;
  if (home.nodes.version - version > state.records.length) return false;
  const changes = home.nodes.changesSince(version);
  if (!changes || changes.some(id => isSymbolDefinition(home.get(id)))) return false;
  return !state.includesAny(new Set(changes));
}

/** Returns the real document behind views of generated artwork. Only it contains symbol definitions. */
export function homeOf(doc: DocumentView): DocumentView {
  let home = doc;
  while (home instanceof VirtualDocument) home = home.base;
  return home;
}

function collect(doc: DocumentView, symbolId: string): Node[] {
  const records: Node[] = [];
  const seen = new Set<string>();
  const symbols = [symbolId];
  for (let id = symbols.shift(); id !== undefined; id = symbols.shift()) {
    const definition = seen.has(id) ? null : getSymbol(doc, id);
    seen.add(id);
    const visit = (node: Node | undefined): void => {
      if (!node) return;
      records.push(node);
      if (isInstance(node)) symbols.push(node.symbol);
      for (const child of node.children ?? []) visit(doc.get(child));
    };
    if (definition) visit(definition);
  }
  return records;
}

/**
 * Returns the number of nodes of an instance. Each symbol is counted once and the result reused, because
 * nested symbols can amount to billions of nodes.
 */
function expandedSize(doc: DocumentView, symbolId: string): number {
  const sizes = new Map<string, number>();
  const sizeOf = (id: string): number => {
    const counted = sizes.get(id);
    if (counted !== undefined) return counted;
    // A recursive instance draws nothing.
    sizes.set(id, 0);
    let size = 0;
    const add = (node: Node | undefined): void => {
      if (!node) return;
      size += isInstance(node) ? 1 + sizeOf(node.symbol) : 1;
      for (const child of node.children ?? []) add(doc.get(child));
    };
    for (const child of getSymbol(doc, id)?.children ?? []) add(doc.get(child));
    sizes.set(id, size);
    return size;
  };
  return sizeOf(symbolId);
}
