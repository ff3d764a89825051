import { isWithinDate } from './dates';
import { joinsPhrase, opensPhrase } from './little-words';
import type { WrittenWord } from './written-words';

type Numbers = Int32Array | Uint8Array;

const TYPES = ['sign', 'word', 'number'];
export const NUMBER = TYPES.indexOf('number');

/** What is asked of the words of a text, as numbers that are quickly compared. */
export class ComparedWords {
  readonly text: Numbers;
  readonly lower: Numbers;
  readonly kind: Numbers;
  readonly type: Numbers;
  /** 1 for Latin letters, 2 for others. */
  readonly script: Uint8Array;
  /** Japanese and Thai sentences don't show where their phrases begin and end. */
  readonly isFlowing: Numbers;
  /** As B12, and a capital by itself: either may stand for a number and for a word. */
  readonly isCode: Numbers;
  readonly isCapitals: Numbers;
  readonly mayBeUnit: Numbers;
  readonly isJoined: Numbers;
  readonly isInBrackets: Numbers;
  readonly isLower: Numbers;
  /** Small words but for those that stand in any phrase. */
  readonly isSmall: Numbers;
  readonly isOpening: Numbers;
  readonly isJoining: Numbers;
  /** How much each word belongs to what follows: most in Ida and Luc or d’Anne, less in at noon, and least what only looks like such a word. */
  readonly bonds: Numbers;
  /** How each word begins, by which tablet and tablets are alike. */
  readonly stem: Numbers;
  /** Whether the other text says it as often. */
  readonly isKept: Numbers;
  /** What both texts say as often, next behind each word and in front of it. */
  readonly behind: Int32Array;
  readonly before: Int32Array;

  constructor(
    words: readonly WrittenWord[],
    here: WordCounts,
    there: WordCounts,
    idOf: (text: string) => number,
  ) {
    const flags = (test: (word: WrittenWord) => boolean) => Uint8Array.from(words, word => +test(word));
    const ids = words.map(({ text }) => text.toLowerCase());
    this.text = Int32Array.from(words, ({ text }) => idOf(text));
    this.lower = Int32Array.from(ids, idOf);
    this.kind = Int32Array.from(words, ({ kind }) => idOf(`kind ${kind}`));
    this.type = Uint8Array.from(words, ({ type }) => TYPES.indexOf(type));
    this.script = Uint8Array.from(words, ({ type, text }) =>
      type !== 'word' ? 0 : /\p{Script=Latin}/u.test(text) ? 1 : 2,
    );
    this.isFlowing = flags(({ text }) => /[\p{Script=Hiragana}\p{Script=Thai}]/u.test(text));
    this.isCode = flags(
      ({ kind, text, isJoined }) =>
        kind === 'code' || (kind === 'capitals' && text.length === 1 && !isJoined),
    );
    this.isCapitals = flags(({ kind }) => kind === 'capitals');
    this.mayBeUnit = Uint8Array.from(
      words,
      ({ kind }, i) => +(/^(small|capitals?|%|°)$/.test(kind) && words[i - 1]?.kind !== 'currency'),
    );
    this.isJoined = flags(({ isJoined }) => isJoined);
    let isOpen = false;
    this.isInBrackets = flags(({ text }) => {
      if (/^[([（]$/.test(text)) isOpen = true;
      const isWithin = isOpen;
      if (/^[)\]）]$/.test(text)) isOpen = false;
      return isWithin;
    });
    this.isLower = flags(({ kind }) => kind === 'small');
    this.isSmall = flags(({ kind, text }) => kind === 'small' && !opensPhrase(text) && !joinsPhrase(text));
    this.isOpening = flags(({ text }) => opensPhrase(text));
    this.isJoining = flags(({ text }) => joinsPhrase(text));
    this.bonds = Uint8Array.from(words, ({ text }, i) => {
      if (joinsPhrase(text) || isWithinDate(words, i) || /\p{L}['’]$/u.test(text)) return 3;
      if (opensPhrase(text)) return /\s/.test(text) ? 0 : 2;
      return +(/^\p{Ll}{1,2}$/u.test(text) && words[i - 1]?.type !== 'number');
    });
    this.stem = Int32Array.from(ids, id =>
      idOf(`stem ${id.slice(0, Math.max(3, Math.min(5, id.length - 2)))}`),
    );
    this.isKept = Uint8Array.from(
      words,
      ({ type }, i) => +(type !== 'sign' && (there.get(ids[i]) ?? 0) >= here.get(ids[i])!),
    );
    const isAnchor = ids.map(id => id !== '.' && here.get(id) === there.get(id));
    this.behind = new Int32Array(words.length);
    this.before = new Int32Array(words.length);
    for (let i = 0, last = -1; i < ids.length; i++) {
      this.behind[i] = last;
      if (isAnchor[i]) last = this.lower[i];
    }
    for (let i = ids.length - 1, next = -1; i >= 0; i--) {
      this.before[i] = next;
      if (isAnchor[i]) next = this.lower[i];
    }
  }
}

type WordCounts = ReadonlyMap<string, number>;

/** How often a text says each word. */
export function countWords(words: readonly WrittenWord[]): WordCounts {
  const counts = new Map<string, number>();
  for (const { text } of words) {
    const word = text.toLowerCase();
    counts.set(word, 1 + (counts.get(word) ?? 0));
  }
  return counts;
}
