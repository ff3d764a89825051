import type { DocumentView } from '../core/document/document-view';
import { editedByOthers } from '../core/document/edited-in-place';
import type { Node } from '../core/document/node';

/**
 * A row of the Layers panel. The node's record is read when the row is rendered, because it changes often.
 */
export interface LayerRow {
  id: string;
  /** 0 for a top-level row. */
  depth: number;
  hasKids: boolean;
  open: boolean;
  /** Whether an ancestor is hidden or locked. */
  dimHidden: boolean;
  dimLocked: boolean;
}

/** The number of nodes that a search checks between two pauses. */
const PAUSE = 500;

/** Consecutive siblings. Only the last one can be open, because its children follow it. */
interface Run {
  /** The index of the first row. */
  start: number;
  /** The children of a container, bottom to top, and the position of the first row in them. */
  ids: readonly string[];
  first: number;
  depth: number;
  open: boolean;
  dim: Dim;
}

interface Dim {
  hidden: boolean;
  locked: boolean;
}

/**
 * All rows of the panel, topmost first. A large document has tens of thousands, and they are recomputed after
 * each structural change. To keep that fast, they are stored as ranges of the containers' child lists.
 */
export class LayerRows {
  length = 0;
  private runs: Run[] = [];
  /** Called only for visible rows. */
  private hasKids: (id: string) => boolean = () => false;

  clear(hasKids = this.hasKids): void {
    this.length = 0;
    this.runs = [];
    this.hasKids = hasKids;
  }

  /** Adds children of a container from `first` down to `last`. Only the last one may be open. */
  add(
    ids: readonly string[],
    first: number,
    last: number,
    { depth, dim, open }: Pick<Run, 'depth' | 'dim' | 'open'>,
  ): void {
    if (last > first) return;
    this.runs.push({ start: this.length, ids, first, depth, dim, open });
    this.length += first - last + 1;
  }

  at(index: number): LayerRow | undefined {
    if (index < 0 || index >= this.length) return undefined;
    let [from, to] = [0, this.runs.length];
    while (to - from > 1) {
      const middle = (from + to) >> 1;
      if (this.runs[middle].start <= index) from = middle;
      else to = middle;
    }
    const { start, ids, first, depth, dim, open } = this.runs[from];
    const id = ids[first - (index - start)];
    const isOpen = open && index + 1 === this.startOf(from + 1);
    return {
      id,
      depth,
      hasKids: isOpen || this.hasKids(id),
      open: isOpen,
      dimHidden: dim.hidden,
      dimLocked: dim.locked,
    };
  }

  /** Returns the index of a node's row, or -1. */
  indexOf(id: string | null | undefined): number {
    if (!id) return -1;
    const places = new Map<readonly string[], number>();
    for (const [i, { start, ids, first }] of this.runs.entries()) {
      const place = places.get(ids) ?? ids.indexOf(id);
      places.set(ids, place);
      const index = start + first - place;
      if (place >= 0 && index >= start && index < this.startOf(i + 1)) return index;
    }
    return -1;
  }

  private startOf(run: number): number {
    return this.runs[run]?.start ?? this.length;
  }
}

export interface RowOptions {
  layersOnly: boolean;
  /** The isolated node, which replaces the layers as the only top-level row. */
  isolation: string | null;
}

const NOTHING: readonly string[] = [];

/** Recomputes all rows. */
export function listRows(
  rows: LayerRows,
  doc: DocumentView,
  expanded: ReadonlySet<string>,
  { layersOnly, isolation }: RowOptions,
): void {
  const tops = topRows(doc, isolation);
  rows.clear(id => kidsOf(doc, id, layersOnly).length > 0);
  addOpened(rows, doc, tops.ids, tops.dim, id => {
    const kids = expanded.has(id) ? kidsOf(doc, id, layersOnly) : NOTHING;
    return kids.length ? kids : null;
  });
}

/** Adds nodes and everything inside open ones. `opened` returns null for closed rows. */
function addOpened(
  rows: LayerRows,
  doc: DocumentView,
  ids: readonly string[],
  dim: Dim,
  opened: (id: string) => readonly string[] | null,
  depth = 0,
): void {
  let first = ids.length - 1;
  for (let i = first; i >= 0; i--) {
    const id = ids[i];
    const kids = opened(id);
    if (!kids) continue;
    rows.add(ids, first, i, { depth, dim, open: true });
    addOpened(rows, doc, kids, dimBelow(doc.get(id), dim), opened, depth + 1);
    first = i - 1;
  }
  rows.add(ids, first, 0, { depth, dim, open: false });
}

/**
 * Recomputes the rows for a search: matching nodes and their ancestors, all open. It yields regularly,
 * because checking a large document can take longer than a frame.
 */
export function* findRows(
  rows: LayerRows,
  doc: DocumentView,
  matches: (node: Node) => boolean,
  { layersOnly, isolation }: RowOptions,
): Generator<void, void> {
  const tops = topRows(doc, isolation);
  const foreign = editedByOthers(doc);
  // All nodes in row order, each with the index of its parent.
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
      if (foreign.has(child)) continue;
      waiting.push(child);
      waitingHolders.push(at);
    }
    if (at % PAUSE === PAUSE - 1) yield;
  }
  // Parents come before their children, so a single backward pass reaches all ancestors of the matches.
  const found = new Map<string, string[]>();
  const foundTops: string[] = [];
  for (let at = nodes.length - 1; at >= 0; at--) {
    if (!hits[at]) continue;
    const { id, type } = nodes[at];
    const holder = nodes[holders[at]];
    if (!holder) {
      foundTops.push(id);
      continue;
    }
    hits[holders[at]] = true;
    if (holder.type === 'compound' || (layersOnly && type !== 'layer')) continue;
    const siblings = found.get(holder.id);
    if (siblings) siblings.push(id);
    else found.set(holder.id, [id]);
  }
  rows.clear(id => kidsOf(doc, id, layersOnly).length > 0);
  addOpened(
    rows,
    doc,
    foundTops,
    tops.dim,
    id => found.get(id) ?? (kidsOf(doc, id, layersOnly).length ? NOTHING : null),
  );
}

function kidsOf(doc: DocumentView, id: string, layersOnly: boolean): readonly string[] {
  const node = doc.get(id);
  return node ? listedChildren(doc, node, layersOnly) : NOTHING;
}

/** Returns the children to list under a row. Members of compound paths aren't listed. */
export function listedChildren(doc: DocumentView, node: Node, layersOnly = false): readonly string[] {
  if (!node.children || node.type === 'compound') return NOTHING;
  const children = drawnChildren(doc, node.children);
  return layersOnly ? children.filter(id => doc.get(id)?.type === 'layer') : children;
}

/** Excludes content that collaborators are editing in place. */
function drawnChildren(doc: DocumentView, children: readonly string[]): readonly string[] {
  const foreign = editedByOthers(doc);
  return foreign.size ? children.filter(id => !foreign.has(id)) : children;
}

function topRows(doc: DocumentView, isolation: string | null): { ids: readonly string[]; dim: Dim } {
  const isolated = isolation ? doc.get(isolation) : undefined;
  let dim: Dim = { hidden: false, locked: false };
  if (!isolated) return { ids: drawnChildren(doc, doc.root.children), dim };
  for (let up = isolated.parent; up; up = doc.get(up)?.parent) dim = dimBelow(doc.get(up), dim);
  return { ids: [isolated.id], dim };
}

function dimBelow(node: Node | undefined, { hidden, locked }: Dim): Dim {
  return { hidden: hidden || !!node?.hidden, locked: locked || !!node?.locked };
}
