/** Consecutive ids of a list. */
interface Run {
  /** The id before them that both lists contain; null at the start. */
  behind: string | null;
  index: number;
  ids: string[];
}

/** The difference between two lists of ids: those that only one list contains, and those that have moved. */
export interface ListChange {
  before: Run[];
  after: Run[];
}

export function listChange(before: readonly string[], after: readonly string[]): ListChange {
  const { start, endBefore, endAfter, kept } = compareLists(before, after);
  return { before: runs(before, start, endBefore, kept), after: runs(after, start, endAfter, kept) };
}

/** How two lists of ids differ. */
interface ListDifference {
  /** The index of the first difference, and the ends of the parts that differ. */
  start: number;
  endBefore: number;
  endAfter: number;
  /** The ids in these parts that stay in place. All others were added, removed or moved. */
  kept: ReadonlySet<string>;
}

export function compareLists(before: readonly string[], after: readonly string[]): ListDifference {
  let start = 0;
  while (start < before.length && before[start] === after[start]) start++;
  let [endBefore, endAfter] = [before.length, after.length];
  while (endBefore > start && endAfter > start && before[endBefore - 1] === after[endAfter - 1]) {
    endBefore--;
    endAfter--;
  }
  const kept = commonOrder(before.slice(start, endBefore), after.slice(start, endAfter));
  return { start, endBefore, endAfter, kept };
}

/**
 * Applies one side of a change to the current list. Puts its ids in their places, and keeps those of the
 * others that `stays` accepts. If the id before a place is gone, the place is found by its index.
 */
export function applyRuns(
  list: readonly string[],
  side: readonly Run[],
  stays: (id: string) => boolean,
): string[] {
  const placed = new Set(side.flatMap(run => run.ids));
  const open = new Map(side.map(run => [run.behind, run]));
  let result: string[] = [];
  const place = (behind: string | null) => {
    const run = open.get(behind);
    if (!run) return;
    open.delete(behind);
    for (const id of run.ids) result.push(id);
  };
  place(null);
  for (const id of list) {
    if (placed.has(id)) continue;
    if (stays(id)) result.push(id);
    place(id);
  }
  for (const { index, ids } of open.values())
    result = [...result.slice(0, index), ...ids, ...result.slice(index)];
  return result;
}

function runs(list: readonly string[], start: number, end: number, kept: ReadonlySet<string>): Run[] {
  const found: Run[] = [];
  let run: Run | null = null;
  for (let index = start; index < end; index++) {
    if (kept.has(list[index])) run = null;
    else if (run) run.ids.push(list[index]);
    else found.push((run = { behind: list[index - 1] ?? null, index, ids: [list[index]] }));
  }
  return found;
}

/** Returns the most ids that both lists contain in the same order. */
function commonOrder(before: readonly string[], after: readonly string[]): Set<string> {
  const places = new Map(before.map((id, index) => [id, index]));
  const shared = after.filter(id => places.has(id));
  const kept = longestIncreasingRun(shared.map(id => places.get(id)!));
  return new Set(shared.filter((_, index) => kept.has(index)));
}

/** Returns the positions of a longest strictly increasing subsequence. */
function longestIncreasingRun(values: readonly number[]): Set<number> {
  /** For each length, the position of the smallest value that ends a subsequence of that length. */
  const ends: number[] = [];
  const previous = values.map((value, position) => {
    let [low, high] = [0, ends.length];
    // Values usually rise, so try to extend the longest subsequence first.
    if (high && values[ends[high - 1]] < value) low = high;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (values[ends[middle]] < value) low = middle + 1;
      else high = middle;
    }
    ends[low] = position;
    return low ? ends[low - 1] : -1;
  });
  const positions = new Set<number>();
  for (let at = ends.at(-1) ?? -1; at >= 0; at = previous[at]) positions.add(at);
  return positions;
}
