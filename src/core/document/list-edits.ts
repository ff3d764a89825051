import { deepEqual } from '../../base/equal';
import { longestIncreasingRun } from './list-change';

/**
 * Takes an id out of a list, or puts it after the one before it: at the start when that is null, before the one after it
 * when that is gone, at the end when both are. An id that stands in the list already is moved.
 */
export type KidEdit = ['-', id: string] | ['+', id: string, before: string | null, after: string | null];

/** The same for a list of records; one that is there already is only moved by `+`, and replaced by `=`. */
export type EntryEdit =
  | ['-', key: string]
  | ['+', entry: ListEntry, before: string | null, after: string | null]
  | ['=', entry: ListEntry];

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
  const ids = [...list];
  // For a few edits, to look through a long list is much faster than to know what is in it.
  const present = edits.length > FEW ? new Set(ids) : null;
  // Thousands of edits mostly go through the list from one neighbour to the next.
  let near = 0;
  const placeOf = (id: string | null | undefined): number => {
    if (id == null || (present && !present.has(id))) return -1;
    const next = [near, near + 1, near - 1].find(index => ids[index] === id);
    return (near = next ?? ids.indexOf(id));
  };
  for (const [kind, id, before, after] of edits) {
    const old = placeOf(id);
    if (old >= 0) ids.splice(old, 1);
    present?.delete(id);
    if (kind === '-') continue;
    const [behind, inFrontOf] = [placeOf(before), before == null ? 0 : placeOf(after)];
    const place = behind >= 0 ? behind + 1 : inFrontOf >= 0 ? inFrontOf : ids.length;
    ids.splice(place, 0, id);
    present?.add(id);
    near = place;
  }
  return ids;
}

/** The edits that lead from one list of records to another; nothing for lists that can't be told so. */
export function diffEntries(old: unknown, now: unknown): EntryEdit[] | null {
  const [before, after] = [entriesOf(old), entriesOf(now)];
  if (!before || !after || !now) return null;
  const order = diffChildren([...before.keys()], [...after.keys()]).map(
    (edit): EntryEdit => (edit[0] === '-' ? edit : ['+', after.get(edit[1])!, edit[2], edit[3]]),
  );
  const changed = [...after].filter(([key, entry]) => before.has(key) && !deepEqual(before.get(key), entry));
  return [...order, ...changed.map(([, entry]): EntryEdit => ['=', entry])];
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
    const [kind, entry, before, after] = edit;
    const key = keyOf(entry);
    if (kind === '+') order.push(['+', key, before, after]);
    if (entries.has(key) === (kind === '=')) entries.set(key, entry);
  }
  return applyKidsOps(present, order).map(key => entries.get(key)!);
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
