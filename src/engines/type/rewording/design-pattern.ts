import { commonEnds } from '../../../base/common-ends';
import type { TextNode } from '../../../core/document/node';
import { effectiveRuns } from '../layout/styled-ranges';
import { allergenIn } from './allergens';
import { partsOfLabelled } from './labels';
import { lastRepetition, linePlaces, sharesOf } from './line-places';
import { type DesignedWord, LookRules } from './look-rules';
import { type SharedWords, sharedWords } from './shared-words';
import { partedJoints, wholeWords } from './whole-words';
import { type WordPlaces, wordPlaces } from './word-places';
import { BREAK, paragraphsOfLines, type WrittenWord, writtenWords } from './written-words';

/** How alike two lines are that have the same words, those that are written alike, and those with as many cells; and in texts of as many lines those in the same place. */
const LIKENESS = { words: 20, kinds: 2, cells: 6, place: 1 };

/** Texts from other programs have words whose letters are a little further apart than those of the next one. */
const LEAST_TRACKING = 20;

const endOf = ({ start, text }: WrittenWord): number => start + text.length;

/** A designed text, by whose looks another one is set. */
export class DesignPattern {
  private readonly text: string;
  /** What the run of each letter says, but for what is its own. */
  private readonly looks: readonly number[];
  /** Whether letters have glyphs or kerning of their own, which they keep within their words. */
  private hasOwnLetters = false;
  /** The look that others are set off from, however the text was made. */
  private readonly plain: number;
  /** Where looks change within words. */
  private readonly parted: ReadonlySet<string>;
  private readonly lines: readonly DesignedWord[][][];
  private readonly rules: LookRules;
  /** A word of which only the allergen is set off. */
  private readonly compound: DesignedWord | undefined;
  /** What the paragraph of each line says, and what most of them do; the last ones count more than headings. */
  private readonly paras: readonly string[];
  private readonly plainPara: string;

  constructor(node: TextNode) {
    this.text = node.text;
    const ids = new Map<string, number>();
    const usual = node.char?.tracking ?? 0;
    /** By looks, how many letters have them; bold, large, italic and colored ones count less, since these are rather set off. */
    const weights: number[] = [];
    this.looks = effectiveRuns(node).flatMap(({ len, altGlyph, kerning, ...look }) => {
      if (altGlyph || kerning) this.hasOwnLetters = true;
      const { tracking = usual, ...others } = look;
      const key = JSON.stringify(Math.abs(tracking - usual) < LEAST_TRACKING ? others : look);
      const id = ids.get(key) ?? ids.size;
      ids.set(key, id);
      const { fontWeight = 400, fontSize = 12, fontStyle } = { ...node.char, ...look };
      const marks = +(fontStyle === 'italic') + +!!look.fill;
      weights[id] = (weights[id] ?? 0) + len / (fontWeight ** 2 * fontSize * 2 ** marks);
      return new Array<number>(len).fill(id);
    });
    this.plain = weights.indexOf(Math.max(...weights));
    const cells = writtenWords(node.text);
    const isParted = (before: WrittenWord, { start }: WrittenWord) =>
      this.looks[endOf(before) - 1] !== this.looks[start];
    this.parted = new Set(cells.flat().flatMap(cell => partedJoints(cell, isParted)));
    this.lines = this.wordsOf(node.text).map(line =>
      line.map(cell =>
        cell.map(word => ({
          ...word,
          look: this.looks[word.start],
          lastLook: this.looks[Math.max(word.start, endOf(word) - 1)],
        })),
      ),
    );
    this.compound = this.lines.flat(2).find(word => isCompound(word) && word.look !== word.lastLook);
    this.paras = paragraphsOfLines(node.text).map(i => JSON.stringify(node.paras?.[i] ?? null));
    const counts = new Map<string, number>();
    for (const para of this.paras) counts.set(para, 1 + (counts.get(para) ?? 0));
    this.plainPara = [...this.paras].reverse().reduce((a, b) => (counts.get(b)! > counts.get(a)! ? b : a));
    this.rules = new LookRules(this.lines.flat(2), this.plain);
  }

  private wordsOf(text: string): WrittenWord[][][] {
    return writtenWords(text).map(line => line.map(cell => wholeWords(text, cell, this.parted)));
  }

  /**
   * Which line each line of another text stands for, and which letter each of its letters looks like. By what `others` say in the
   * same place labels and the like are known. `lead` says how much more these looks are worth than any others: little for a guess.
   */
  match(text: string, others: readonly string[]): { lines: number[]; places: number[]; lead(): number } {
    const now = this.wordsOf(text);
    const lines = this.matchLines(now);
    const places = new Array<number>(text.length).fill(-1);
    const shared = sharedWords(others);
    const found: WordPlaces[] = [];
    for (const [i, cells] of now.entries())
      for (const [j, words] of cells.entries()) {
        const line = this.lines[lines[i]];
        const cell = line[Math.min(j, line.length - 1)];
        // Allergens and the like say by themselves how they look.
        const isTold = words.some(word => this.rules.exampleOf(word));
        const parts = isTold ? [[cell, words] as const] : partsOfLabelled(cell, words, shared, this.plain);
        for (const [like, part] of parts) found.push(...this.matchWords(like, part, shared, places));
      }
    this.matchSpaces(text, places);
    return { lines, places, lead: () => Math.min(...found.map(each => each.lead())) };
  }

