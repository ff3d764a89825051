import { deepEqual } from '../../base/equal';
import type { FieldsBeneath } from '../../core/document/history';
import type { Node } from '../../core/document/node';
import { changedFieldNames, fieldsOf } from '../../core/document/record-fields';
import type { NodeStore } from '../../engines/sharing/overlay-map';
import type { NodeOp } from '../../engines/sharing/records';

/** Work of others that can't be seen because of one's own: by node, the fields that both have set. */
export type CoveredWork = ReadonlyMap<string, FieldsBeneath>;

/** The place of a node among the others is no value that could be given back by itself. */
const PLACE: ReadonlySet<string> = new Set(['parent', 'children']);

/**
 * Keeps what others did to nodes until the document is brought up to date, which shows where one's own work lies over it.
 * Where changes name only what differs, as in texts, both can be seen, and nothing is covered.
 */
export class WorkBeneath {
  private readonly theirs = new Map<string, Map<string, { was: unknown; theirs: unknown }>>();
  private readonly mine = new Map<string, Set<string>>();

  /** To be told how others have changed a node. */
  noteTheirs(old: Node | undefined, now: Node | undefined): void {
    if (!old || old === now) return;
    if (!now) {
      this.theirs.delete(old.id);
      return;
    }
    const fields = this.theirs.get(old.id) ?? new Map();
    this.theirs.set(old.id, fields);
    for (const name of changedFieldNames(old, now)) {
      if (PLACE.has(name)) continue;
      const [before, theirs] = [fieldsOf(old)[name], fieldsOf(now)[name]];
      const last = fields.get(name);
      // Unless something of one's own came in between, it is one change.
      fields.set(name, { was: last && last.theirs === before ? last.was : before, theirs });
    }
  }

  /** To be told what of one's own work the room has got since. */
  noteMine(ops: readonly NodeOp[]): void {
    if (!this.theirs.size) return;
    for (const op of ops) {
      if (!this.theirs.has(op.id) || !('set' in op || 'unset' in op)) continue;
      const names = this.mine.get(op.id) ?? new Set();
      this.mine.set(op.id, names);
      for (const name of [...Object.keys(op.set ?? {}), ...(op.unset ?? [])]) names.add(name);
    }
  }

  /** What the nodes that are to be shown don't tell of it. From then on it is no longer kept. */
  takeCovered(shown: Pick<NodeStore, 'get'>): CoveredWork {
    const covered = new Map<string, FieldsBeneath>();
    for (const [id, fields] of this.theirs) {
      const node = shown.get(id);
      const names = this.mine.get(id);
      const hidden = [...fields].filter(
        ([name, { was, theirs }]) =>
          (!node || names?.has(name)) && !deepEqual(was, theirs) && !deepEqual(theirs, fieldsOf(node)[name]),
      );
      if (hidden.length) covered.set(id, new Map(hidden));
    }
    this.theirs.clear();
    this.mine.clear();
    return covered;
  }
}

/** Gathers what one's own work covers while there is no line to the room. */
export class CoveredWhileAway {
  /** There was no line since all was known that others did. */
  isAway = false;
  private work = new Map<string, FieldsBeneath>();

  add(covered: CoveredWork): void {
    if (!this.isAway) return;
    for (const [id, fields] of covered) this.work.set(id, new Map([...(this.work.get(id) ?? []), ...fields]));
  }

  /** All of it, to be asked for once it is known again what others did. */
  takeAtReturn(): CoveredWork {
    const { work } = this;
    this.isAway = false;
    this.work = new Map();
    return work;
  }
}
