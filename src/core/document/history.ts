import { isEqual } from '../../base/equal';
import { applyRuns, type ListChange, listChange } from './list-change';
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
  /** Given while it is open, a key lets what comes late join the step: see `continueStep`. */
  coalesce: string | null;
  /** Each touched node's record as it was when the transaction first touched it. */
  readonly before: NodeStates;
  readonly selectionBefore: SelectionSnapshot | null;
  readonly changed: Set<string>;
  structural: boolean;
  commit(): void;
  cancel(): void;
  /** Takes back all that was done so far and stays open. */
  restart(): void;
}

/** The two sides of an undo step. */
export type StepSide = 'before' | 'after';

/** One undo step; `before` and `after` hold the same ids. */
export interface HistoryEntry {
  label: string;
  coalesce: string | null;
  before: NodeStates;
  after: NodeStates;
  /** What the step did to long children lists. Their containers stand in `before` and `after` without them. */
  lists: Map<string, ListChange>;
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

/** Whether two records say the same; a field without a value counts as absent. */
export function isSameRecord(a: Node, b: Node): boolean {
  const [left, right] = [fields(a), fields(b)];
  for (const key in left) if (left[key] !== right[key] && !isEqual(left[key], right[key])) return false;
  for (const key in right) if (right[key] !== undefined && !(key in left)) return false;
  return true;
}

/** Shorter lists stay in the history whole, with the very records that hold them. */
const LONG_LIST = 100;

/** Keeps in a step how a node was before it and is after it. */
export function keepStates(
  { before, after, lists }: HistoryEntry,
  id: string,
  old: Node | undefined,
  now: Node | undefined,
): void {
  if (old?.children && now?.children && old.children.length + now.children.length > LONG_LIST) {
    lists.set(id, listChange(old.children, now.children));
    before.set(id, withChildren(old, []));
    after.set(id, withChildren(now, []));
    return;
  }
  lists.delete(id);
  before.set(id, old);
  after.set(id, now);
}

/** The record to one side of a step, for which `present` is the one to its other side. */
export function recordOf(
  entry: HistoryEntry,
  side: StepSide,
  id: string,
  present: Node | undefined,
): Node | undefined {
  const record = entry[side].get(id);
  const change = entry.lists.get(id);
  if (!change || !record || !present?.children) return record;
  const others = new Set(change[side === 'before' ? 'after' : 'before'].flatMap(run => run.ids));
  return withChildren(
    record,
    applyRuns(present.children, change[side], child => !others.has(child)),
  );
}

export function withChildren(container: Node, children: string[]): Node {
  return { ...container, children } as Node;
}

/**
 * Fits a history step to a change that a collaborator made to one node, so that undoing or redoing the step
 * changes what the user did and nothing that the collaborator did. What the step did to a children list stays: it is
 * done to the list of the day.
 */
export function rebaseHistoryEntry(
  { before, after, lists }: HistoryEntry,
  id: string,
  old: Node | undefined,
  now: Node | undefined,
): void {
  if (!before.has(id)) return;
  if (!now) for (const kept of [before, after, lists]) kept.delete(id);
  if (!old || !now) return;
  const [undone, done] = [before.get(id), after.get(id)];
  const names = changedFieldNames(old, now).filter(name => name !== 'children' || !undone || !done);
  if (undone) before.set(id, patchFields(undone, names, now));
  if (done) after.set(id, patchFields(done, names, now));
}

/**
 * Has undo and redo carry an amendment along: for as long as a field had the value that was amended, it has the new one.
 * Both stacks end with the step that lies next to the present.
 */
export function amendSteps(
  undoStack: readonly HistoryEntry[],
  redoStack: readonly HistoryEntry[],
  id: string,
  old: Node,
  now: Node,
): void {
  const amended = new Map([[old, now]]);
  const follow = (steps: readonly HistoryEntry[], sides: readonly StepSide[]) => {
    let names = changedFieldNames(old, now);
    for (const step of steps.toReversed()) {
      if (!step.before.has(id)) continue;
      for (const side of sides) {
        const kept = step[side].get(id);
        names = kept ? names.filter(name => fields(kept)[name] === fields(old)[name]) : [];
        if (!kept || !names.length) return;
        if (!amended.has(kept)) amended.set(kept, patchFields(kept, names, now));
        step[side].set(id, amended.get(kept));
      }
    }
  };
  follow(undoStack, ['after', 'before']);
  follow(redoStack, ['before', 'after']);
}

/** A copy of `record` that takes the named fields from `source`. */
function patchFields(record: Node, names: readonly string[], source: Node): Node {
  const [patched, from] = [{ ...record } as unknown as Record<string, unknown>, fields(source)];
  for (const name of names) {
    if (name in from) patched[name] = from[name];
    else delete patched[name];
  }
  return patched as unknown as Node;
}

const fields = (node: Node | undefined) => (node ?? {}) as unknown as Record<string, unknown>;

/** A state of the document to come back to; the records are shared, so it costs little. */
export interface DocumentSnapshot {
  nodes: Map<string, Node>;
  assets: Map<string, Asset>;
}
