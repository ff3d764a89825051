import type { DesignedWord, LookRules } from './look-rules';
import type { SharedWords } from './shared-words';
import { WORTH, WordPairs } from './word-pairs';
import type { WrittenWord } from './written-words';

/** Beyond so many pairs of words a comparison takes too long. In longer texts words stand for those about as far from the start. */
const MOST_PAIRS = 2_000_000;

const ROUNDING = 1e-9;

/** Which word of a design each word of a text stands for. */
export interface WordPlaces {
  places: readonly number[];
  /** How much more these are worth than the best ones by which some word would look otherwise. */
  lead(): number;
}

/** The places that are worth most, all in all. */
export function wordPlaces(
  design: readonly DesignedWord[],
  words: readonly WrittenWord[],
  rules: LookRules,
  shared: SharedWords,
): WordPlaces {
  const pairs = new WordPairs(design, words, rules, shared);
  const reach = Math.ceil(MOST_PAIRS / words.length / 2);
  const ways: Way[] = [];
  for (let word = 0; word < words.length; word++) {
    const middle = Math.round((word * design.length) / words.length);
    const range = { first: Math.max(0, middle - reach), end: Math.min(design.length, middle + reach) };
    ways.push(new Way(pairs, word, ways.at(-1) ?? null, range));
  }
  const last = ways.at(-1)!;
  const places: number[] = [];
  let place = last.end().place;
  for (const way of ways.toReversed()) {
    places.push(place);
    place = way.originOf(place);
  }
  places.reverse();
  const lead = () => {
    let other: Way | null = null;
    // Signs may look like the words on either side.
    for (const [word, way] of ways.entries())
      other = way.besides(other, words[word].type === 'sign' ? null : pairs.looks[places[word]]);
    return last.end().worth - other!.end().worth;
  };
  return { places, lead };
}

/** The best way to each place within a range for one word, given what the places of the word before it are worth. */
class Way {
  private readonly first: number;
  private readonly sums: Float64Array;
  private readonly origins: Int32Array;
  /** What speaks for another look to begin at each place, once it was asked for. */
  private readonly edges: Float64Array;
  private readonly pairs: WordPairs;
  private readonly word: number;
  private readonly before: Way | null;

  constructor(
    pairs: WordPairs,
    word: number,
    before: Way | null,
    { first, end }: { first: number; end: number },
  ) {
    this.pairs = pairs;
    this.word = word;
    this.before = before;
    this.first = first;
    this.origins = new Int32Array(end - first);
    this.edges = new Float64Array(end - first).fill(Number.NaN);
    this.sums = new Float64Array(end - first);
    if (before) this.comeFromBefore(end);
    else if (!first) this.sums[0] = WORTH.end;
    for (let i = first; i < end; i++) this.sums[i - first] += pairs.likeness(i, word);
  }

  originOf(place: number): number {
    return this.origins[place - this.first];
  }

  /** The place that is worth most at the end of a text; the last one of the design is worth more than others. */
  end(): { place: number; worth: number } {
    const last = this.pairs.looks.length - 1;
    let best = { place: this.first, worth: Number.NEGATIVE_INFINITY };
    for (let place = this.first; place < this.first + this.sums.length; place++) {
      const worth = this.worthOf(place) + (place === last ? WORTH.end : 0);
      if (worth > best.worth) best = { place, worth };
    }
    return best;
  }

  /** The best way for the same word that leaves the given looks: here, or `before` it. */
  besides(before: Way | null, look: number | null): Way {
    const { first, sums, pairs, word } = this;
    const way = new Way(pairs, word, before, { first, end: first + sums.length });
    for (let i = 0; i < sums.length; i++)
      if (look !== null && pairs.looks[first + i] !== look) way.sums[i] = sums[i];
      else if (!before) way.sums[i] = Number.NEGATIVE_INFINITY;
    return way;
  }

  private worthOf(place: number): number {
    return this.sums[place - this.first] ?? Number.NEGATIVE_INFINITY;
  }

  private comeFromBefore(end: number): void {
    const { first, pairs } = this;
    const { looks, lastLooks, lookCount, stays } = pairs;
    this.sums.fill(Number.NEGATIVE_INFINITY);
    const earlier = new Int32Array(lookCount).fill(-1);
    /** The best place within the phrase before, and so far within this one. */
    let last = -1;
    let current = -1;
    let edge = 0;
    for (let i = first; i < end; i++) {
      const isStart = i > 0 && lastLooks[i - 1] !== looks[i];
      if (isStart) {
        edge = this.edge(i);
        last = current;
        current = i;
      }
      if (last >= 0) this.come(i, last, WORTH.shorter + edge);
      if (i) this.come(i, i - 1, WORTH.next + (isStart ? edge : 0));
      this.come(i, i, stays[i]);
      this.comeFromBest(i, earlier, WORTH.leaveOut);
      if (i > first) this.pass(earlier, i - 1);
      if (current < 0 || this.before!.worthOf(i) > this.before!.worthOf(current)) current = i;
    }
    const later = new Int32Array(lookCount).fill(-1);
    for (let i = end - 1; i >= first; i--) {
      this.comeFromBest(i, later, WORTH.back);
      this.pass(later, i);
    }
  }

  private come(place: number, from: number, worth: number): void {
    const sum = this.before!.worthOf(from) + worth;
    // Where two ways are as good, the first phrase is the longer one: Juan Carlos Pérez.
    if (sum <= this.worthOf(place) + ROUNDING) return;
    this.sums[place - this.first] = sum;
    this.origins[place - this.first] = from;
  }

  /** `best` has the best place of each look, of those that were passed. */
  private comeFromBest(place: number, best: Int32Array, worth: number): void {
    const look = this.pairs.looks[place];
    for (let other = 0; other < best.length; other++) {
      if (best[other] < 0) continue;
      this.come(place, best[other], worth + (other === look ? 0 : WORTH.otherLook + this.edge(place)));
    }
  }

  private edge(place: number): number {
    const known = this.edges[place - this.first];
    return Number.isNaN(known) ? (this.edges[place - this.first] = this.pairs.edge(place, this.word)) : known;
  }

  private pass(best: Int32Array, place: number): void {
    const look = this.pairs.lastLooks[place];
    const { before } = this;
    if (best[look] < 0 || before!.worthOf(place) > before!.worthOf(best[look])) best[look] = place;
  }
}
