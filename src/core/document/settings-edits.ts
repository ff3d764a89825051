import { deepEqual } from '../../base/equal';
import { isRecord } from '../../base/is-record';
import { applyEntryEdits, diffEntries, type EntryEdit, type ListEntry } from './list-edits';
import { applyPointEdits, diffPoints, isPainted } from './point-edits';

/*
 * What two people set of one live object, one its numbers and the other its options, stands in one field of the node. So a
 * change of such a field names only what differs, and the rest stays as the other has left it.
 */

/** A change of a record of settings. It means nothing where there is none any more, or one of another kind. */
export interface SettingsEdit {
  kind?: string;
  /** Whether it also begins a record where there is none. */
  begins?: boolean;
  set?: Record<string, unknown>;
  unset?: string[];
  /** Edits of lists of records. */
  lists?: Record<string, EntryEdit[]>;
  /** Edits of painted points, such as those of the areas of a group. Earlier versions sent them as `lists`. */
  points?: Record<string, EntryEdit[]>;
  /** Changes of records within this one. */
  within?: Record<string, SettingsEdit>;
}

/** The fields of nodes that hold such records. */
const SETTINGS: ReadonlySet<string> = new Set(['live', 'blend']);
/** Those that stand for what is usual while they are absent; without the others there is no live object. */
const OPTIONAL: ReadonlySet<string> = new Set(['areaOptions', 'pathOptions', 'char', 'para']);

/** How deep options may lie in each other; what lies deeper counts as one setting. */
export const SETTINGS_DEPTH = 4;

/** What leads from one value of a field to another; nothing for fields and values that are only replaced as a whole. */
export function diffSettings(field: string, old: unknown, now: unknown): SettingsEdit | null {
  if (OPTIONAL.has(field) && isRecord(now))
    return { ...diffRecords(isRecord(old) ? old : {}, now, SETTINGS_DEPTH), begins: true };
  if (!SETTINGS.has(field) || !isRecord(old) || !isRecord(now) || old.kind !== now.kind) return null;
  return diffRecords(old, now, SETTINGS_DEPTH);
}

/** The record as the change leaves it; nothing where there is none that it was meant for. */
export function applySettings(given: unknown, edit: SettingsEdit): unknown {
  const present = edit.begins ? (given ?? {}) : given;
  if (!isRecord(present) || present.kind !== edit.kind) return present;
  const { set = {}, unset = [], lists = {}, points = {}, within = {} } = edit;
  const changed = [
    ...Object.entries(lists).map(([name, edits]) => [name, applyEntryEdits(present[name], edits)]),
    ...Object.entries(points).map(([name, edits]) => [name, applyPointEdits(present[name], edits)]),
    ...Object.entries(within).map(([name, inner]) => [name, applySettings(present[name], inner)]),
  ];
  const record = { ...present, ...set, ...Object.fromEntries(changed) };
  for (const name of unset) delete record[name];
  return record;
}

function diffRecords(
  old: Readonly<Record<string, unknown>>,
  now: Readonly<Record<string, unknown>>,
  depth: number,
): SettingsEdit {
  const [set, unset] = [{} as Record<string, unknown>, [] as string[]];
  const lists: Record<string, EntryEdit[]> = {};
  const points: Record<string, EntryEdit[]> = {};
  const within: Record<string, SettingsEdit> = {};
  for (const name of Object.keys({ ...old, ...now })) {
    const [before, after] = [old[name], now[name]];
    if (deepEqual(before, after)) continue;
    // A frame or a mesh is one thing, while options are many.
    const areOptions = name === 'options' || depth < SETTINGS_DEPTH;
    const painted = areOptions ? null : diffPoints(before, after);
    const isWhole = areOptions || (isPainted(before) && isPainted(after));
    const edits = isWhole ? null : diffRecordLists(before, after);
    if (after === undefined) unset.push(name);
    else if (painted) points[name] = painted;
    else if (edits) lists[name] = edits;
    else if (areOptions && depth > 1 && isRecord(before) && isRecord(after) && before.kind === after.kind)
      within[name] = diffRecords(before, after, depth - 1);
    else set[name] = after;
  }
  return {
    ...(typeof now.kind === 'string' && { kind: now.kind }),
    ...(Object.keys(set).length && { set }),
    ...(unset.length && { unset }),
    ...(Object.keys(lists).length && { lists }),
    ...(Object.keys(points).length && { points }),
    ...(Object.keys(within).length && { within }),
  };
}

const diffRecordLists = (old: unknown, now: unknown): EntryEdit[] | null =>
  [old, now].every(list => Array.isArray(list) && list.every(isRecord)) ? diffEntries(old, now) : null;

/** The same for the effects of an object. */
export function diffEffects(old: unknown, now: unknown): EntryEdit[] {
  return diffEntries(withKeys(old), withKeys(now)) ?? [];
}

/** Who has lost the last effect keeps an empty list: objects with a look always have one. */
export function applyEffectEdits(effects: unknown, edits: readonly EntryEdit[]): unknown[] | undefined {
  const changed = applyEntryEdits(withKeys(effects), edits);
  return changed.length || effects ? changed.map(({ id: _, ...effect }) => effect) : undefined;
}

/** Effects have no ids: each is known by its type, and by how many of this type stand before it. */
function withKeys(effects: unknown): ListEntry[] {
  const counts = new Map<unknown, number>();
  return (Array.isArray(effects) ? effects : []).map(effect => {
    const count = counts.get(effect?.type) ?? 0;
    counts.set(effect?.type, count + 1);
    return { ...effect, id: `${effect?.type} ${count}` };
  });
}
