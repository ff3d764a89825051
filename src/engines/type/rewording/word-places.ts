import type { DesignedWord, LookRules } from './look-rules';
import { WORTH, WordPairs } from './word-pairs';
import type { WrittenWord } from './written-words';

/** Beyond so many pairs of words a comparison takes too long. In longer texts words stand for those about as far from the start. */
const MOST_PAIRS = 2_000_000;

const ROUNDING = 1e-9;

/** Which word of a design each word of a text stands for: the places that are worth most, all in all. */
export function wordPlaces(
  design: readonly DesignedWord[],
  words: readonly WrittenWord[],
  rules: LookRules,
): number[] {
  const pairs = new WordPairs(design, words, rules);
  const reach = Math.ceil(MOST_PAIRS / words.length / 2);
  let sums = Float64Array.from(design, (_, i) => pairs.likeness(i, 0) + (i ? 0 : WORTH.end));
  const ways: Way[] = [];
  for (let word = 1; word < words.length; word++) {
    const middle = Math.round((word * design.length) / words.length);
    const range = { first: Math.max(0, middle - reach), end: Math.min(design.length, middle + reach) };
    const way = new Way(pairs, word, sums, range);
    ways.push(way);
    sums = way.sums;
  }
  sums[design.length - 1] += WORTH.end;
  let place = sums.indexOf(sums.reduce((a, b) => Math.max(a, b)));
  const places = [place];
  for (const way of ways.reverse()) places.push((place = way.originOf(place)));
  return places.reverse();
}

/** The best way to each place for one more word, given what the places of the word before it are worth. */
class Way {
  readonly sums: Float64Array<ArrayBuffer>;
  private readonly origins: Int32Array;
  private readonly first: number;

  private readonly pairs: WordPairs;
  private readonly word: number;
  private readonly before: Float64Array;

  constructor(
    pairs: WordPairs,
    word: number,
    before: Float64Array,
    { first, end }: { first: number; end: number },
  ) {
    this.pairs = pairs;
    this.word = word;
    this.before = before;
    this.first = first;
    this.origins = new Int32Array(end - first);
    this.sums = new Float64Array(before.length).fill(Number.NEGATIVE_INFINITY);
    const { looks, lastLooks, lookCount } = pairs;
    const earlier = new Int32Array(lookCount).fill(-1);
    for (let i = first; i < end; i++) {
      if (i) this.come(i, i - 1, WORTH.next + (lastLooks[i - 1] === looks[i] ? 0 : pairs.edge(i, word)));
      this.come(i, i, WORTH.stay);
      this.comeFromBest(i, earlier, WORTH.leaveOut);
      if (i > first) this.pass(earlier, i - 1);
    }
    const later = new Int32Array(lookCount).fill(-1);
    for (let i = end - 1; i >= first; i--) {
      this.comeFromBest(i, later, WORTH.back);
      this.pass(later, i);
      this.sums[i] += pairs.likeness(i, word);
    }
  }

  originOf(place: number): number {
    return this.origins[place - this.first];
  }

  private come(place: number, from: number, worth: number): void {
    const sum = this.before[from] + worth;
    // Where two ways are as good, the first phrase is the longer one: Juan Carlos Pérez.
    if (sum <= this.sums[place] + ROUNDING) return;
    this.sums[place] = sum;
    this.origins[place - this.first] = from;
  }

  /** `best` has the best place of each look, of those that were passed. */
  private comeFromBest(place: number, best: Int32Array, worth: number): void {
    const look = this.pairs.looks[place];
    let edge: number | undefined;
    for (let other = 0; other < best.length; other++) {
      if (best[other] < 0) continue;
      if (other !== look) edge ??= WORTH.otherLook + this.pairs.edge(place, this.word);
      this.come(place, best[other], worth + (other === look ? 0 : edge!));
    }
  }

  private pass(best: Int32Array, place: number): void {
    const look = this.pairs.lastLooks[place];
    if (best[look] < 0 || this.before[place] > this.before[best[look]]) best[look] = place;
  }
}
