/** What it is worth to go on with the next line, and to begin with the first; and to go back. */
const WORTH = { next: 2, first: 6, back: -6 };

/** Beyond so many pairs of lines a comparison takes too long. */
const MOST_PAIRS = 4_000_000;

/**
 * Which line of a design each line of a text stands for. They are as alike as can be, and in the order of the design: back goes only
 * what has its like there. In a longer text, further lines stand for a late one rather than for an early one, or for those from
 * `again` on, where the design repeats itself. `special` is what it costs to stand for each line without need.
 */
export function linePlaces(
  [design, text]: readonly [number, number],
  likeness: (inDesign: number, inText: number) => number,
  special: readonly number[],
  again: number | null,
): number[] {
  if (design * text > MOST_PAIRS) return Array.from({ length: text }, (_, j) => Math.min(j, design - 1));
  const origins: Int32Array[] = [];
  let sums = new Float64Array(design);
  for (let j = 0; j < text; j++) {
    const [before, from] = [sums, new Int32Array(design)];
    origins.push(from);
    sums = new Float64Array(design);
    /** The best place from each one on. */
    const later = new Int32Array(design + 1).fill(-1);
    for (let i = design - 1; i > 0; i--) later[i] = before[i] < before[later[i + 1]] ? later[i + 1] : i;
    for (let i = 0, earlier = 0; i < design; i++) {
      let sum = j ? Number.NEGATIVE_INFINITY : i ? 0 : WORTH.first;
      const come = (place: number, worth: number): void => {
        if (j && place >= 0 && before[place] + worth > sum) [sum, from[i]] = [before[place] + worth, place];
      };
      come(i, -special[i]);
      come(i - 1, WORTH.next);
      come(earlier, -special[i]);
      come(later[i + 1], WORTH.back);
      if (i === again) come(design - 1, WORTH.next);
      sums[i] = sum + likeness(i, j);
      if (before[i] > before[earlier]) earlier = i;
    }
  }
  sums[design - 1] += WORTH.next;
  let place = sums.indexOf(sums.reduce((a, b) => Math.max(a, b)));
  const places = new Array<number>(text);
  for (let j = text - 1; j >= 0; j--) {
    places[j] = place;
    place = origins[j][place];
  }
  return places;
}

/**
 * Where the last repetition begins in what repeats its looks, as a list with each number in bold does: whatever is longer goes on
 * from there. Null where nothing is repeated.
 */
export function lastRepetition(looks: readonly (number | string)[]): number | null {
  const starts = looks.flatMap((look, i) => (look === looks[i - 1] ? [] : i));
  const ofRuns = starts.map(start => looks[start]);
  for (let size = 2; 2 * size <= ofRuns.length; size++)
    if (ofRuns.slice(-size).every((look, i) => look === ofRuns.at(i - 2 * size))) return starts.at(-size)!;
  return null;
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
