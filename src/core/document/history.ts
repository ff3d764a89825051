import { type ListChange, listChange } from './list-change';
import type { Asset, Node, NodePatch, StyleFields } from './node';
import { changedFieldNames, patchFields } from './record-fields';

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

export const otherSide = (side: StepSide): StepSide => (side === 'before' ? 'after' : 'before');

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

export function withChildren(container: Node, children: string[]): Node {
  return { ...container, children } as Node;
}

/**
 * Makes undo and redo keep an amendment: the steps beside the present that have changed an amended field get
 * its new value.
 */
export function amendSteps(
  undoStack: readonly HistoryEntry[],
  redoStack: readonly HistoryEntry[],
  id: string,
  old: Node,
  now: Node,
): void {
  const amend = (steps: readonly HistoryEntry[], side: StepSide) => {
    for (const name of changedFieldNames(old, now)) {
      const step = steps.findLast(({ before, after }) =>
        changedFieldNames(before.get(id), after.get(id)).includes(name),
      );
      const kept = step?.[side].get(id);
      if (kept) step![side].set(id, kept === old ? now : patchFields(kept, [name], now));
    }
  };
  amend(undoStack, 'after');
  amend(redoStack, 'before');
}

/** A state of the document that can be restored. It shares the node records, so it takes little memory. */
export interface DocumentSnapshot {
  nodes: Map<string, Node>;
  assets: Map<string, Asset>;
}
