import { deepEqual } from '../../base/equal';
import { compareLists } from './list-change';
import { patchFields } from './record-fields';

/**
 * Removes an id from a list, or inserts it after `before`, at the start if that is null. If `before` is gone,
 * the id goes in front of `after`; if both are gone, at the end. An id that is already in the list is moved.
 */
export type ChildEdit = ['-', id: string] | ['+', id: string, before: string | null, after: string | null];

/**
 * The same for a list of records. `+` only moves a record that is already there. `=` changes the named fields
 * of a record.
 */
export type EntryEdit =
  | ['-', key: string]
  | ['+', entry: ListEntry, before: string | null, after: string | null]
  | ['=', entry: ListEntry, names: readonly string[]];

/**
 * A record such as a swatch or an artboard. Those without an id, such as guides, are identified by all their
 * fields.
 */
export type ListEntry = Readonly<Record<string, unknown>> & { readonly id?: string };

/**
 * Returns the edits that turn one list of ids into another. They also apply to a list that others have
 * changed meanwhile.
 */
export function diffChildren(old: readonly string[], now: readonly string[]): ChildEdit[] {
  const { start, endBefore, endAfter, kept } = compareLists(old, now);
  const before = new Set(old.slice(start, endBefore));
  const after = new Set(now.slice(start, endAfter));
  const edits: ChildEdit[] = [...before].filter(id => !after.has(id)).map(id => ['-', id]);
  for (let index = start; index < endAfter; index++) {
    const id = now[index];
    if (kept.has(id)) continue;
    if (before.has(id)) edits.push(['-', id]);
    edits.push(['+', id, now[index - 1] ?? null, now[index + 1] ?? null]);
  }
  return edits;
}

const FEW = 20;

export function applyKidsOps(list: readonly string[], edits: readonly ChildEdit[]): string[] {
  // For a few edits, searching a long list is much faster than indexing it.
  if (edits.length > FEW) return applyManyChildEdits(list, edits);
  const ids = [...list];
  for (const [kind, id, before, after] of edits) {
    const old = ids.indexOf(id);
    if (old >= 0) ids.splice(old, 1);
    if (kind === '-') continue;
    const behind = before == null ? -1 : ids.indexOf(before);
    const inFrontOf = before == null ? 0 : after == null ? -1 : ids.indexOf(after);
    const place = behind >= 0 ? behind + 1 : inFrontOf >= 0 ? inFrontOf : ids.length;
    ids.splice(place, 0, id);
  }
  return ids;
}

/** Keeps the neighbors of each id in maps, so that edits take the same time however long the list is. */
function applyManyChildEdits(list: readonly string[], edits: readonly ChildEdit[]): string[] {
  // Null links the end of the list to its start.
  const [next, previous] = [new Map<string | null, string | null>(), new Map<string | null, string | null>()];
  const link = (id: string | null, follower: string | null) => {
    next.set(id, follower);
    previous.set(follower, id);
  };
  link(null, null);
  const putBehind = (place: string | null, id: string) => {
    const follower = next.get(place)!;
    link(place, id);
    link(id, follower);
  };
  for (const id of new Set(list)) putBehind(previous.get(null)!, id);
  for (const [kind, id, before = null, after = null] of edits) {
    if (next.has(id)) link(previous.get(id)!, next.get(id)!);
    next.delete(id);
    if (kind === '-') continue;
    // If both neighbors are gone, insert before null, which is the end of the list.
    putBehind(next.has(before) ? before : previous.get(next.has(after) ? after : null)!, id);
  }
  const ids: string[] = [];
  for (let id = next.get(null)!; id !== null; id = next.get(id)!) ids.push(id);
  return ids;
}

/**
 * Returns the edits that turn one list of records into another, or null for values that aren't such lists.
 */
export function diffEntries(old: unknown, now: unknown): EntryEdit[] | null {
  const [before, after] = [entriesOf(old), entriesOf(now)];
  if (!before || !after || !now) return null;
  const order = diffChildren([...before.keys()], [...after.keys()]).map(
    (edit): EntryEdit => (edit[0] === '-' ? edit : ['+', after.get(edit[1])!, edit[2], edit[3]]),
  );
  const changes = [...after].flatMap(([key, entry]): EntryEdit[] => {
    const names = before.has(key) ? changedNames(before.get(key)!, entry) : [];
    return names.length ? [['=', entry, names]] : [];
  });
  return [...order, ...changes];
}

/** Fields that define how a swatch is printed. They only fit together, so they are changed together. */
const INK = ['paint', 'mode', 'global', 'spot', 'spotCmyk'];

function changedNames(old: ListEntry, now: ListEntry): string[] {
  const names = Object.keys({ ...old, ...now }).filter(name => !deepEqual(old[name], now[name]));
  return names.some(name => INK.includes(name)) ? [...new Set([...names, ...INK])] : names;
}

export function applyEntryEdits(list: unknown, edits: readonly EntryEdit[]): ListEntry[] {
  const entries = new Map((Array.isArray(list) ? list : []).map(entry => [keyOf(entry), entry]));
  const order: ChildEdit[] = [];
  const keys = [...entries.keys()];
  for (const edit of edits) {
    if (edit[0] === '-') {
      order.push(edit);
      continue;
    }
    const [kind, entry] = edit;
    const key = keyOf(entry);
    const present = entries.get(key);
    if (kind === '+') order.push(['+', key, edit[2], edit[3]]);
    if (kind === '+' && !present) entries.set(key, entry);
    if (kind === '=' && present) entries.set(key, patchFields(present, edit[2], entry));
  }
  return applyKidsOps(keys, order).map(key => entries.get(key)!);
}

/**
 * Applies the difference between `old` and `now` to the present list. Use it where a person edits a whole
 * list, so that what collaborators have added or removed meanwhile stays so.
 */
export function withListChanges<T extends object>(
  present: readonly T[],
  old: readonly T[],
  now: readonly T[],
): T[] {
  const edits = diffEntries(old, now);
  return edits ? (applyEntryEdits(present, edits) as T[]) : [...now];
}

const keyOf = (entry: ListEntry): string =>
  typeof entry?.id === 'string' ? entry.id : JSON.stringify(entry);

/** Returns the records of a list by key, or null if keys aren't unique. An undefined list counts as empty. */
function entriesOf(list: unknown): Map<string, ListEntry> | null {
  if (list === undefined) return new Map();
  if (!Array.isArray(list) || !list.every(entry => typeof entry === 'object' && entry)) return null;
  const entries = new Map(list.map(entry => [keyOf(entry), entry]));
  return entries.size === list.length ? entries : null;
}
