import { carryChange, carryWords, isWritten } from './carry-change';
import { completed, isPartial } from './finished-step';
import { applyRuns, type ListChange, listChange } from './list-change';
import type { Asset, Node, NodePatch, StyleFields } from './node';
import { changedFieldNames, fieldsOf, patchFields } from './record-fields';
import { changeElsewhere, isRefilled, isRefilling } from './refilled-texts';
import { TEXT_CONTENT } from './text-content';

/** Undo steps that a document keeps by default. */
export const HISTORY_LIMIT = 200;

/** Bytes that all steps of a document may take. Beyond that the oldest are dropped, down to `LEAST_STEPS`. */
export const HISTORY_WEIGHT = 250_000_000;

export const LEAST_STEPS = 10;

/** Milliseconds within which commits with the same coalesce key merge into one step. */
export const COALESCE_MS = 1500;

/** Records by id; `undefined` stands for a node that did not exist. */
export type NodeStates = Map<string, Node | undefined>;

/** A selection as kept by transactions and undo steps, with the style of new artwork at that time. */
export interface SelectionSnapshot {
  ids: readonly string[];
  anchors: [pathId: string, indexes: number[]][];
  /** See `Editor`. */
  justMade?: boolean;
  style?: StyleFields;
}

/** How a document reads and restores the selection of its editor. */
export interface SelectionBridge {
  get(): SelectionSnapshot;
  /**
   * Restores a selection. `left` is the snapshot of the step's other side: if the style of new artwork
   * differs there, it is restored, too.
   */
  set(snapshot: SelectionSnapshot, left?: SelectionSnapshot | null): void;
}

/** The open transaction of a document. `commit` and `cancel` do nothing once it has ended. */
export interface Transaction {
  readonly label: string;
  /** Can also be set while the transaction is open, to let late results join the step: see `continueStep`. */
  coalesce: string | null;
  /** The record of each changed node before the transaction. */
  readonly before: NodeStates;
  readonly selectionBefore: SelectionSnapshot | null;
  readonly changed: Set<string>;
  structural: boolean;
  commit(): void;
  cancel(): void;
  /** Reverts all changes so far, but stays open. */
  restart(): void;
}

export type StepSide = 'before' | 'after';

/**
 * The states that a step keeps of nodes: whole records, or only the changed fields once a large step is
 * finished.
 */
export type KeptStates = Map<string, NodePatch | undefined>;

/** An undo step. `before` and `after` contain the same ids. */
export interface HistoryEntry {
  label: string;
  coalesce: string | null;
  before: KeptStates;
  after: KeptStates;
  /** The changes of long children lists. Their containers are in `before` and `after` with empty lists. */
  lists: Map<string, ListChange>;
  selectionBefore: SelectionSnapshot | null;
  selectionAfter: SelectionSnapshot | null;
  structural: boolean;
  /** Time of the last commit that went into the step. */
  time: number;
  /** A file holds this state, so later commits must not merge into the step. */
  sealed?: boolean;
  /** Approximate memory in bytes, known once the step is finished. */
  weight?: number;
  /** The step keeps only changed fields instead of whole records. */
  isLight?: boolean;
}

/** Children lists up to this length, before and after together, are kept whole. */
const LONG_LIST = 100;

/** Stores a node's states before and after a step. */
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

/** Returns the record on one side of a step. `present` is the record on the other side. */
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

/** Like `recordOf`, but without the changes of long children lists. */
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
  // Collaborators have edited the text since the step. Merging only now is faster than updating each step at
  // each of their keystrokes.
  if (!isText || TEXT_CONTENT.every(name => other[name] === present[name])) return record;
  return carryWords(record, kept!, other, present);
}

export function withChildren(container: Node, children: string[]): Node {
  return { ...container, children } as Node;
}

/**
 * Adapts a history step to a collaborator's change of one node, so that undo and redo leave that change
 * alone. Changes of children lists stay as they are, since they are applied to the current list. With
 * `isOtherText`, the text was replaced, and the step's edits to it are dropped. `refilledOn` lists the sides
 * on which another data set is shown: objects filled by it keep its values.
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
  // The step doesn't apply to a node whose type has changed.
  const isOther = undone && done && old && old.type !== now?.type;
  if (!now || isOther) for (const kept of [before, after, lists]) kept.delete(id);
  if (!old || !now || isOther) return;
  // Text is merged when the step is undone or redone.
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

/**
 * Stores the merged texts in a step that was just undone or redone, so that reversing it restores the same
 * text.
 */
export function keepWords(entry: HistoryEntry, side: StepSide, now: NodeStates, old: NodeStates): void {
  for (const [id, record] of now) {
    const replaced = old.get(id);
    if (record?.type !== 'text' || replaced?.type !== 'text') continue;
    if (!entry.before.get(id) || !entry.after.get(id) || isPartial(entry, id)) continue;
    entry[side].set(id, record);
    entry[side === 'before' ? 'after' : 'before'].set(id, replaced);
  }
}

/**
 * Returns the sides of steps on which another data set is shown than now, because a step in between switches
 * data sets.
 */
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
 * Makes undo and redo keep an amendment: states in which a field still had the amended value get the new one.
 * Both stacks end with the step next to the present.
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

/** A state of the document that can be restored. It shares the node records, so it takes little memory. */
export interface DocumentSnapshot {
  nodes: Map<string, Node>;
  assets: Map<string, Asset>;
}
