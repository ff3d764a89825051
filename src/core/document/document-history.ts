import { deepEqual } from '../../base/equal';
import { runAtOnce, runInSlices, timeSlices, untilIdle } from '../../base/time-slices';
import { UserError } from '../../base/user-error';
import { DocumentTree } from './document-tree';
import { editedByOthers } from './edited-in-place';
import { finishStep } from './finished-step';
import {
  amendSteps,
  COALESCE_MS,
  type DocumentSnapshot,
  HISTORY_LIMIT,
  HISTORY_WEIGHT,
  type HistoryEntry,
  keepStates,
  LEAST_STEPS,
  type NodeStates,
  type SelectionBridge,
  type StepSide,
  type Transaction,
  withChildren,
} from './history';
import type { Asset, Node, NodePatch, StyleFields } from './node';
import { keepReplaced, mergeStep, recordOf } from './undo-step';

/** Review comments of a shared document. Collaboration defines their format. */
export type DocumentComments = Record<string, unknown>;

/**
 * The contents of the document when a save begins. `markSaved` uses it to tell which state the file holds,
 * even if the document has changed in the meantime.
 */
export interface SaveState {
  /** In the order of the document's node map. An array, since copying a large map takes noticeably long. */
  readonly nodes: readonly Node[];
  readonly assets: ReadonlyMap<string, Asset>;
  readonly comments: DocumentComments | null;
  readonly mark: SavedMark;
  /** The undo step that this save sealed, if any. */
  readonly step: HistoryEntry | null;
}

/** The revisions that a file holds; -1 if the document can never return to that state. */
interface SavedMark {
  revision: number;
  comments: number;
}

/** Fields that can change without an undo step: all but the type and the place in the tree. */
export type Amendment = Omit<NodePatch, 'id' | 'type' | 'parent' | 'children'>;

/** Transactions, undo and redo, remote changes, and the counters that tell whether there is unsaved work. */
export class DocumentHistory extends DocumentTree {
  readonly undoStack: HistoryEntry[] = [];
  readonly redoStack: HistoryEntry[] = [];
  tx: Transaction | null = null;
  revision = 0;
  commentsRevision = 0;
  comments: DocumentComments | null = null;
  /** Installed by the document's editor. */
  selection: SelectionBridge | null = null;
  /** True for viewers of a shared document, who can't open a transaction. */
  readOnly = false;
  historyLimit?: number;
  /** Collaborators have changed the document, so undo steps have to be merged with their changes. */
  private isShared = false;
  private readonly saved: SavedMark = { revision: 0, comments: 0 };
  /** Remaining work of `finishStep` on a large step. */
  private unfinished: Iterator<unknown, void> | null = null;
  /** The marks of saves in progress. */
  private readonly writing = new Set<SavedMark>();

  /** The revision that the file holds. Set it to -1 to make the document count as unsaved. */
  get savedRevision(): number {
    return this.saved.revision;
  }

  set savedRevision(revision: number) {
    this.saved.revision = revision;
  }

  /** Whether there are unsaved changes. */
  get dirty(): boolean {
    return (
      this.revision !== this.saved.revision ||
      this.commentsRevision !== this.saved.comments ||
      !!this.tx?.before.size
    );
  }

  /**
   * Opens a transaction; `label` is the undo text. Transactions with the same `coalesce` key merge into one
   * undo step if they follow each other within `COALESCE_MS`.
   */
  begin(label: string, options: { coalesce?: string | null } = {}): Transaction {
    if (this.tx) throw new Error(`Transaction "${this.tx.label}" is still open`);
    if (this.readOnly) throw new UserError('This document is view only.');
    const tx: Transaction = {
      label,
      coalesce: options.coalesce ?? null,
      before: new Map(),
      selectionBefore: this.selection?.get() ?? null,
      changed: new Set(),
      structural: false,
      commit: () => this.tx === tx && this.commit(tx),
      cancel: () => this.tx === tx && this.cancel(tx),
      restart: () => this.tx === tx && this.restart(tx),
    };
    this.tx = tx;
    return tx;
  }

  /**
   * Runs `edit` as one undo step, or as part of the transaction that is already open. An error reverts the
   * whole step.
   */
  transact<T>(label: string, edit: (tx: Transaction) => T, options: { coalesce?: string | null } = {}): T {
    if (this.tx) return edit(this.tx);
    const tx = this.begin(label, options);
    let result: T;
    try {
      result = edit(tx);
    } catch (error) {
      tx.cancel();
      throw error;
    }
    tx.commit();
    return result;
  }

  /**
   * Lets one more change join the last undo step if that has this key, however old it is. Redo will restore
   * the current selection.
   */
  continueStep(coalesce: string): void {
    const last = this.undoStack.at(-1);
    if (last?.coalesce !== coalesce) return;
    last.time = Date.now();
    this.selectAfter(last, last.selectionAfter?.style);
  }

