import { deepEqual } from '../../base/equal';
import { longestIncreasingRun } from './list-change';
import { patchFields } from './record-fields';

/**
 * Takes an id out of a list, or puts it after the one before it: at the start when that is null, before the one after it
 * when that is gone, at the end when both are. An id that stands in the list already is moved.
 */
export type KidEdit = ['-', id: string] | ['+', id: string, before: string | null, after: string | null];

/** The same for a list of records; one that is there already is only moved by `+`. Of what `=` holds it takes the named fields. */
export type EntryEdit =
  | ['-', key: string]
  | ['+', entry: ListEntry, before: string | null, after: string | null]
  | ['=', entry: ListEntry, names: readonly string[]];

/** Such as a swatch or an artboard. What has no id, such as a guide, is named by all that it says. */
export type ListEntry = Readonly<Record<string, unknown>> & { readonly id?: string };

/** The edits that lead from one list of ids to another, also where others have changed it meanwhile. */
export function diffChildren(old: readonly string[], now: readonly string[]): KidEdit[] {
  // Most of a long list is as it was.
  const shorter = Math.min(old.length, now.length);
  let start = 0;
  while (start < shorter && old[start] === now[start]) start++;
  let same = 0;
  while (same < shorter - start && old[old.length - 1 - same] === now[now.length - 1 - same]) same++;
  const [before, after] = [old.slice(start, old.length - same), now.slice(start, now.length - same)];

  const places = new Map(before.map((id, index) => [id, index]));
  const wanted = new Set(after);
  const edits: KidEdit[] = before.filter(id => !wanted.has(id)).map(id => ['-', id]);
  const shared = after.filter(id => places.has(id));
  const inPlace = longestIncreasingRun(shared.map(id => places.get(id)!));
  const kept = new Set(shared.filter((_, index) => inPlace.has(index)));
  for (const [index, id] of after.entries()) {
    if (kept.has(id)) continue;
    if (places.has(id)) edits.push(['-', id]);
    edits.push(['+', id, now[start + index - 1] ?? null, now[start + index + 1] ?? null]);
  }
  return edits;
}

const FEW = 20;

export function applyKidsOps(list: readonly string[], edits: readonly KidEdit[]): string[] {
  // For a few edits, to look through a long list is much faster than to know what is in it.
  if (edits.length > FEW) return applyManyKidsOps(list, edits);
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

/** Knows the neighbours of each id, so that no edit takes longer in a longer list. */
function applyManyKidsOps(list: readonly string[], edits: readonly KidEdit[]): string[] {
  // Both ends of the list meet at null.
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
    // The end of the list stands before null, too.
    putBehind(next.has(before) ? before : previous.get(next.has(after) ? after : null)!, id);
  }
  const ids: string[] = [];
  for (let id = next.get(null)!; id !== null; id = next.get(id)!) ids.push(id);
  return ids;
}

/** The edits that lead from one list of records to another; nothing for lists that can't be told so. */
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

/** What says of a swatch how it is printed: no part of it fits the rest of another colour. */
const INK = ['paint', 'mode', 'global', 'spot', 'spotCmyk'];

function changedNames(old: ListEntry, now: ListEntry): string[] {
  const names = Object.keys({ ...old, ...now }).filter(name => !deepEqual(old[name], now[name]));
  return names.some(name => INK.includes(name)) ? [...new Set([...names, ...INK])] : names;
}

export function applyEntryEdits(list: unknown, edits: readonly EntryEdit[]): ListEntry[] {
  const entries = new Map((Array.isArray(list) ? list : []).map(entry => [keyOf(entry), entry]));
  const order: KidEdit[] = [];
  const present = [...entries.keys()];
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
  return applyKidsOps(present, order).map(key => entries.get(key)!);
}

/**
 * A list of records with what leads from `old` to `now`: whoever lets a person edit a whole list brings nothing back, and takes
 * nothing away, that collaborators did meanwhile.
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

/** The records of a list by their keys, if each has its own. A list that isn't there yet is empty. */
function entriesOf(list: unknown): Map<string, ListEntry> | null {
  if (list === undefined) return new Map();
  if (!Array.isArray(list) || !list.every(entry => typeof entry === 'object' && entry)) return null;
  const entries = new Map(list.map(entry => [keyOf(entry), entry]));
  return entries.size === list.length ? entries : null;
}
