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
 * A shared document as this page knows it: what the room has confirmed, and on top of it what was done here and isn't
 * confirmed yet. The open document always is to show both together.
 */
export class SharedCopy {
  /** What the room has confirmed, up to the change `seq`. */
  readonly base: LiveRoomState;
  seq: number;
  /** Oldest first. */
  pending: PendingChange[];
  /** What the document may show otherwise than this copy says. */
  private readonly dirty = new Set<string>();
  private commentsDirty = false;
  /** The document is to show something else than before, and not only what was done in it. */
  private isChanged = false;
  /** What the pending changes have altered in what the document shows, also beyond the nodes that they name. */
  private altered: ReadonlySet<string> = new Set();

  constructor(base: LiveRoomState, seq: number, pending: PendingChange[] = []) {
    this.base = base;
    this.seq = seq;
    this.pending = pending;
  }

  /**
   * Whether the document has to be looked at: for what others did, and once all is confirmed. In between one's own work is
   * only taken note of, since thousands of changes may be waiting after an afternoon without a line.
   */
  get isDirty(): boolean {
    return this.isChanged || this.commentsDirty || (!this.pending.length && this.dirty.size > 0);
  }

  /** To be told of every edit in the document. */
  noteEdit(ids: Iterable<string>): void {
    for (const id of ids) this.dirty.add(id);
  }

  /** To be told when the document may differ from all that this copy says. */
  noteAll(doc: Document | null): void {
    this.noteEdit([...this.base.nodes.keys(), ...(doc?.nodes.keys() ?? [])]);
    this.isChanged = true;
    this.commentsDirty = true;
  }

  /** Takes the next change of the room; answers whether it was the next one. */
  take({ seq, batch }: Pick<RoomRecord, 'seq' | 'batch'>): boolean {
    if (seq !== this.seq + 1) return false;
    this.seq = seq;
    this.noteEdit(applyBatchToState(this.base, batch));
    if (batch.comments) this.commentsDirty = true;
    // What was to come next anyway changes nothing on top.
    if (this.pending[0]?.id !== batch.id) this.isChanged = true;
    this.pending = this.pending.filter(({ id }) => id !== batch.id);
    return true;
  }

  /** Gives up a pending change: the document loses it, unless the room has it. */
  drop(change: PendingChange): void {
    this.pending = this.pending.filter(other => other !== change);
    this.noteEdit(change.nodes.map(({ id }) => id));
    this.isChanged = true;
    if (change.comments.length) this.commentsDirty = true;
  }

  /** The newest change, while edits may join it. */
  get open(): PendingChange | undefined {
    const last = this.pending.at(-1);
    return last?.isOpen ? last : undefined;
  }

  /** What the document is to show, and what lies beneath the newest change. */
  private target() {
    const nodes = new OverlayMap(this.base.nodes);
    const names = new OverlayMap(this.base.names);
    let { comments } = this.base;
    const beneath: NodeStates = new Map();
    for (const change of this.pending) {
      if (change === this.open)
        for (const id of change.edited) {
          const node = nodes.get(id);
          if (node?.type === 'text') setNames(node, names.get(id));
          beneath.set(id, node);
        }
      const changed = applyNodeOps(nodes, change.nodes, names);
      // What it does elsewhere, as for a data set that others have left, it would lose if it were thought of anew.
      if (change === this.open && [...changed].some(id => !beneath.has(id))) change.isOpen = false;
      if (change.comments.length) comments = applyCommentOps(comments, change.comments);
    }
    return { nodes, comments, names, beneath };
  }

  /** All that the document is to show, for one that is made of it. */
  wholeState(): LiveRoomState {
    const target = this.target();
    const { comments } = target;
    this.altered = new Set(target.nodes.own.keys());
    const nodes = flattened(this.base.nodes, target.nodes);
    const names = flattened(this.base.names, target.names);
    const assets = new Map(this.base.assets);
    for (const change of this.pending) for (const [id, asset] of change.assets) assets.set(id, asset);
    return { nodes, assets, comments, names };
  }

  /** To be told of a document that was made of this copy, or that the room was made of. */
  nameLetters(doc: Document): void {
    const { names } = this.target();
    for (const [id, node] of doc.nodes) if (node.type === 'text') setNames(node, names.get(id));
  }

  /** Brings the document up to date, which must have no open transaction. */
  show(doc: Document): void {
    const { nodes, comments, names, beneath } = this.target();
    const changes: NodeStates = new Map();
    for (const id of new Set([...this.dirty, ...this.altered, ...nodes.own.keys()])) {
      const [shown, wanted] = [doc.get(id), nodes.get(id)];
      const next = shown && wanted ? reuseEqualFields(shown, wanted) : wanted;
      if (next !== shown) changes.set(id, next);
      if (next?.type === 'text') setNames(next, names.get(id));
    }
    this.altered = new Set(nodes.own.keys());
    this.dirty.clear();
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

/** A document's nodes without what an open transaction has done to them so far. */
export function settledNodes(doc: Document): Map<string, Node> {
  const state = doc.beginSave();
  doc.endSave(state);
  return new Map(state.nodes.map(node => [node.id, node]));
}
