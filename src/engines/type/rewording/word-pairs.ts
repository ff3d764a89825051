import { ComparedWords, countWords, NUMBER } from './compared-words';
import type { DesignedWord, LookRules } from './look-rules';
import { SetOff } from './set-off';
import type { SharedWords } from './shared-words';
import type { WrittenWord } from './written-words';

/**
 * What speaks for the place of a word in a design, and against it. These are the weights by which most of some 1,300 texts, of
 * badges, menus, labels and the like, look as their designers would have set them.
 */
export const WORTH = {
  /** The same word or sign; another type, as a number for a word, or what only one text has in brackets. */
  same: 0.3,
  unlike: -1.5,
  /** Behind the same words or signs that both texts have, or in front of them. */
  between: 0.7,
  /** One of the two is a word that both texts say. */
  taken: -1.6,
  /** A word that most texts in this place have, as the home team in fixtures, stands for itself and for no other. */
  frame: 3,
  /** Latin letters for others, on signs in two scripts. */
  script: -3.5,
  /** The first word for the first, the last one for the last. */
  end: 2.8,
  /** To go on with the next word of the design, or with the same one; to leave some out; to go back. */
  next: 1.4,
  stay: 0.5,
  /** Further words belong to a phrase of one word rather than to a longer one, and to what is set off within a phrase. */
  longer: 0.1,
  leaveOut: -0.2,
  back: -1.8,
  /** To come to the next look before all words of this one were there, or behind its first one; to come to another without going on. */
  shorter: -0.8,
  otherLook: -2.2,
  /** Another look begins with a word that is written like that of the design, and behind such a word. */
  edge: 1.9,
  edgeBehind: 0.4,
  /** It begins with a preposition, an article or the like; with a number; behind a word that the design has there, too. */
  opening: 0.7,
  number: 0.5,
  known: 0.5,
  /** It begins behind what others have other words for, as Reserva behind names of wines; and with a capital behind a small word. */
  follows: 0.5,
  rise: 0.5,
  /** It parts what belongs together. */
  torn: -1.5,
  /** It begins away from a sign, where in the design all do at signs; within a sentence, where whole ones have their looks there. */
  unsigned: -2,
  withinSentence: -8,
};

/** What speaks for a word to stand for one of a design, and against it. */
export class WordPairs {
  private readonly design: ComparedWords;
  private readonly words: ComparedWords;
  /** Which words most texts in this place have; of the design only those that are set off, since others may stand for more. */
  private readonly frame: Uint8Array;
  private readonly designFrame: Uint8Array;
  private readonly hasTwoScripts: boolean;
  /** By words, what it costs that they have each look. */
  private readonly costs: readonly Float64Array[];
  private readonly isParted: Uint8Array;
  /** The looks of the first and the last letter of each word of the design. */
  readonly looks: Int32Array;
  readonly lastLooks: Int32Array;
  readonly lookCount: number;
  /** What it is worth to go on with each word of the design. */
  readonly stays: Float64Array;
  /** What speaks for each word of the text to begin a phrase, whatever the design. */
  private readonly beginnings: Float64Array;
  private readonly setOff: SetOff;

  constructor(
    design: readonly DesignedWord[],
    words: readonly WrittenWord[],
    rules: LookRules,
    shared: SharedWords,
  ) {
    const ids = new Map<string, number>();
    const idOf = (text: string): number => {
      const id = ids.get(text) ?? ids.size;
      ids.set(text, id);
      return id;
    };
    const counts = [design, words].map(countWords);
    this.design = new ComparedWords(design, counts[0], counts[1], idOf);
    this.words = new ComparedWords(words, counts[1], counts[0], idOf);
    this.hasTwoScripts = [this.design, this.words].every(
      ({ script }) => script.includes(1) && script.includes(2),
    );
    this.looks = Int32Array.from(design, ({ look }) => look);
    this.lastLooks = Int32Array.from(design, ({ lastLook }) => lastLook);
    this.lookCount =
      1 + [this.looks, this.lastLooks].flatMap(each => [...each]).reduce((a, b) => Math.max(a, b));
    this.stays = this.worthOfStaying();
    const { isOpening, type } = this.words;
    this.frame = Uint8Array.from(words, word => +shared.isFrame(word));
    this.designFrame = Uint8Array.from(design, word => +(word.look !== rules.plain && shared.isFrame(word)));
    const parting = partingOfLooks(design);
    const unparted = parting === PARTING.stop ? WORTH.withinSentence : WORTH.unsigned;
    this.beginnings = Float64Array.from(words, (word, j) => {
      const before = words[j - 1];
      let worth = isOpening[j] && !isOpening[j - 1] ? WORTH.opening : 0;
      if (type[j] === NUMBER && type[j - 1] !== NUMBER) worth += WORTH.number;
      if (before && partingOf(before, word) < parting) worth += unparted;
      if (before && !this.frame[j] && shared.follows(word)) worth += WORTH.follows;
      if (word.kind === 'capital' && before?.kind === 'small' && !isOpening[j - 1]) worth += WORTH.rise;
      return worth;
    });
    this.setOff = new SetOff(design, this.design, this.words, rules.plain);
    const costOf = rules.costsAmong(words);
    const used = new Set(this.looks);
    this.costs = words.map(word => {
      const costs = new Float64Array(this.lookCount);
      for (const look of used) costs[look] = costOf(word, look);
      return costs;
    });
    this.isParted = Uint8Array.from(
      design,
      ({ isJoined, look }, i) => +(i > 0 && isJoined && design[i - 1].lastLook !== look),
    );
  }

