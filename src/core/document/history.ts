import { carryChange, carryWords, isWritten } from './carry-change';
import { completed, isPartial } from './finished-step';
import { applyRuns, type ListChange, listChange } from './list-change';
import type { Asset, Node, NodePatch, StyleFields } from './node';
import { changedFieldNames, fieldsOf, patchFields } from './record-fields';
import { changeElsewhere, isRefilled, isRefilling } from './refilled-texts';
import { TEXT_CONTENT } from './text-content';

/** Steps kept while a document has no limit of its own. */
export const HISTORY_LIMIT = 200;

/** Bytes that the steps of a document may take together; beyond it the oldest go, down to `LEAST_STEPS`. */
export const HISTORY_WEIGHT = 250_000_000;

export const LEAST_STEPS = 10;

/** Commits with one coalesce key become one step while they follow each other within this time. */
export const COALESCE_MS = 1500;

/** Records by id; `undefined` stands for a node that did not exist. */
export type NodeStates = Map<string, Node | undefined>;

/** What transactions and history steps keep of the selection, and the style that new artwork had by then. */
export interface SelectionSnapshot {
  ids: readonly string[];
  anchors: [pathId: string, indexes: number[]][];
  style?: StyleFields;
}

/** How a document reads and restores the selection of its editor. */
export interface SelectionBridge {
  get(): SelectionSnapshot;
  /** With the snapshot of a step's other side, new artwork also gets back the style that the step has changed. */
  set(snapshot: SelectionSnapshot, left?: SelectionSnapshot | null): void;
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

/** What steps keep of nodes: whole records, or of a heavy step that is over only the fields that it changed. */
export type KeptStates = Map<string, NodePatch | undefined>;

/** One undo step; `before` and `after` hold the same ids. */
export interface HistoryEntry {
  label: string;
  coalesce: string | null;
  before: KeptStates;
  after: KeptStates;
  /** What the step did to long children lists. Their containers stand in `before` and `after` without them. */
  lists: Map<string, ListChange>;
  selectionBefore: SelectionSnapshot | null;
  selectionAfter: SelectionSnapshot | null;
  structural: boolean;
  /** Time of the last commit that went into the step. */
  time: number;
  /** A file holds the step as it is: later commits must not merge into it. */
  sealed?: boolean;
  /** What the step takes in memory, about, in bytes; known once it is over. */
  weight?: number;
  /** Of nodes that it changed, the step keeps only what it changed. */
  isLight?: boolean;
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
  const record = wholeRecord(entry, side, id, present);
  const change = entry.lists.get(id);
  if (!change || !record || !present?.children) return record;
  const others = new Set(change[side === 'before' ? 'after' : 'before'].flatMap(run => run.ids));
  return withChildren(
    record,
    applyRuns(present.children, change[side], child => !others.has(child)),
  );
}

/** The same without what the step did to a long list. */
export function wholeRecord(
  entry: HistoryEntry,
  side: StepSide,
  id: string,
  present: Node | undefined,
): Node | undefined {
  const kept = entry[side].get(id);
  const record =
    kept && present && isPartial(entry, id) ? completed(kept, present) : (kept as Node | undefined);
  const other = entry[side === 'before' ? 'after' : 'before'].get(id);
  const isText = record?.type === 'text' && present?.type === 'text' && other?.text !== undefined;
  // What others have written since the step: to follow them at each key would take too long in a long story.
  if (!isText || TEXT_CONTENT.every(name => other[name] === present[name])) return record;
  return carryWords(record, kept!, other, present);
}

export function withChildren(container: Node, children: string[]): Node {
  return { ...container, children } as Node;
}

/**
 * Fits a history step to a change that a collaborator made to one node, so that undoing or redoing the step
 * changes what the user did and nothing that the collaborator did. What the step did to a children list stays: it is
 * done to the list of the day. In a text that says something else now, there is nothing left to undo, and on sides on which
 * filled objects show something else, they go on doing so.
 */
export function rebaseHistoryEntry(
  step: HistoryEntry,
  id: string,
  old: Node | undefined,
  now: Node | undefined,
  { isOtherText = false, refilledOn = [] }: { isOtherText?: boolean; refilledOn?: readonly StepSide[] } = {},
): void {
  const { before, after, lists } = step;
  if (!before.has(id)) return;
  const [undone, done] = [before.get(id), after.get(id)];
  // What was done to a path says nothing of the group that somebody has made of it.
  const isOther = undone && done && old && old.type !== now?.type;
  if (!now || isOther) for (const kept of [before, after, lists]) kept.delete(id);
  if (!old || !now || isOther) return;
  // Words are fitted once the step is undone or redone.
  const isLater = undone && done && !isOtherText && !isRefilled(now);
  const carried = (kept: NodePatch, side: StepSide) => {
    const theirs = refilledOn.includes(side) ? changeElsewhere(old, now, kept) : now;
    const names = changedFieldNames(old, theirs).filter(
      name =>
        (name !== 'children' || !undone || !done) && !(isLater && isWritten(name)) && isKept(step, id, name),
    );
    return carryChange(kept, names, old, theirs, { isOtherText });
  };
  const [was, is] = [undone && carried(undone, 'before'), done && carried(done, 'after')];
  if (was) before.set(id, was);
  if (is) after.set(id, is);
}

/** Has a step that was undone or redone know where in its words others have written, so that the way back leads to the same text. */
export function keepWords(entry: HistoryEntry, side: StepSide, now: NodeStates, old: NodeStates): void {
  for (const [id, record] of now) {
    const replaced = old.get(id);
    if (record?.type !== 'text' || replaced?.type !== 'text') continue;
    if (!entry.before.get(id) || !entry.after.get(id) || isPartial(entry, id)) continue;
    entry[side].set(id, record);
    entry[side === 'before' ? 'after' : 'before'].set(id, replaced);
  }
}

/** The sides of steps on which filled objects show something else than now, since a step up to there shows another data set. */
export function sidesBeyondRefilling(
  undoStack: readonly HistoryEntry[],
  redoStack: readonly HistoryEntry[],
): Map<HistoryEntry, readonly StepSide[]> {
  const beyond = new Map<HistoryEntry, readonly StepSide[]>();
  const follow = (steps: readonly HistoryEntry[], far: StepSide) => {
    const next = steps.findLastIndex(({ before, after }) =>
      isRefilling(before.get('root'), after.get('root')),
    );
    for (const step of steps.slice(0, next + 1)) beyond.set(step, ['before', 'after']);
    if (next >= 0) beyond.set(steps[next], [far]);
  };
  follow(undoStack, 'before');
  follow(redoStack, 'after');
  return beyond;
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
  const amended = new Map<NodePatch, NodePatch>([[old, now]]);
  const follow = (steps: readonly HistoryEntry[], sides: readonly StepSide[]) => {
    let names = changedFieldNames(old, now);
    for (const step of steps.toReversed()) {
      if (!step.before.has(id)) continue;
      for (const side of sides) {
        const kept = step[side].get(id);
        if (!kept) return;
        const touched = names.filter(name => isKept(step, id, name));
        const lost = touched.filter(name => fieldsOf(kept)[name] !== fieldsOf(old)[name]);
        names = names.filter(name => !lost.includes(name));
        if (!names.length) return;
        if (!amended.has(kept))
          amended.set(
            kept,
            patchFields(
              kept,
              touched.filter(name => !lost.includes(name)),
              now,
            ),
          );
        step[side].set(id, amended.get(kept));
      }
    }
  };
  follow(undoStack, ['after', 'before']);
  follow(redoStack, ['before', 'after']);
}

const isKept = (step: HistoryEntry, id: string, name: string): boolean =>
  !isPartial(step, id) || name in step.before.get(id)!;

/** A state of the document to come back to; the records are shared, so it costs little. */
export interface DocumentSnapshot {
  nodes: Map<string, Node>;
  assets: Map<string, Asset>;
}
