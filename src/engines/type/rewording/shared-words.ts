import type { DesignedWord } from './look-rules';
import type { WrittenWord } from './written-words';

/** Of how many texts at least it is known what they share. */
const FEWEST_TEXTS = 3;

const WORDS = /[\p{L}\p{M}\p{N}]+/gu;

const known = new WeakMap<readonly string[], SharedWords>();

/** What texts share that take the same place. It is found once for each list. */
export function sharedWords(texts: readonly string[]): SharedWords {
  const shared = known.get(texts) ?? new SharedWords(texts);
  known.set(texts, shared);
  return shared;
}

/** What the texts that take the same place share, as those of a column of a table do. */
export class SharedWords {
  private readonly counts = new Map<string, number>();
  /** By words, what stands in front of them. */
  private readonly before = new Map<string, Set<string>>();
  private readonly textCount: number;

  constructor(texts: readonly string[]) {
    const different = new Set(texts.filter(Boolean));
    this.textCount = different.size;
    if (this.textCount < FEWEST_TEXTS) return;
    for (const text of different) {
      const words = text.match(WORDS) ?? [];
      for (const word of new Set(words)) this.counts.set(word, 1 + (this.counts.get(word) ?? 0));
      for (const [i, word] of words.entries()) {
        if (!i) continue;
        const known = this.before.get(word);
        if (known) known.add(words[i - 1]);
        else this.before.set(word, new Set([words[i - 1]]));
      }
    }
  }

  /** Whether most of the texts say a word: it is one of the frame that they fill. */
  isFrame({ type, text }: WrittenWord): boolean {
    if (type !== 'word') return false;
    const isCommon = (word: string) => 2 * (this.counts.get(word) ?? 0) > this.textCount;
    return !!text.match(WORDS)?.every(isCommon);
  }

  /** Whether a word stands behind several others, as Reserva behind the names of wines: these end there. */
  follows({ text }: WrittenWord): boolean {
    const [word] = text.match(WORDS) ?? [];
    return word !== undefined && (this.before.get(word)?.size ?? 0) > 1;
  }
}

/**
 * How many words two lines begin with that are a label, behind which the design has another look: what most texts say there, or what
 * ends with a colon. What follows them stands for what follows them there, whatever it is.
 */
export function wordsOfLabel(
  design: readonly DesignedWord[],
  words: readonly WrittenWord[],
  shared: SharedWords,
): number {
  let label = 0;
  let isFrame = true;
  for (let i = 1; i < Math.min(design.length, words.length); i++) {
    const [before, word] = [design[i - 1], words[i - 1]];
    isFrame &&= before.type === 'sign' || shared.isFrame(before);
    // Its last word may be another one: Come to my party, to her party.
    const isLast = i > 1 && before.type === 'word' && word.type === 'word';
    const isLabel = before.text === word.text ? isFrame || /^[:：]$/.test(word.text) : isFrame && isLast;
    if (isLabel && before.lastLook !== design[i].look) label = i;
    if (before.text !== word.text) break;
  }
  return label;
}

/**
 * Where something is added to what stands behind a label, as in Berth: Hoorn, not for sale, and in a design that sets all behind it off,
 * without commas and brackets; else the end. What goes on as it began is a list: Contains: milk, soy.
 */
export function endOfValue(
  design: readonly DesignedWord[],
  words: readonly WrittenWord[],
  plain: number,
): number {
  const start = design.findIndex(({ look }) => look !== plain);
  const isAlike = design.every(({ text, look }, i) =>
    i < start ? text === words[i]?.text : look === design[start]?.look && !/^[,、，([（]$/.test(text),
  );
  if (start <= 0 || !isAlike) return words.length;
  const isAdded = ({ text, kind }: WrittenWord, next: WrittenWord | undefined): boolean =>
    /^[([（]$/.test(text) ||
    (kind === 'comma' && /^(small|letters)$/.test(next?.kind ?? '') && next?.kind !== words[start].kind);
  const end = words.findIndex((word, i) => i > start && isAdded(word, words[i + 1]));
  return end < 0 ? words.length : end;
}
