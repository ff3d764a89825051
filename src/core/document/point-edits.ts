import { isEqual } from '../../base/equal';
import { isRecord } from '../../base/is-record';
import { applyEntryEdits, diffEntries, type EntryEdit, type ListEntry } from './list-edits';

/*
 * Paint that lies at points, as that of Paint Regions does, is listed as records that each hold the points of all areas with
 * one look. Two people may paint different areas at once, so that changes name single points and not these records.
 */

interface Painted extends Readonly<Record<string, unknown>> {
  readonly pts: readonly unknown[];
}

/**
 * The edits that lead from one list of painted points to another; nothing for other lists, and where no point is left of the
 * old one: who moves all of them lists them anew, and of two who do so at once one is right.
 */
export function diffPoints(old: unknown, now: unknown): EntryEdit[] | null {
  if (!isPainted(old) || !isPainted(now)) return null;
  const [before, after] = [single(old), single(now)];
  const known = new Set(before.map(({ id }) => id));
  if (before.length && after.length && !after.some(({ id }) => known.has(id))) return null;
  return diffEntries(before, after);
}

export function applyPointEdits(present: unknown, edits: readonly EntryEdit[]): Painted[] {
  return together(applyEntryEdits(isPainted(present) ? single(present) : [], edits));
}

/** Whether a list holds painted points, or nothing yet. */
export function isPainted(list: unknown): list is readonly Painted[] {
  return (
    Array.isArray(list) && list.every(each => isRecord(each) && Array.isArray(each.pts) && !('id' in each))
  );
}

/** Each point by itself, known by its place. Several may lie there, of which the last one counts. */
function single(list: readonly Painted[]): (ListEntry & Painted)[] {
  const counts = new Map<string, number>();
  return list.flatMap(({ pts, ...look }) =>
    pts.map((point, index) => {
      const place = String(point);
      const count = counts.get(place) ?? 0;
      counts.set(place, count + 1);
      return { ...look, id: `${place} ${count}`, pts: [point], isFirst: !index };
    }),
  );
}

function together(points: readonly ListEntry[]): Painted[] {
  const list: { look: object; pts: unknown[] }[] = [];
  for (const { id: _, isFirst, pts, ...look } of points) {
    if (!Array.isArray(pts)) continue;
    const last = list.at(-1);
    if (last && !isFirst && isEqual(last.look, look)) for (const point of pts) last.pts.push(point);
    else list.push({ look, pts: [...pts] });
  }
  return list.map(({ look, pts }) => ({ ...look, pts }));
}
