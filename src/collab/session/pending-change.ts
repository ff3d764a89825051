import type { NodeStates } from '../../core/document/history';
import { newId } from '../../core/document/ids';
import { setNames, type Typist } from '../../core/document/letter-names';
import type { Asset } from '../../core/document/node';
import { isRefilled, isRefilling } from '../../core/document/refilled-texts';
import { diffNodes } from '../../engines/sharing/diff-nodes';
import type { ChangeBatch, CommentOp, NodeOp } from '../../engines/sharing/records';

/** An id that no other page can make at the same time; only letters, digits, `_` and `-`. */
export function randomId(prefix: string): string {
  const random = Math.random().toString(36).slice(2, 10);
  return (newId(prefix) + random).replace(/[^\w-]/g, '');
}

/** What was done here and hasn't come back from the room yet. Edits that follow each other closely travel together. */
export class PendingChange {
  readonly id: string;
  /** When its first edit was made. */
  readonly made: number;
  /** Whether further edits may join it: not once it was on its way, since the room may have it whatever came of the answer. */
  isOpen = true;
  /** The number that the room gave it. */
  seq: number | null = null;
  readonly assets = new Map<string, Asset>();
  readonly comments: CommentOp[] = [];
  /** How the nodes were before its first edit of them, and are after the last. */
  private readonly before: NodeStates = new Map();
  private readonly after: NodeStates = new Map();
  private ops: NodeOp[] | null;
  private dataSet?: string;

  constructor(batch: ChangeBatch | null = null, made = Date.now()) {
    this.id = batch?.id ?? randomId('b');
    this.made = made;
    this.ops = batch?.nodes ?? null;
    for (const [id, asset] of Object.entries(batch?.assets ?? {})) this.assets.set(id, asset);
    this.comments.push(...(batch?.comments ?? []));
    if (batch) this.isOpen = false;
  }

  /** `typist` types what is new in texts; `dataSet` is the one that is shown after the edit. */
  addEdit(before: NodeStates, after: NodeStates, typist: Typist, dataSet?: string): void {
    this.dataSet = dataSet;
    for (const [id, record] of before) {
      const now = after.get(id);
      if (!this.before.has(id)) this.before.set(id, record);
      this.after.set(id, now);
      if (record?.type === 'text' && now?.type === 'text') typist.nameLetters(record, now);
    }
    const refills = isRefilling(this.before.get('root'), this.after.get('root'));
    // What travels as a whole has the same names for all.
    for (const [id, now] of this.after)
      if (now?.type === 'text' && (!this.before.get(id) || (refills && isRefilled(now))))
        setNames(now, undefined);
    this.ops = null;
  }

  /** The ids of the nodes that were edited here. */
  get edited(): Iterable<string> {
    return this.before.keys();
  }

  /** To be told, while edits may join it, what it stands on now that others have changed something, and what came of it. */
  rebase(before: NodeStates, after: Pick<NodeStates, 'get'>): void {
    for (const [id, record] of before) {
      this.before.set(id, record);
      this.after.set(id, after.get(id));
    }
    this.ops = null;
  }

  get nodes(): readonly NodeOp[] {
    return (this.ops ??= diffNodes(this.before, this.after, this.dataSet));
  }

  get isEmpty(): boolean {
    return !this.nodes.length && !this.comments.length && !this.assets.size;
  }

  /** As it travels. */
  toBatch(): ChangeBatch {
    return {
      id: this.id,
      ...(this.nodes.length && { nodes: [...this.nodes] }),
      ...(this.assets.size && { assets: Object.fromEntries(this.assets) }),
      ...(this.comments.length && { comments: [...this.comments] }),
    };
  }
}
