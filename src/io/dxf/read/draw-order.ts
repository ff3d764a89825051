import { type DxfPairs, type DxfRange, type DxfRecord, dxfRecordsIn, dxfValue } from './records';

/**
 * The drawing order of objects that were sent to the back or brought to the front: the handle of each, with
 * the one whose place it takes.
 */
export type DrawOrder = ReadonlyMap<number, number>;

const numberOf = (handle: string) => Number.parseInt(handle, 16);

/** Reads the changed drawing order of objects. */
export function readDrawOrder(pairs: DxfPairs, range: DxfRange | undefined): DrawOrder {
  const order = new Map<number, number>();
  for (const { type, from, to } of dxfRecordsIn(pairs, range)) {
    if (type !== 'SORTENTSTABLE') continue;
    // Group 331 names an object, the group 5 after it the one whose place it takes.
    let moved: number | undefined;
    for (let at = from; at < to; at++)
      if (pairs.codes[at] === 331) moved = numberOf(pairs.value(at));
      else if (pairs.codes[at] === 5 && moved !== undefined) order.set(moved, numberOf(pairs.value(at)));
  }
  return order;
}

/**
 * Returns the objects of the drawing or a block from bottom to top. By default, that is their order in the
 * file.
 */
export function inDrawOrder(records: DxfRecord[], order: DrawOrder): DxfRecord[] {
  if (!order.size) return records;
  const handles = records.map(record => numberOf(dxfValue(record, 5, '')));
  if (!handles.some(handle => order.has(handle))) return records;
  // Place 0 is in front of all others.
  const placed = records.map((record, i) => ({
    record,
    place: (order.get(handles[i]) ?? handles[i]) || Number.MAX_VALUE,
  }));
  return placed.sort((a, b) => a.place - b.place).map(({ record }) => record);
}