  get canUndo(): boolean {
    return this.undoStack.length > 0 && !this.tx && !this.readOnly;
  }

  get canRedo(): boolean {
    return this.redoStack.length > 0 && !this.tx && !this.readOnly;
  }

  get undoLabel(): string {
    return this.undoStack.at(-1)?.label ?? '';
  }

  get redoLabel(): string {
    return this.redoStack.at(-1)?.label ?? '';
  }

  undo(): boolean {
    if (!this.canUndo) return false;
    const entry = this.undoStack.pop()!;
    this.redoStack.push(entry);
    this.revision--;
    this.applyStep(entry, 'before');
    return true;
  }

  /** Undoes the last step and removes it from the history. Also clears the redo stack. */
  takeBack(): void {
    if (!this.undo()) return;
    this.forgetRedoableSaves();
    this.redoStack.length = 0;
    this.emit('history');
  }

  redo(): boolean {
    if (!this.canRedo) return false;
    const entry = this.redoStack.pop()!;
    this.undoStack.push(entry);
    this.revision++;
    this.applyStep(entry, 'after');
    return true;
  }

  /** Returns all steps from oldest to newest, and how many of them are done. */
  history(): { steps: { label: string; time: number }[]; index: number } {
    const steps = [...this.undoStack, ...this.redoStack.toReversed()].map(({ label, time }) => ({
      label,
      time,
    }));
    return { steps, index: this.undoStack.length };
  }

  /** Undoes or redoes until exactly `index` steps are done. */
  goToHistory(index: number): boolean {
    if (this.tx || this.readOnly) return false;
    const target = Math.min(Math.max(index, 0), this.undoStack.length + this.redoStack.length);
    while (this.undoStack.length > target) this.undo();
    while (this.undoStack.length < target) this.redo();
    return true;
  }

  clearHistory(): void {
    if (this.tx) return;
    this.forgetRedoableSaves();
    this.undoStack.length = 0;
    this.redoStack.length = 0;
    this.isShared = false;
    this.emit('history');
  }

  snapshot(): DocumentSnapshot {
    return { nodes: new Map(this.nodes), assets: new Map(this.assets) };
  }

  /** Restores all nodes from a snapshot, inside an open transaction. Returns how many changed. */
  restoreSnapshot(snapshot: DocumentSnapshot): number {
    this.openTransaction().structural = true;
    const ids = new Set<string>();
    for (const id of new Set([...this.nodes.keys(), ...snapshot.nodes.keys()])) {
      const record = snapshot.nodes.get(id);
      if (this.nodes.get(id) === record) continue;
      this.record(id);
      this.store(id, record);
      ids.add(id);
    }
    for (const [id, asset] of snapshot.assets) if (!this.assets.has(id)) this.assets.set(id, asset);
    this.emit('change', { ids, structural: true, live: true });
    return ids.size;
  }

  /**
   * Returns the contents of the document for saving, without the changes of an open transaction and without
   * artwork that collaborators are editing in place. Seals the last undo step, so that later edits count as
   * unsaved instead of merging into it.
   */
  beginSave(): SaveState {
    const last = this.undoStack.at(-1);
    const step = last && !last.sealed ? last : null;
    if (step) step.sealed = true;
    let nodes = [...this.nodes.values()];
    const before = this.tx?.before;
    if (before?.size) {
      const untouched = nodes.map(node => (before.has(node.id) ? before.get(node.id) : node));
      const deleted = [...before].map(([id, record]) => (this.nodes.has(id) ? undefined : record));
      nodes = [...untouched, ...deleted].filter(node => node !== undefined);
    }
    const foreign = editedByOthers(this);
    if (foreign.size) nodes = this.withoutSubtrees(nodes, foreign);
    const mark: SavedMark = { revision: this.revision, comments: this.commentsRevision };
    this.writing.add(mark);
    return { nodes, assets: new Map(this.assets), comments: this.comments, mark, step };
  }

  private withoutSubtrees(nodes: readonly Node[], roots: ReadonlySet<string>): Node[] {
    const absent = new Set([...roots].flatMap(id => [id, ...this.descendants(id).map(node => node.id)]));
    return nodes
      .filter(({ id }) => !absent.has(id))
      .map(node => {
        const isContainer = node.children?.some(id => roots.has(id));
        return isContainer
          ? withChildren(
              node,
              node.children!.filter(id => !roots.has(id)),
            )
          : node;
      });
  }

  /**
   * Ends a save that failed or doesn't count, such as a copy. Later edits can then merge into the last undo
   * step again.
   */
  endSave({ mark, step }: SaveState): void {
    this.writing.delete(mark);
    if (step && !this.writing.size) step.sealed = false;
  }

