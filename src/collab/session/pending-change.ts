import type { NodeStates } from '../../core/document/history';
import { newId } from '../../core/document/ids';
import { setNames, type Typist } from '../../core/document/letter-names';
import type { Asset } from '../../core/document/node';
import { diffNodes } from '../../engines/sharing/diff-nodes';
import type { ChangeBatch, CommentOp, NodeOp } from '../../engines/sharing/records';

/** Returns an id that is unique across pages. It contains only letters, digits, `_` and `-`. */
export function randomId(prefix: string): string {
  const random = Math.random().toString(36).slice(2, 10);
  return (newId(prefix) + random).replace(/[^\w-]/g, '');
}

/** A local change that the room hasn't confirmed yet. Edits in quick succession are merged into one. */
export class PendingChange {
  readonly id: string;
  /** The time of its first edit. */
  readonly made: number;
  /** Whether it can take further edits. Not once it was sent, since the room may have it despite an error. */
  isOpen = true;
  /** The sequence number that the room assigned. */
  seq: number | null = null;
  readonly assets = new Map<string, Asset>();
  readonly comments: CommentOp[] = [];
  /** The edited nodes before the first edit and after the last. */
  private readonly before: NodeStates = new Map();
  private readonly after: NodeStates = new Map();
  private ops: NodeOp[] | null;

  constructor(batch: ChangeBatch | null = null, made = Date.now()) {
    this.id = batch?.id ?? randomId('b');
    this.made = made;
    this.ops = batch?.nodes ?? null;
    for (const [id, asset] of Object.entries(batch?.assets ?? {})) this.assets.set(id, asset);
    this.comments.push(...(batch?.comments ?? []));
    if (batch) this.isOpen = false;
  }

  /** Adds an edit. `typist` names the new letters in texts. */
  addEdit(before: NodeStates, after: NodeStates, typist: Typist): void {
    for (const [id, record] of before) {
      const now = after.get(id);
      if (!this.before.has(id)) this.before.set(id, record);
      this.after.set(id, now);
      if (record?.type === 'text' && now?.type === 'text') typist.nameLetters(record, now);
    }
    // Nodes that are sent whole need no letter names of their own.
    for (const [id, now] of this.after)
      if (now?.type === 'text' && !this.before.get(id)) setNames(now, undefined);
    this.ops = null;
  }

  /** The ids of the nodes that were edited here. */
  get edited(): Iterable<string> {
    return this.before.keys();
  }

  /** Call after remote changes. `before` has the new states below this open change, `after` its results. */
  rebase(before: NodeStates, after: Pick<NodeStates, 'get'>): void {
    for (const [id, record] of before) {
      this.before.set(id, record);
      this.after.set(id, after.get(id));
    }
    this.ops = null;
  }

  get nodes(): readonly NodeOp[] {
    return (this.ops ??= diffNodes(this.before, this.after));
  }

  get isEmpty(): boolean {
    return !this.nodes.length && !this.comments.length && !this.assets.size;
  }

  /** Returns the change in the format in which it is sent. */
  toBatch(): ChangeBatch {
    return {
      id: this.id,
      ...(this.nodes.length && { nodes: [...this.nodes] }),
      ...(this.assets.size && { assets: Object.fromEntries(this.assets) }),
      ...(this.comments.length && { comments: [...this.comments] }),
    };
  }
}