  likeness(i: number, j: number): number {
    const { design: a, words: b } = this;
    let worth = this.setOff.toLookLike(i, j) - this.costs[j][this.looks[i]];
    if (a.behind[i] === b.behind[j]) worth += WORTH.between;
    if (a.before[i] === b.before[j]) worth += WORTH.between;
    if (a.isInBrackets[i] !== b.isInBrackets[j]) worth += WORTH.unlike;
    if (this.isSame(i, j)) return worth + WORTH.same + this.frame[j] * WORTH.frame;
    if ((this.frame[j] && b.isKept[j]) || (this.designFrame[i] && a.isKept[i])) worth -= WORTH.frame;
    if (b.isKept[j]) worth += WORTH.taken;
    if (a.isKept[i]) worth += WORTH.taken;
    if (a.type[i] !== b.type[j] ? !(a.isCode[i] && b.type[j]) && !(b.isCode[j] && a.type[i]) : !a.type[i])
      worth += WORTH.unlike;
    if (this.hasTwoScripts && a.script[i] && b.script[j] && a.script[i] !== b.script[j])
      worth += WORTH.script;
    return worth;
  }

  /** What speaks for another look to begin here. */
  edge(i: number, j: number): number {
    const { design: a, words: b } = this;
    let worth = this.beginnings[j] + this.setOff.toBegin(i, j);
    if (i && (a.kind[i] === b.kind[j] || a.text[i] === b.text[j])) worth += WORTH.edge;
    if (i && a.kind[i - 1] === b.kind[j - 1]) worth += WORTH.edgeBehind;
    if (i && a.type[i - 1] && a.stem[i - 1] === b.stem[j - 1]) worth += WORTH.known;
    // Words without a space between them, as in Chinese, belong together more than a word and a sign.
    if (b.isJoined[j] && !this.mayPart(i, j)) worth += WORTH.torn * (b.type[j] && b.type[j - 1] ? 3 : 1);
    if (b.isJoining[j] && !a.isJoining[i]) worth += WORTH.torn;
    // What the design parts, too, may be parted.
    const before = i && this.lastLooks[i - 1] !== this.looks[i] ? i - 1 : -1;
    const bond = b.bonds[j - 1] - (before < 0 ? 0 : a.bonds[before]);
    if (bond > 0) worth += WORTH.torn * bond;
    const isUnit = b.type[j - 1] === NUMBER && b.mayBeUnit[j];
    if (isUnit && !(before >= 0 && a.type[before] === NUMBER)) worth += 2 * WORTH.torn;
    return worth;
  }

  /** Whether the design parts what has no space, too: what flows does so only at the same words. */
  private mayPart(i: number, j: number): boolean {
    const { design: a, words: b } = this;
    if (!this.isParted[i]) return false;
    const isFlow = b.type[j] && b.type[j - 1] && (b.isFlowing[j] || b.isFlowing[j - 1]);
    return !isFlow || a.text[i - 1] === b.text[j - 1] || a.text[i] === b.text[j];
  }

  private worthOfStaying(): Float64Array {
    const { design, looks } = this;
    const stays = new Float64Array(looks.length);
    for (let start = 0, end = 0; start < looks.length; start = end) {
      while (end < looks.length && looks[end] === looks[start]) end++;
      const isOneWord = design.type.subarray(start, end).filter(Boolean).length === 1;
      const isWithin = start > 0 && looks[start - 1] === looks[end];
      stays.fill(WORTH.stay + WORTH.longer * (+isOneWord + +isWithin), start, end);
    }
    return stays;
  }

  private isSame(i: number, j: number): boolean {
    const { design: a, words: b } = this;
    return a.text[i] === b.text[j] || (a.lower[i] === b.lower[j] && !a.isCapitals[i] && !b.isCapitals[j]);
  }
}

/** What parts a word from the one in front of it. */
const PARTING = { space: 0, sign: 1, stop: 2 };

function partingOf(before: WrittenWord, word: WrittenWord): number {
  if (/[.。।]$/.test(before.text)) return PARTING.stop;
  return before.type === 'sign' || word.type === 'sign' ? PARTING.sign : PARTING.space;
}

/** What at least parts the looks of a design. Where it ends without a full stop, others stand behind what is shortened: Dr. Berg. */
function partingOfLooks(design: readonly DesignedWord[]): number {
  const most = design.at(-1)!.kind === 'stop' ? PARTING.stop : PARTING.sign;
  return design.reduce((least, word, i) => {
    const before = design[i - 1];
    return before && before.lastLook !== word.look ? Math.min(least, partingOf(before, word)) : least;
  }, most);
}
