import { commonEnds } from '../../../base/common-ends';
import type { TextNode } from '../../../core/document/node';
import type { TextRun } from '../../../core/document/text-types';
import { normalizeParas } from './paragraphs';
import { normalizeRuns, replaceText, type TextPatch } from './restyle-text';
import { sharesOf, standIns } from './stand-ins';
import { effectiveRuns } from './styled-ranges';
import { type WrittenWord, writtenWords } from './written-words';

/**
 * The patch that has a text say something else in its own look. What it said is the pattern: each line looks like the one that shares
 * its words, else like the one whose place it takes, in it each cell between tabs, and in a cell each word, which stands for the same
 * one, else for one that is written alike. Further lines, cells and words look like the last ones.
 */
export function rewordText(node: TextNode, text: string): TextPatch {
  const { text: old, paras } = node;
  if (!old || !text || !(node.runs || paras)) return replaceText(node, 0, old.length, text);
  const { lines, places } = new Pattern(node).match(text);
  const looks = effectiveRuns(node).flatMap(run => new Array<TextRun>(run.len).fill({ ...run, len: 1 }));
  const runs = places.map((place, i) => {
    const { altGlyph: _, ...look } = looks[place];
    // A glyph was chosen for one letter only.
    return old[place] === text[i] ? looks[place] : look;
  });
  return {
    text,
    runs: node.runs && normalizeRuns(runs, node),
    paras: normalizeParas(paras && lines.map(line => paras[line] ?? null), node, lines.length),
  };
}

/** How alike two lines are that have the same words, and two words that can stand for each other. */
const LIKENESS = { line: 20, kinds: 2, same: 13, kind: 9, word: 7, letter: 6.5 };

/** Further lines and words rather don't stand for special ones, and a name rather isn't left in its middle. */
const SKIPPING = { special: -1, other: -0.8 };

const WORDS = new Set(['capitals', 'letter', 'capital', 'small', 'letters', 'currency']);
/** Languages without capitals, and signs for what is written in them elsewhere, as € for CHF. */
const WITHOUT_CASE = new Set(['letters', 'currency']);
const isWord = ({ kind }: WrittenWord): boolean => WORDS.has(kind);
const hasCase = ({ kind }: WrittenWord): boolean => !WITHOUT_CASE.has(kind);
const scriptOf = (word: WrittenWord): string =>
  hasCase(word) ? (/\p{Script=Latin}/u.test(word.text) ? 'Latin' : 'other') : 'without case';
const isNumber = ({ kind }: WrittenWord): boolean => kind === 'number' || kind === 'index';

/** What is written like this looks the same wherever it stands: allergens in capitals, the indices of formulas. */
const isMark = ({ kind }: WrittenWord): boolean => kind === 'capitals' || kind === 'index';

/** Whether a word stands behind a hyphen. */
const isJoined = (words: readonly WrittenWord[], index: number): boolean =>
  words[index - 1]?.kind === 'hyphen';

const endOf = ({ start, text }: WrittenWord): number => start + text.length;
const lastLetter = (word: WrittenWord): number => Math.max(word.start, endOf(word) - 1);

class Pattern {
  private readonly text: string;
  /** What the run of each letter says. */
  private readonly looks: readonly string[];
  private readonly lines: readonly WrittenWord[][][];
  private readonly words: readonly WrittenWord[];
  /** The kinds of marks that it has. */
  private readonly marks: ReadonlySet<string>;

  constructor(node: TextNode) {
    this.text = node.text;
    this.looks = effectiveRuns(node).flatMap(({ len, ...look }) => new Array(len).fill(JSON.stringify(look)));
    this.lines = writtenWords(node.text);
    this.words = this.lines.flat(2);
    this.marks = new Set(this.words.filter(isMark).map(({ kind }) => kind));
  }

