import type { ComparedWords } from './compared-words';
import type { DesignedWord } from './look-rules';

/** What speaks against setting words off that the design says nothing of: without evidence, words look plain. */
const DOUBT = {
  /** Something that is set off just once begins; it does so in its middle. */
  once: -1.5,
  middle: -3,
  /** It begins with a small word, which in the design it doesn't, and not behind the same word. */
  lower: -4,
  /** It begins with a comma or the like, which in the design it doesn't. */
  sign: -3,
  /** A small word has the look of names, numbers and the like. */
  small: -2,
};

/** What speaks against it that words of a text are set off as those of its design are. */
export class SetOff {
  private readonly design: ComparedWords;
  private readonly words: ComparedWords;
  private readonly isSetOff: Uint8Array;
  /** What speaks against each word of the design to begin something, whatever the text. */
  private readonly beginnings: Float64Array;
  /** By words of the design, the one in front of all that they are set off with, if that doesn't begin with a small one; else -1. */
  private readonly stemsBefore: Int32Array;
  /** Which looks of the design suit small words: those that such ones have, and that of a word that it begins with. */
  private readonly suitsSmall: Uint8Array;

  constructor(designed: readonly DesignedWord[], design: ComparedWords, words: ComparedWords, plain: number) {
    this.design = design;
    this.words = words;
    this.isSetOff = Uint8Array.from(designed, ({ look }) => +(look !== plain));
    const isOnce = looksSetOffOnce(designed, plain);
    const suited = new Set(designed[0].type === 'word' ? [plain, designed[0].look] : [plain]);
    for (const [i, { look }] of designed.entries()) if (design.isSmall[i]) suited.add(look);
    this.suitsSmall = Uint8Array.from(designed, ({ look }) => +suited.has(look));
    this.beginnings = new Float64Array(designed.length);
    this.stemsBefore = new Int32Array(designed.length).fill(-1);
    let start = 0;
    for (const [i, { look }] of designed.entries()) {
      if (i && designed[i - 1].lastLook !== look) start = i;
      this.beginnings[i] = (i > start ? DOUBT.middle : 0) + (isOnce.has(look) ? DOUBT.once : 0);
      if (start && !design.isLower[start]) this.stemsBefore[i] = design.stem[start - 1];
    }
  }

  /** Against a word to begin what is set off at a place of the design. */
  toBegin(i: number, j: number): number {
    if (!this.isSetOff[i]) return 0;
    const { design, words, stemsBefore } = this;
    let worth = this.beginnings[i];
    if (!words.type[j] && words.isJoined[j] && design.type[i]) worth += DOUBT.sign;
    if (words.isLower[j] && stemsBefore[i] >= 0 && stemsBefore[i] !== words.stem[j - 1]) worth += DOUBT.lower;
    return worth;
  }

  /** Against a word to have the look of one of the design. */
  toLookLike(i: number, j: number): number {
    return this.words.isSmall[j] && !this.suitsSmall[i] ? DOUBT.small : 0;
  }
}

/** Looks that come back in a design, as those of a list do, also go on in longer texts. */
function looksSetOffOnce(design: readonly DesignedWord[], plain: number): ReadonlySet<number> {
  const starts = design.flatMap(({ look }, i) =>
    look !== plain && look !== design[i - 1]?.look ? look : [],
  );
  return new Set(starts.filter(look => starts.indexOf(look) === starts.lastIndexOf(look)));
}
