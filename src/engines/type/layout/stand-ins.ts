/** What it is worth to go on with the next entry, and to begin with the first; and to go back. */
const WORTH = { next: 2, first: 6, back: -12 };

/** Beyond so many pairs of entries a comparison takes too long. */
const MOST_PAIRS = 4_000_000;

/**
 * Which entry of a pattern each entry of a list stands for, by their places; -1 for those whose likeness is null. They are as alike
 * as can be, and in the order of the pattern: back goes only what has its like there. Where a list is longer, the further ones stand
 * for a late entry rather than for an early one. `skipping` says what it is worth to stay at an entry or leave out others up to it.
 */
export function standIns(
  [pattern, list]: readonly [number, number],
  likeness: (inPattern: number, inList: number) => number | null,
  skipping: (from: number, to: number) => number,
): number[] {
  if (pattern * list > MOST_PAIRS) return Array.from({ length: list }, (_, j) => Math.min(j, pattern - 1));
  const origins: Int32Array[] = [];
  let sums = new Float64Array(pattern);
  for (let j = 0; j < list; j++) {
    const [before, from] = [sums, new Int32Array(pattern)];
    origins.push(from);
    sums = new Float64Array(pattern);
    /** The best place from each one on. */
    const later = new Int32Array(pattern + 1).fill(-1);
    for (let i = pattern - 1; i > 0; i--) later[i] = before[i] < before[later[i + 1]] ? later[i + 1] : i;
    for (let i = 0, earlier = 0; i < pattern; i++) {
      let sum = j ? Number.NEGATIVE_INFINITY : i ? 0 : WORTH.first;
      const come = (place: number, worth: number): void => {
        if (j && place >= 0 && before[place] + worth > sum) [sum, from[i]] = [before[place] + worth, place];
      };
      come(i, skipping(i, i));
      come(i - 1, WORTH.next);
      come(earlier, skipping(earlier, i));
      come(later[i + 1], WORTH.back);
      sums[i] = sum + (likeness(i, j) ?? 0);
      if (before[i] > before[earlier]) earlier = i;
    }
  }
  sums[pattern - 1] += WORTH.next;
  let place = sums.indexOf(sums.reduce((a, b) => Math.max(a, b)));
  const places = new Array<number>(list);
  for (let j = list - 1; j >= 0; j--) {
    places[j] = likeness(place, j) === null ? -1 : place;
    place = origins[j][place];
  }
  return places;
}

/** Answers for an entry of each list how much of what the two hold is in both; what one holds twice has to be there twice. */
export function sharesOf<T>(
  pattern: readonly T[],
  list: readonly T[],
  partsOf: (entry: T) => readonly string[],
  worthOf = (_: string) => 1,
): (inPattern: number, inList: number) => number {
  const [before, after] = [pattern, list].map(entries =>
    entries.map(entry => {
      const parts = new Map<string, number>();
      const counts = new Map<string, number>();
      for (const part of partsOf(entry)) {
        const count = counts.get(part) ?? 0;
        counts.set(part, count + 1);
        parts.set(`${count} ${part}`, worthOf(part));
      }
      return { parts, worth: [...parts.values()].reduce((sum, worth) => sum + worth, 0) };
    }),
  );
  return (i, j) => {
    const [a, b] = [before[i], after[j]];
    let shared = 0;
    for (const [part, worth] of b.parts) if (a.parts.has(part)) shared += worth;
    return shared && shared / (a.worth + b.worth - shared);
  };
}