  /** Which line each line of another text stands for, and which letter each of its letters looks like. */
  match(text: string): { lines: number[]; places: number[] } {
    const now = writtenWords(text);
    const lines = this.matchLines(now);
    const places = new Array<number>(text.length).fill(-1);
    for (const [i, cells] of now.entries())
      for (const [j, words] of cells.entries()) {
        const line = this.lines[lines[i]];
        const cell = line[Math.min(j, line.length - 1)];
        // Marks may look otherwise than all that stands here.
        const isNew = ({ kind }: WrittenWord) =>
          this.marks.has(kind) && !cell.some(each => each.kind === kind);
        const isMarked = words.some(isNew) && cell.some(({ start }) => this.isPlain(start));
        this.matchWords(isMarked ? this.words : cell, words, places);
      }
    this.matchSpaces(text, places);
    return { lines, places };
  }

  private isSame(a: number, b: number): boolean {
    return this.looks[a] === this.looks[b];
  }

  private isPlain(place: number): boolean {
    return this.looks[place] === '{}';
  }

  /** Lines are alike that share words, such as a holiday's, of which rare ones tell more than a weekday; else those written alike. */
  private matchLines(now: readonly WrittenWord[][][]): number[] {
    const [before, after] = [this.lines, now].map(lines =>
      lines.map(cells => ({
        words: cells.flatMap((cell, k) => cell.filter(isWord).map(({ text }) => `${k} ${text}`)),
        kinds: cells.flatMap(cell => cell.map(({ kind }) => kind)),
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
      LIKENESS.line * shareOfWords(i, j) + LIKENESS.kinds * shareOfKinds(i, j);
    const skipping = (_: number, to: number) =>
      this.isPlain(this.lines[to][0][0].start) ? 0 : SKIPPING.special;
    return standIns([before.length, after.length], likeness, skipping);
  }

  private matchWords(pattern: readonly WrittenWord[], words: readonly WrittenWord[], places: number[]): void {
    const fill = (word: WrittenWord, place: number) => places.fill(place, word.start, endOf(word));
    const [{ start }] = pattern;
    if (pattern.every(each => this.isSame(each.start, start) && this.isSame(lastLetter(each), start))) {
      for (const word of words) fill(word, start);
      return;
    }
    const size = [pattern.length, words.length] as const;
    const skipping = (from: number, to: number) => {
      const [a, b] = [pattern[from].start, pattern[to].start];
      return (this.isPlain(b) ? 0 : SKIPPING.special) + (this.isSame(a, b) ? 0 : SKIPPING.other);
    };
    const standing = standIns(size, this.likenessOf(pattern, words), skipping);
    for (const [j, i] of standing.entries()) if (i >= 0) matchLetters(pattern[i], words[j], places);
    const plain = pattern.find(each => this.isPlain(each.start))?.start ?? start;
    for (const [j, word] of words.entries()) {
      if (standing[j] >= 0) continue;
      const between =
        isMark(word) || word.kind === 'hyphen' || isJoined(words, j)
          ? null
          : this.placeBetween(pattern, standing, j);
      // Further allergens and commas look like the last one.
      const like = pattern.findLast(each => each.kind === word.kind && (isMark(word) || !isWord(word)));
      fill(word, between ?? like?.start ?? placeBeside(words, j, places) ?? plain);
    }
  }

  private likenessOf(pattern: readonly WrittenWord[], words: readonly WrittenWord[]) {
    const [old, now] = [pattern, words].map(countWords);
    const isBilingual = [pattern, words].every(each => new Set(each.filter(isWord).map(scriptOf)).size > 1);
    return (i: number, j: number): number | null => {
      const [a, b] = [pattern[i], words[j]];
      const areWords = isWord(a) && isWord(b);
      // Signs in two scripts say all in both.
      if (isBilingual && areWords && scriptOf(a) !== scriptOf(b)) return null;
      // Jean-Luc is one name.
      if (isJoined(words, j) && !isJoined(pattern, i)) return null;
      const isAlike = a.kind === b.kind;
      // Marks stand for marks, but for what has no capitals.
      const isMarked = ({ kind }: WrittenWord) =>
        !isAlike && this.marks.has(kind) && hasCase(a) && hasCase(b);
      if (isMarked(b)) return null;
      if (areWords && a.text.toLowerCase() === b.text.toLowerCase()) return LIKENESS.same;
      if (isMarked(a) || !(areWords || isAlike)) return null;
      // A word that both say as often stands for itself.
      if (areWords && (isKept(a, old, now) || isKept(b, now, old))) return null;
      if (isAlike) return LIKENESS.kind;
      return a.kind === 'letter' || b.kind === 'letter' ? LIKENESS.letter : LIKENESS.word;
    };
  }

  /**
   * What stands for no word looks like those whose place it takes, between the words around it that stand for one; like these where
   * it takes no place. Null where they look different.
   */
  private placeBetween(
    pattern: readonly WrittenWord[],
    standing: readonly number[],
    index: number,
  ): number | null {
    const isKnown = (i: number) => i >= 0;
    const last = standing.slice(0, index).findLast(isKnown) ?? -1;
    const next = standing.slice(index).find(isKnown) ?? pattern.length;
    const replaced = pattern.slice(last + 1, next);
    const around = replaced.length ? replaced : [pattern[last], pattern[next]];
    const [first, ...others] = around.filter(each => each && !isMark(each));
    return first && others.every(({ start }) => this.isSame(start, first.start)) ? first.start : null;
  }

  /** Spaces, tabs and line feeds look like the letters around them, else like those in their place; new lines end as they go on. */
  private matchSpaces(text: string, places: number[]): void {
    const isSpace = (place: number) => /\s/.test(this.text[place] ?? '');
    for (let from = 0, to = 0; from < places.length; from = to) {
      to = from + 1;
      if (places[from] >= 0) continue;
      while (places[to] < 0) to++;
      const before = places[from - 1] ?? places[to] ?? 0;
      const after = places[to] ?? before;
      const between =
        [after - 1, before + 1].find(isSpace) ??
        (this.isPlain(after) && text[from] !== '\n' ? after : before);
      places.fill(this.isSame(before, after) ? before : between, from, to);
    }
  }
}

type WordCounts = ReadonlyMap<string, number>;

function countWords(words: readonly WrittenWord[]): WordCounts {
  const counts = new Map<string, number>();
  for (const { text } of words) counts.set(text, 1 + (counts.get(text) ?? 0));
  return counts;
}

const isKept = ({ text }: WrittenWord, here: WordCounts, there: WordCounts): boolean =>
  (there.get(text) ?? 0) >= here.get(text)!;

/** A word that stands for none looks like what it is joined to. */
function placeBeside(words: readonly WrittenWord[], index: number, places: readonly number[]): number | null {
  const isKnown = (word: WrittenWord | undefined) => word && !isMark(word) && places[word.start] >= 0;
  const [last, word, next] = [words[index - 1], words[index], words[index + 1]];
  if (last && endOf(last) === word.start) return isKnown(last) ? places[lastLetter(last)] : null;
  return isKnown(next) && next.start === endOf(word) ? places[next.start] : null;
}

/**
 * Letters that stay look as before. Others look like those in their place; in what has become longer, numbers and the second half
 * of words are counted from the end, where a reference may stand.
 */
function matchLetters(like: WrittenWord, word: WrittenWord, places: number[]): void {
  const [old, now] = [like.text, word.text];
  const [start, end] = commonEnds(old, now);
  const more = now.length - old.length;
  for (let i = 0; i < now.length; i++) {
    const shift = isNumber(word) || i >= now.length / 2 ? Math.max(0, more) : 0;
    const changed = Math.max(0, Math.min(Math.max(start, i - shift), old.length - end - 1));
    places[word.start + i] = like.start + (i < start ? i : i >= now.length - end ? i - more : changed);
  }
}