  /** Marks `state` as saved, by default the current one. */
  markSaved(state: SaveState = this.beginSave()): void {
    this.writing.delete(state.mark);
    this.saved.revision = state.mark.revision;
    this.saved.comments = state.mark.comments;
    this.emit('saved');
  }

  /**
   * Marks the current state as saved once a server has confirmed it. Unlike `markSaved`, it doesn't seal the
   * last undo step: an edit that merges into that step makes the document unsaved again.
   */
  markConfirmed(): void {
    this.saved.revision = this.revision;
    this.saved.comments = this.commentsRevision;
    this.emit('saved');
  }

  setComments(comments: DocumentComments | null, { remote = false } = {}): void {
    if (comments === this.comments) return;
    this.comments = comments;
    this.commentsRevision++;
    if (remote) {
      // A collaborator's comment never makes a saved document unsaved.
      for (const mark of this.marks()) if (mark.comments === this.commentsRevision - 1) mark.comments++;
    }
    this.emit('comments', { remote });
  }

  /**
   * Applies collaborators' changes without an undo step. `undefined` stands for a deleted node. Returns the
   * ids of all nodes that changed.
   */
  applyRemote(changes: NodeStates): Set<string> {
    if (this.tx) throw new Error(`Transaction "${this.tx.label}" is still open`);
    const ids = new Set<string>();
    for (const [id, now] of changes) {
      if (this.nodes.get(id) === now || (id === 'root' && !now)) continue;
      this.store(id, now);
      ids.add(id);
    }
    if (!ids.size) return ids;
    this.isShared = true;
    this.revision++;
    // A clean document stays clean. An unsaved one can't become clean by undo or redo any more, since the
    // file lacks the collaborator's change.
    for (const mark of this.marks()) mark.revision = mark.revision === this.revision - 1 ? this.revision : -1;
    this.emit('change', { ids, structural: true, commit: true, remote: true });
    return ids;
  }

  /**
   * Applies a late result, such as a finished tracing, to a node. It is no undo step and no unsaved change,
   * and undo and redo keep it. The `transaction` event lets collaboration pass it on. Returns false if a
   * transaction is open or the node doesn't exist.
   */
  amendWithoutHistory(id: string, patch: Amendment): boolean {
    const old = this.nodes.get(id);
    if (this.tx || !old) return false;
    this.finishSteps();
    const now = { ...old, ...patch } as Node;
    this.nodes.set(id, now);
    amendSteps(this.undoStack, this.redoStack, id, old, now);
    this.emit('transaction', {
      label: '',
      before: new Map([[id, old]]),
      after: new Map([[id, now]]),
      amend: true,
    });
    this.emit('change', { ids: new Set([id]), structural: false, commit: true, amend: true });
    return true;
  }

  protected openTransaction(): Transaction {
    if (!this.tx) throw new Error('Document changes must happen inside a transaction');
    return this.tx;
  }

  /** Remembers a node's record, or that it is new, before the open transaction first changes it. */
  protected record(id: string): Transaction {
    const tx = this.openTransaction();
    if (!tx.before.has(id)) tx.before.set(id, this.nodes.get(id));
    tx.changed.add(id);
    return tx;
  }

  private store(id: string, record: Node | undefined): void {
    if (record) this.nodes.set(id, record);
    else this.nodes.delete(id);
  }

  /** Called before a transaction ends, so that subclasses can add changes to it. */
  protected endStep(_tx: Transaction): void {}

  private commit(tx: Transaction): void {
    if (tx.before.size) this.endStep(tx);
    this.tx = null;
    const after: NodeStates = new Map();
    for (const [id, record] of tx.before) {
      const now = this.nodes.get(id);
      if (deepEqual(record, now)) {
        // A reverted change is no edit. Restore the old record, since it is the key of caches.
        if (now !== record) this.nodes.set(id, record!);
        tx.before.delete(id);
      } else after.set(id, now);
    }
    const change = { ids: tx.changed, structural: tx.structural, commit: true };
    if (!after.size) {
      this.emit('change', change);
      return;
    }
    const last = this.undoStack.at(-1);
    if (last && this.continues(last, tx)) this.mergeInto(last, tx);
    else this.pushStep(tx, after);
    this.emit('transaction', { label: tx.label, before: tx.before, after });
    this.emit('change', change);
    this.emit('history');
  }

  private continues(last: HistoryEntry, tx: Transaction): boolean {
    return (
      tx.coalesce !== null &&
      last.coalesce === tx.coalesce &&
      !last.sealed &&
      Date.now() - last.time < COALESCE_MS &&
      this.redoStack.length === 0
    );
  }

