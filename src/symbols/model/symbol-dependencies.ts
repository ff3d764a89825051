import { UserError } from '../../base/user-error';
import { DocumentTree } from '../../core/document/document-tree';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { isInstance, isSymbolDefinition } from '../../core/document/symbol-records';
import { areUnchanged, type Dependence, dependencesOf, sameValues } from '../../core/live/generate-live';
import { liveGeneratorOf } from '../../core/live/live-kinds';
import { VirtualDocument } from '../../core/live/virtual-document';
import { getSymbol, symbolEditingStack } from './symbol-store';

/**
 * Everything that a symbol shows, as one object that stays the same for as long as nothing of it changes. Thousands of
 * instances compare it in place of the hundreds of records behind it.
 */
export class SymbolState {
  /** The definition and all below it, parents first, and the same of the symbols that it shows. */
  readonly records: readonly Node[];
  /** How many nodes an instance comes to, with all instances in it. */
  readonly size: number;
  /** What the live objects in it depend on. */
  readonly dependences: readonly Dependence[];
  private ids: ReadonlySet<string> | null = null;

  constructor(records: readonly Node[], size: number, dependences: readonly Dependence[]) {
    this.records = records;
    this.size = size;
    this.dependences = dependences;
  }

  /** Whether it consists of one of these nodes, among others. */
  includesAny(nodes: ReadonlySet<string>): boolean {
    this.ids ??= new Set(this.records.map(({ id }) => id));
    for (const id of nodes) if (this.ids.has(id)) return true;
    return false;
  }
}

interface Known {
  version: number | undefined;
  state: SymbolState;
  /** What an instance answers as its dependencies: the same list each time. */
  list: readonly [SymbolState];
}

const known = new WeakMap<DocumentView, Map<string, Known>>();
const NOTHING: readonly Node[] = Object.freeze([]);
const EMPTY_STATE = new SymbolState(NOTHING, 0, []);

/** Symbols that are being looked at: one that shows itself must not be looked at for ever. */
const open = new Set<string>();

/** The records that an instance of the symbol shows, each symbol among them once. */
export function symbolDependencies(doc: DocumentView, symbolId: string): readonly Node[] {
  return symbolState(doc, symbolId).records;
}

export const IN_ITSELF = 'A symbol cannot be placed in itself.';

/** Throws where nodes come into a symbol, which is being edited in the drawing, that show it: it would vanish. */
export function refuseInItself(doc: DocumentView, nodes: Iterable<Node>): void {
  for (const node of nodes)
    if (isInstance(node) && showsEdited(doc, node.symbol)) throw new UserError(IN_ITSELF);
}

/** Whether a symbol is, or shows, one that is being edited in the drawing. */
export function showsEdited(doc: DocumentView, symbolId: string): boolean {
  const edited = symbolEditingStack(doc).map(({ id }) => id);
  return edited.length > 0 && symbolDependencies(doc, symbolId).some(({ id }) => edited.includes(id));
}

export function symbolState(doc: DocumentView, symbolId: string): SymbolState {
  return dependenciesOfInstance(doc, symbolId)[0];
}

/** The state of a symbol as the only entry of a list that stays the same with it. */
export function dependenciesOfInstance(doc: DocumentView, symbolId: string): readonly [SymbolState] {
  const home = homeOf(doc);
  let symbols = known.get(home);
  if (!symbols) known.set(home, (symbols = new Map()));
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
    if (before && sameValues(before.state.records, records) && areUnchanged(home, before.state.dependences)) {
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
 * Whether what has changed lies outside of a symbol: a large chart isn't looked through again for each typed letter. Where more
 * has changed than the symbol has, looking through that takes less time, and false is answered.
 */
function isUntouched(home: DocumentView, { version, state }: Known): boolean {
  if (!(home instanceof DocumentTree) || version === undefined) return false;
  if (home.nodes.version - version > state.records.length) return false;
  const changes = home.nodes.changesSince(version);
  if (!changes || changes.some(id => isSymbolDefinition(home.get(id)))) return false;
  return !state.includesAny(new Set(changes));
}

/** Definitions are never generated: all artwork made for one document asks that document about them. */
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

/** Each symbol is counted once, however often it is shown: a few records can stand for billions of nodes. */
function expandedSize(doc: DocumentView, symbolId: string): number {
  const sizes = new Map<string, number>();
  const sizeOf = (id: string): number => {
    const counted = sizes.get(id);
    if (counted !== undefined) return counted;
    // An instance of a symbol in itself draws nothing.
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
