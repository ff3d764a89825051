import { deepEqual } from '../../base/equal';
import { namedContentOf } from '../../core/document/letter-names';
import { diffChildren, diffEntries, type EntryEdit } from '../../core/document/list-edits';
import type { Node } from '../../core/document/node';
import { fieldsOf } from '../../core/document/record-fields';
import { contentOf, TEXT_CONTENT } from '../../core/document/text-content';
import { keepResult, withoutResult } from './live-results';
import type { NodeChange, NodeOp } from './records';

/**
 * Returns the operations that turn the records `before` into those `after`. Ids without a record are missing
 * nodes.
 */
export function diffNodes(
  before: ReadonlyMap<string, Node | undefined>,
  after: ReadonlyMap<string, Node | undefined>,
): NodeOp[] {
  const ops: NodeOp[] = [];
  const [handedOn, takenBack]: NodeOp[][] = [[], []];
  for (const [id, old] of before) {
    const now = after.get(id);
    if (old === now) continue;
    const story = now ? !old && nextOfStory(after, before, now) : nextOfStory(before, after, old);
    if (story) now ? takenBack.push({ id, put: now, story }) : handedOn.push({ id, del: true, story });
    else if (!now) ops.push({ id, del: true });
    else if (!old) ops.push({ id, put: now });
    else {
      const change = diffRecord(id, old, now);
      if (Object.keys(change).length > 1) ops.push(change);
    }
  }
  // A restored frame takes its story from a frame that `ops` may delete; a deleted one leaves it to a frame
  // that `ops` may create.
  return [...takenBack, ...ops, ...handedOn];
}

const nextFrame = (node: Node | undefined) => (node?.type === 'text' ? node.threadNext : undefined);

/**
 * Returns the frame that holds the story of the first frame `old` in `after`, where `old` itself is missing.
 */
function nextOfStory(
  before: ReadonlyMap<string, Node | undefined>,
  after: ReadonlyMap<string, Node | undefined>,
  old: Node | undefined,
): string | undefined {
  let id = old && nextFrame(old);
  while (id && after.has(id) && !after.get(id)) id = nextFrame(before.get(id));
  const next = id && after.get(id);
  return next && next.type === 'text' && !next.threadPrev && deepEqual(contentOf(next), contentOf(old!))
    ? id
    : undefined;
}

/** Returns the change between two records. */
function diffRecord(id: string, old: Node, now: Node): NodeChange {
  const [before, after] = [withoutResult(old, now), withoutResult(now, old)];
  const set: [name: string, value: unknown][] = [];
  const unset: string[] = [];
  const lists: [name: string, edits: EntryEdit[]][] = [];
  const isText = old.type === 'text' && now.type === 'text';
  const own = new Set<string>(['id', 'children', ...(isText ? TEXT_CONTENT : [])]);
  for (const name in after) {
    const value = after[name];
    // Undefined fields count as absent, since JSON drops them.
    if (own.has(name) || value === undefined || deepEqual(before[name], value)) continue;
    const edits = id === 'root' ? diffEntries(before[name], value) : null;
    if (edits) lists.push([name, edits]);
    else set.push([name, value]);
  }
  for (const name in before)
    if (!own.has(name) && before[name] !== undefined && after[name] === undefined) unset.push(name);
  if (old.children && !now.children) unset.push('children');
  const isWritten = isText && TEXT_CONTENT.some(name => !deepEqual(before[name], after[name]));
  const hasOtherChildren = now.children && !deepEqual(old.children, now.children);
  return {
    id,
    ...(set.length && { set: Object.fromEntries(set) }),
    ...(unset.length && { unset }),
    ...(lists.length && { lists: Object.fromEntries(lists) }),
    ...(isWritten && {
      text: {
        was: namedContentOf(old),
        now: namedContentOf(now),
        ...(now.threadNext && { next: now.threadNext }),
      },
    }),
    ...(hasOtherChildren && { kids: diffChildren(old.children ?? [], now.children!) }),
  };
}

/**
 * Returns the new record with all equal values taken from the old one, since caches are keyed by identity.
 * Returns the old record if nothing changed. Also keeps the generated result of a live object.
 */
export function reuseEqualFields(old: Node, wanted: Node): Node {
  const now = keepResult(old, wanted);
  if (deepEqual(old, now)) return old;
  const [before, after] = [fieldsOf(old), fieldsOf(now)];
  const reused: Record<string, unknown> = { ...after };
  for (const name in after) if (deepEqual(before[name], after[name])) reused[name] = before[name];
  return reused as unknown as Node;
}