  private mergeInto(last: HistoryEntry, tx: Transaction): void {
    for (const [id, record] of tx.before) {
      const first = last.before.has(id) ? recordOf(last, 'before', id, record) : record;
      keepStates(last, id, first, this.nodes.get(id));
    }
    const chosen = this.selection?.get().style;
    // A style that was chosen between the two transactions isn't part of the step.
    this.selectAfter(last, tx.selectionBefore?.style === chosen ? last.selectionAfter?.style : chosen);
    last.time = Date.now();
    // The revision now stands for another state than the one that was saved.
    for (const mark of this.marks()) if (mark.revision === this.revision) mark.revision = -1;
  }

  /** Makes Redo restore the current selection, and `style` as the style of new artwork. */
  private selectAfter(step: HistoryEntry, style: StyleFields | undefined): void {
    step.selectionAfter = this.selection ? { ...this.selection.get(), style } : null;
  }

  private pushStep(tx: Transaction, after: NodeStates): void {
    const entry: HistoryEntry = {
      label: tx.label,
      coalesce: tx.coalesce,
      before: new Map(),
      after: new Map(),
      lists: new Map(),
      selectionBefore: tx.selectionBefore,
      selectionAfter: this.selection?.get() ?? null,
      time: Date.now(),
    };
    for (const [id, record] of tx.before) keepStates(entry, id, record, after.get(id));
    const last = this.undoStack.at(-1);
    if (last) this.finishInPauses(last);
    this.undoStack.push(entry);
    this.dropOldSteps();
    this.forgetRedoableSaves();
    this.redoStack.length = 0;
    this.revision++;
  }

  /** Finishes a step with thousands of changed nodes in idle time. */
  private finishInPauses(step: HistoryEntry): void {
    this.finishSteps();
    const work = finishStep(step);
    if (work.next().done) return;
    this.unfinished = work;
    const pause = () => untilIdle(1000);
    void pause().then(() => runInSlices(work, timeSlices(8, pause)));
  }

  /** Must be called before any step but the last is read or changed. */
  private finishSteps(): void {
    if (this.unfinished) runAtOnce(this.unfinished);
    this.unfinished = null;
  }

  /** Drops the oldest steps beyond the limits of number and memory. */
  private dropOldSteps(): void {
    const { undoStack } = this;
    const limit = this.historyLimit || HISTORY_LIMIT;
    let weight = 0;
    const heavy = undoStack.findLastIndex(step => (weight += step.weight ?? 0) > HISTORY_WEIGHT);
    const tooMany = undoStack.length - limit;
    undoStack.splice(0, Math.max(tooMany, Math.min(heavy + 1, undoStack.length - LEAST_STEPS), 0));
  }

  private cancel(tx: Transaction): void {
    this.tx = null;
    this.putBack(tx.before);
    if (tx.selectionBefore) this.selection?.set(tx.selectionBefore);
    this.emit('change', { ids: tx.changed, structural: true, commit: true });
  }

  private restart(tx: Transaction): void {
    if (!tx.before.size) return;
    this.putBack(tx.before);
    tx.before.clear();
    const { selection } = this;
    if (tx.selectionBefore && selection?.get().ids !== tx.selectionBefore.ids)
      selection?.set(tx.selectionBefore);
    this.emit('change', { ids: new Set(tx.changed), structural: tx.structural, live: true });
  }

  /** Invalidates saved states that only the steps about to be dropped could restore. */
  private forgetRedoableSaves(): void {
    for (const mark of this.marks()) if (mark.revision > this.revision) mark.revision = -1;
  }

  private marks(): SavedMark[] {
    return [this.saved, ...this.writing];
  }

  /** Stores records and returns those that they replaced. */
  private putBack(records: NodeStates): NodeStates {
    const replaced: NodeStates = new Map();
    for (const [id, record] of records) {
      replaced.set(id, this.nodes.get(id));
      this.store(id, record);
    }
    return replaced;
  }

  /** Applies one side of a step and restores its selection. */
  private applyStep(entry: HistoryEntry, side: StepSide): void {
    this.finishSteps();
    const records = this.isShared
      ? mergeStep(this, entry, side)
      : new Map([...entry[side].keys()].map(id => [id, recordOf(entry, side, id, this.nodes.get(id))]));
    const replaced = this.putBack(records);
    keepReplaced(entry, side, records, replaced);
    const { selectionBefore, selectionAfter } = entry;
    const [way, selection, left] =
      side === 'before'
        ? [{ undo: true }, selectionBefore, selectionAfter]
        : [{ redo: true }, selectionAfter, selectionBefore];
    this.emit('transaction', { label: entry.label, before: replaced, after: records, ...way });
    if (selection) this.selection?.set(selection, left);
    this.emit('change', { ids: new Set(records.keys()), structural: true, commit: true, undo: true });
    this.emit('history');
  }
}
