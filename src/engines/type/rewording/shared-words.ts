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
