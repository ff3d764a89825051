import type { Asset, Node } from './node';

/** Steps kept while a document has no limit of its own. */
export const HISTORY_LIMIT = 200;

/** Commits with one coalesce key become one step while they follow each other within this time. */
export const COALESCE_MS = 1500;

/** Records by id; `undefined` stands for a node that did not exist. */
export type NodeStates = Map<string, Node | undefined>;

/** What transactions and history steps keep of the selection. */
export interface SelectionSnapshot {
  ids: readonly string[];
  anchors: [pathId: string, indexes: number[]][];
}

/** How a document reads and restores the selection of its editor. */
export interface SelectionBridge {
  get(): SelectionSnapshot;
  set(snapshot: SelectionSnapshot): void;
}

/** The open change set of a document. `commit` and `cancel` do nothing once it is no longer the open one. */
export interface Transaction {
  readonly label: string;
  readonly coalesce: string | null;
  /** Each touched node's record as it was when the transaction first touched it. */
  readonly before: NodeStates;
  readonly selectionBefore: SelectionSnapshot | null;
  readonly changed: Set<string>;
  structural: boolean;
  commit(): void;
  cancel(): void;
}

/** One undo step; `before` and `after` hold the same ids. */
export interface HistoryEntry {
  label: string;
  coalesce: string | null;
  before: NodeStates;
  after: NodeStates;
  selectionBefore: SelectionSnapshot | null;
  selectionAfter: SelectionSnapshot | null;
  structural: boolean;
  /** Time of the last commit that went into the step. */
  time: number;
  /** A file holds the step as it is: later commits must not merge into it. */
  sealed?: boolean;
}

/** Names the fields in which two records differ by identity, those of `a` first. */
export function changedFieldNames(a: Node | undefined, b: Node | undefined): string[] {
  const [old, now] = [fields(a), fields(b)];
  return [...new Set([...Object.keys(old), ...Object.keys(now)])].filter(key => old[key] !== now[key]);
}

/** A copy of `record` that takes the named fields from `source`; `children` come from the list when one is given. */
export function patchFields(record: Node, names: string[], source: Node, children?: string[]): Node {
  const [patched, from] = [{ ...record } as unknown as Record<string, unknown>, fields(source)];
  for (const name of names) {
    if (name === 'children' && children) patched.children = children;
    else if (name in from) patched[name] = from[name];
    else delete patched[name];
  }
  return patched as unknown as Node;
}

/**
 * Fits a history step to a change that a collaborator made to one node, so that undoing or redoing the step
 * changes what the user did and nothing that the collaborator did.
 */
export function rebaseHistoryEntry(
  entry: HistoryEntry,
  id: string,
  old: Node | undefined,
  now: Node | undefined,
): void {
  if (!entry.before.has(id)) return;
  if (!now) {
    entry.before.delete(id);
    entry.after.delete(id);
    return;
  }
  if (!old) return;
  const names = changedFieldNames(old, now);
  const [before, after] = [entry.before.get(id), entry.after.get(id)];
  const merged =
    names.includes('children') && before?.children && after?.children && now.children
      ? childrenBeforeStep(before.children, after.children, now.children)
      : undefined;
  if (before) entry.before.set(id, patchFields(before, names, now, merged));
  if (after) entry.after.set(id, patchFields(after, names, now));
}

/** The collaborator's order without what the step added, and with what it removed put back in its place. */
function childrenBeforeStep(before: string[], after: string[], now: string[]): string[] {
  const [wasThere, isThere] = [new Set(before), new Set(after)];
  const merged = now.filter(id => wasThere.has(id) || !isThere.has(id));
  const present = new Set(merged);
  before.forEach((id, i) => {
    if (!isThere.has(id) && !present.has(id)) merged.splice(Math.min(i, merged.length), 0, id);
  });
  return merged;
}

const fields = (node: Node | undefined) => (node ?? {}) as unknown as Record<string, unknown>;

/** A state of the document to come back to; the records are shared, so it costs little. */
export interface DocumentSnapshot {
  nodes: Map<string, Node>;
  assets: Map<string, Asset>;
}
