import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';

/** One line of the Layers panel. The node's record is looked up when the row is shown, since it changes often. */
export interface LayerRow {
  id: string;
  /** 0 for a top-level row. */
  depth: number;
  hasKids: boolean;
  open: boolean;
  /** Something above the row is hidden, or locked. */
  dimHidden: boolean;
  dimLocked: boolean;
}

const OPEN = 1;
const DIM_HIDDEN = 2;
const DIM_LOCKED = 4;
const DEPTH_SHIFT = 3;

/** How many nodes a search looks at between two pauses. */
const PAUSE = 500;

/**
 * All rows that can be reached by scrolling, topmost first. A large document has tens of thousands and they are made
 * anew with every change of its structure, so that they are numbers in an array that stays, not records.
 */
export class LayerRows {
  length = 0;
  private readonly ids: string[] = [];
  private marks = new Uint32Array(256);
  /** Looked up for the rows in sight only: most nodes of a large document are never asked for. */
  private hasKids: (id: string) => boolean = () => false;

  clear(hasKids = this.hasKids): void {
    this.length = 0;
    this.hasKids = hasKids;
  }

  add(id: string, depth: number, flags: number): void {
    const at = this.length++;
    this.ids[at] = id;
    if (at >= this.marks.length) {
      const larger = new Uint32Array(at * 2);
      larger.set(this.marks);
      this.marks = larger;
    }
    this.marks[at] = (depth << DEPTH_SHIFT) | flags;
  }

  at(index: number): LayerRow | undefined {
    if (index < 0 || index >= this.length) return undefined;
    const id = this.ids[index]!;
    const mark = this.marks[index]!;
    const open = !!(mark & OPEN);
    return {
      id,
      depth: mark >> DEPTH_SHIFT,
      hasKids: open || this.hasKids(id),
      open,
      dimHidden: !!(mark & DIM_HIDDEN),
      dimLocked: !!(mark & DIM_LOCKED),
    };
  }

  /** Where a node's row is, or -1. */
  indexOf(id: string | null | undefined): number {
    const index = id ? this.ids.indexOf(id) : -1;
    return index < this.length ? index : -1;
  }

  slice(from: number, to: number): string[] {
    return this.ids.slice(from, Math.min(to, this.length));
  }
}

export interface RowOptions {
  layersOnly: boolean;
  /** The only top row, in place of the layers. */
  isolation: string | null;
}

const NOTHING: readonly string[] = [];

/** Fills the rows anew. */
export function listRows(
  rows: LayerRows,
  doc: DocumentView,
  expanded: ReadonlySet<string>,
  { layersOnly, isolation }: RowOptions,
): void {
  const add = (ids: readonly string[], depth: number, dim: number): void => {
    for (let i = ids.length - 1; i >= 0; i--) {
      const id = ids[i]!;
      const node = expanded.has(id) ? doc.get(id) : undefined;
      const kids = node ? listedChildren(doc, node, layersOnly) : NOTHING;
      rows.add(id, depth, dim | (kids.length ? OPEN : 0));
      if (kids.length) add(kids, depth + 1, dimBelow(node, dim));
    }
  };
  rows.clear(canOpen(doc, layersOnly));
  const tops = topRows(doc, isolation);
  add(tops.ids, 0, tops.dim);
}

/**
 * Fills the rows anew with all nodes that match or hold one that does, every one of them open. It pauses now and then,
 * since looking at each node of a large document can take longer than a display frame.
 */
export function* findRows(
  rows: LayerRows,
  doc: DocumentView,
  matches: (node: Node) => boolean,
  { layersOnly, isolation }: RowOptions,
): Generator<void, void> {
  const tops = topRows(doc, isolation);
  // All nodes in the order of rows, each with the place of the one that holds it.
  const nodes: Node[] = [];
  const holders: number[] = [];
  const hits: boolean[] = [];
  const waiting = [...tops.ids];
  const waitingHolders = tops.ids.map(() => -1);
  while (waiting.length) {
    const node = doc.get(waiting.pop()!);
    const holder = waitingHolders.pop()!;
    if (!node) continue;
    const at = nodes.length;
    nodes.push(node);
    holders.push(holder);
    hits.push(matches(node));
    for (const child of node.children ?? NOTHING) {
      waiting.push(child);
      waitingHolders.push(at);
    }
    if (at % PAUSE === PAUSE - 1) yield;
  }
  // What holds a node stands before it, so that one pass from the end reaches everything above a match.
  for (let at = nodes.length - 1; at >= 0; at--) if (hits[at] && holders[at]! >= 0) hits[holders[at]!] = true;

  rows.clear(canOpen(doc, layersOnly));
  const depths: number[] = [];
  const dims: number[] = [];
  for (const [at, node] of nodes.entries()) {
    const holder = holders[at]!;
    const isListed =
      holder < 0 ||
      (depths[holder]! >= 0 && nodes[holder]!.type !== 'compound' && (!layersOnly || node.type === 'layer'));
    depths.push(isListed ? (holder < 0 ? 0 : depths[holder]! + 1) : -1);
    dims.push(holder < 0 ? tops.dim : dimBelow(nodes[holder]!, dims[holder]!));
    if (!isListed || !hits[at]) continue;
    const kids = listedChildren(doc, node, layersOnly).length > 0;
    rows.add(node.id, depths[at]!, dims[at]! | (kids ? OPEN : 0));
  }
}

function canOpen(doc: DocumentView, layersOnly: boolean): (id: string) => boolean {
  return id => {
    const node = doc.get(id);
    return !!node && listedChildren(doc, node, layersOnly).length > 0;
  };
}

/** What a row can open to. A compound path is one object to people. */
export function listedChildren(doc: DocumentView, node: Node, layersOnly = false): readonly string[] {
  if (!node.children || node.type === 'compound') return NOTHING;
  return layersOnly ? node.children.filter(id => doc.get(id)?.type === 'layer') : node.children;
}

function topRows(doc: DocumentView, isolation: string | null): { ids: readonly string[]; dim: number } {
  const isolated = isolation ? doc.get(isolation) : undefined;
  if (!isolated) return { ids: doc.root.children, dim: 0 };
  let dim = 0;
  for (let up = isolated.parent; up; up = doc.get(up)?.parent) dim = dimBelow(doc.get(up), dim);
  return { ids: [isolated.id], dim };
}

function dimBelow(node: Node | undefined, dim: number): number {
  return dim | (node?.hidden ? DIM_HIDDEN : 0) | (node?.locked ? DIM_LOCKED : 0);
}