  private isPlain(place: number): boolean {
    return this.looks[place] === this.plain;
  }

  /** Lines are alike that share words, such as a holiday's, of which rare ones tell more than a weekday; else those written alike. */
  private matchLines(now: readonly WrittenWord[][][]): number[] {
    const [before, after] = [this.lines, now].map(lines =>
      lines.map(cells => ({
        words: cells.flatMap((cell, k) =>
          cell.filter(({ type }) => type === 'word').map(({ text }) => `${k} ${text}`),
        ),
        kinds: cells.flatMap(cell => [`first ${cell[0].kind}`, ...cell.map(({ kind }) => kind)]),
      })),
    );
    const counts = new Map<string, number>();
    for (const { words } of before)
      for (const word of new Set(words)) counts.set(word, 1 + (counts.get(word) ?? 0));
    const shareOfWords = sharesOf(
      before,
      after,
      ({ words }) => words,
      word => 1 / (counts.get(word) ?? 1),
    );
    const shareOfKinds = sharesOf(before, after, ({ kinds }) => kinds);
    const likeness = (i: number, j: number) =>
      LIKENESS.words * shareOfWords(i, j) +
      LIKENESS.kinds * shareOfKinds(i, j) +
      (this.lines[i].length === now[j].length ? LIKENESS.cells : 0) +
      (i === j && this.lines.length === now.length ? LIKENESS.place : 0);
    const looks = this.lines.map(cells => cells.flat().map(({ look }) => look));
    const changes = looks.map((line, i) =>
      [this.paras[i], ...line.filter((look, k) => look !== line[k - 1])].join(),
    );
    const special = looks.map(([first], i) => +(first !== this.plain || this.paras[i] !== this.plainPara));
    return linePlaces([before.length, after.length], likeness, special, lastRepetition(changes));
  }

  private matchWords(
    cell: readonly DesignedWord[],
    words: readonly WrittenWord[],
    shared: SharedWords,
    places: number[],
  ): WordPlaces[] {
    const [{ look, start }] = cell;
    const isOne = cell.every(each => each.look === look && each.lastLook === look);
    const found = isOne && !this.hasOwnLetters ? [] : [wordPlaces(cell, words, this.rules, shared)];
    const [standing] = found;
    for (const [j, word] of words.entries()) {
      if (this.compound && word.isAllergen) {
        matchAllergen(this.compound, word, places);
        continue;
      }
      const like = cell[standing?.places[j] ?? 0];
      // Marks that this cell lacks look as elsewhere, unless all of it is set off.
      const own = isOne && !this.isPlain(start) ? undefined : this.rules.exampleOf(word);
      if (own && own.look !== like.look) places.fill(own.start, word.start, endOf(word));
      else if (!standing) places.fill(start, word.start, endOf(word));
      else matchLetters(like, word, places);
    }
    return found;
  }

  /** Spaces, tabs and line feeds look like the letters around them, else like those in their place; new lines end as they go on. */
  private matchSpaces(text: string, places: number[]): void {
    /** Whether a space parts two looks. */
    const isEdge = (place: number) =>
      /\s/.test(this.text[place] ?? '') && this.looks[place - 1] !== this.looks[place + 1];
    /** Where the look of each letter begins and ends. */
    const [starts, ends] = [new Int32Array(this.looks.length), new Int32Array(this.looks.length)];
    this.looks.forEach((look, i) => {
      starts[i] = i && look === this.looks[i - 1] ? starts[i - 1] : i;
      ends[starts[i]] = i + 1;
    });
    for (let from = 0, to = 0; from < places.length; from = to) {
      to = from + 1;
      if (places[from] >= 0) continue;
      while (places[to] < 0) to++;
      const before = places[from - 1] ?? places[to] ?? 0;
      const after = places[to] ?? before;
      if (this.looks[before] === this.looks[after]) {
        places.fill(before, from, to);
        continue;
      }
      const [start, end] = [starts[after], ends[starts[before]]];
      const between =
        [after - 1, start, start - 1, before + 1, end - 1, end].find(isEdge) ??
        (this.isPlain(after) && !BREAK.test(text[from]) ? after : before);
      places.fill(between, from, to);
    }
  }
}

/** Whether a word names an allergen and more, as Weizenmehl does. */
const isCompound = ({ isAllergen, text }: WrittenWord): boolean =>
  isAllergen && allergenIn(text) < text.length;

/** Sets an allergen off, and what is joined to it not. */
function matchAllergen(like: WrittenWord, word: WrittenWord, places: number[]): void {
  const [before, now] = [like, word].map(({ start, text }) => start + allergenIn(text));
  places.fill(like.start, word.start, now);
  places.fill(before, now, endOf(word));
}

/**
 * Letters that stay look as before. Others look like those in their place; numbers are counted from the end, where cents
 * are, and so is the second half of longer words, where a reference may stand.
 */
function matchLetters(like: WrittenWord, word: WrittenWord, places: number[]): void {
  const [old, now] = [like.text, word.text];
  const [start, end] = commonEnds(old, now);
  const more = now.length - old.length;
  for (let i = 0; i < now.length; i++) {
    const shift = word.type === 'number' ? more : i >= now.length / 2 ? Math.max(0, more) : 0;
    const changed = Math.max(0, Math.min(Math.max(start, i - shift), old.length - end - 1));
    places[word.start + i] = like.start + (i < start ? i : i >= now.length - end ? i - more : changed);
  }
}
