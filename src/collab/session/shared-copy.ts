import { deepEqual } from '../../base/equal';
import type { Document } from '../../core/document/document';
import type { NodeStates } from '../../core/document/history';
import { setNames } from '../../core/document/letter-names';
import type { Node } from '../../core/document/node';
import { applyNodeOps } from '../../engines/sharing/apply-node-ops';
import { applyCommentOps } from '../../engines/sharing/comment-operations';
import { reuseEqualFields } from '../../engines/sharing/diff-nodes';
import { OverlayMap } from '../../engines/sharing/overlay-map';
import type { RoomRecord } from '../../engines/sharing/records';
import { applyBatchToState, type LiveRoomState } from '../../engines/sharing/room-state';
import type { PendingChange } from './pending-change';

/**
 * This page's copy of a shared document: the confirmed state, with the pending local changes on top. The open
 * document should always show both together.
 */
export class SharedCopy {
  /** The confirmed state, up to change `seq`. */
  readonly base: LiveRoomState;
  seq: number;
  /** Oldest first. */
  pending: PendingChange[];
  /** Ids of nodes that may differ between the document and this copy. */
  private readonly dirtyIds = new Set<string>();
  private commentsDirty = false;
  /** Whether the document must be updated for more than its own edits. */
  private isChanged = false;
  /** Ids of nodes that the pending changes have altered in the document, including indirectly. */
  private altered: ReadonlySet<string> = new Set();

  constructor(base: LiveRoomState, seq: number, pending: PendingChange[] = []) {
    this.base = base;
    this.seq = seq;
    this.pending = pending;
  }

  /**
   * Whether the document must be updated: after remote changes, and once everything is confirmed. Own edits
   * alone don't count, since thousands of them may be pending after an afternoon offline.
   */
  get isDirty(): boolean {
    return this.isChanged || this.commentsDirty || (!this.pending.length && this.dirtyIds.size > 0);
  }

  /** Call after every edit in the document. */
  noteEdit(ids: Iterable<string>): void {
    for (const id of ids) this.dirtyIds.add(id);
  }

  /** Call when any part of the document may differ from this copy. */
  noteAll(doc: Document | null): void {
    this.noteEdit([...this.base.nodes.keys(), ...(doc?.nodes.keys() ?? [])]);
    this.isChanged = true;
    this.commentsDirty = true;
  }

  /** Applies the room's next change. Returns false if `seq` isn't the next number. */
  takeRecord({ seq, batch }: Pick<RoomRecord, 'seq' | 'batch'>): boolean {
    if (seq !== this.seq + 1) return false;
    this.seq = seq;
    this.noteEdit(applyBatchToState(this.base, batch));
    if (batch.comments) this.commentsDirty = true;
    // A change that was first in the queue leaves the result unchanged.
    if (this.pending[0]?.id !== batch.id) this.isChanged = true;
    this.pending = this.pending.filter(({ id }) => id !== batch.id);
    return true;
  }

  /** Drops a pending change. The document loses it, unless the room has confirmed it. */
  drop(change: PendingChange): void {
    this.pending = this.pending.filter(other => other !== change);
    this.noteEdit(change.nodes.map(({ id }) => id));
    this.isChanged = true;
    if (change.comments.length) this.commentsDirty = true;
  }

  /** The newest change, if it can take further edits. */
  get open(): PendingChange | undefined {
    const last = this.pending.at(-1);
    return last?.isOpen ? last : undefined;
  }

  /**
   * Returns what the document should show. `beneath` holds the states of the nodes that the open change has
   * edited as they are without it; `reachesFurther` tells whether it alters others, too.
   */
  private target() {
    const nodes = new OverlayMap(this.base.nodes);
    const names = new OverlayMap(this.base.names);
    let { comments } = this.base;
    const beneath: NodeStates = new Map();
    let reachesFurther = false;
    for (const change of this.pending) {
      if (change === this.open)
        for (const id of change.edited) {
          const node = nodes.get(id);
          if (node?.type === 'text') setNames(node, names.get(id));
          beneath.set(id, node);
        }
      const changed = applyNodeOps(nodes, change.nodes, names);
      if (change === this.open) reachesFurther = [...changed].some(id => !beneath.has(id));
      if (change.comments.length) comments = applyCommentOps(comments, change.comments);
    }
    return { nodes, comments, names, beneath, reachesFurther };
  }

  /** Returns the complete state that a new document should show. */
  sessionDocumentData(): LiveRoomState {
    const target = this.target();
    const { comments } = target;
    this.altered = new Set(target.nodes.own.keys());
    const nodes = flattened(this.base.nodes, target.nodes);
    const names = flattened(this.base.names, target.names);
    const assets = new Map(this.base.assets);
    for (const change of this.pending) for (const [id, asset] of change.assets) assets.set(id, asset);
    return { nodes, assets, comments, names };
  }

  /** Names the letters in the texts of a document that was made from the room, or the other way around. */
  nameLetters(doc: Document): void {
    const { names } = this.target();
    for (const [id, node] of doc.nodes) if (node.type === 'text') setNames(node, names.get(id));
  }

  /** Updates the document, which must have no open transaction. */
  show(doc: Document): void {
    const { nodes, comments, names, beneath, reachesFurther } = this.target();
    // A change that is computed anew would lose its effects on nodes that it doesn't name.
    if (this.open && reachesFurther) this.open.isOpen = false;
    const changes: NodeStates = new Map();
    for (const id of new Set([...this.dirtyIds, ...this.altered, ...nodes.own.keys()])) {
      const [shown, wanted] = [doc.get(id), nodes.get(id)];
      const next = shown && wanted ? reuseEqualFields(shown, wanted) : wanted;
      if (next !== shown) changes.set(id, next);
      if (next?.type === 'text') setNames(next, names.get(id));
    }
    this.altered = new Set(nodes.own.keys());
    this.dirtyIds.clear();
    this.isChanged = false;
    for (const [id, asset] of this.base.assets) if (!doc.assets.has(id)) doc.assets.set(id, asset);
    if (changes.size) {
      doc.applyRemote(changes);
      this.open?.rebase(beneath, doc.nodes);
    }
    const hasNews = this.commentsDirty && !deepEqual(comments, doc.comments);
    this.commentsDirty = false;
    if (hasNews) doc.setComments(comments, { remote: true });
  }
}

function flattened<T>(base: ReadonlyMap<string, T>, { own }: OverlayMap<T>): Map<string, T> {
  const all = new Map(base);
  for (const [id, value] of own) {
    if (value) all.set(id, value);
    else all.delete(id);
  }
  return all;
}

/** Returns a document's nodes without the changes of an open transaction. */
export function settledNodes(doc: Document): Map<string, Node> {
  const state = doc.beginSave();
  doc.endSave(state);
  return new Map(state.nodes.map(node => [node.id, node]));
}
