import type { WrittenWord } from './written-words';

/** A word of a design, with the looks of its first and last letter. */
export interface DesignedWord extends WrittenWord {
  look: number;
  lastLook: number;
}

type Mark = 'capitals' | 'particle' | 'index' | 'charge' | 'allergen' | 'sign';

/** What is written like this often has a look of its own wherever it stands. */
const MARKS: Readonly<Record<Mark, (word: WrittenWord) => boolean>> = {
  capitals: ({ kind }) => kind === 'capitals',
  particle: ({ kind }) => kind === 'particle',
  index: ({ kind }) => kind === 'index',
  charge: ({ kind }) => kind === 'charge',
  allergen: ({ isAllergen }) => isAllergen,
  sign: ({ type }) => type === 'sign',
};
const NAMES = Object.keys(MARKS) as Mark[];

/** What it costs to break a rule of which a design has one example, or several. */
const BREACH = { once: 4.2, often: 15 };

/** Looks that a design keeps for certain words: allergens, capitals, the indices of formulas. */
export class LookRules {
  /** Of a look what alone has it, and of a mark the look that it always has. */
  private readonly kept = new Map<number, { marks: Mark[]; cost: number }>();
  private readonly owned = new Map<Mark, { look: number; cost: number; example: DesignedWord }>();

  readonly plain: number;

  constructor(words: readonly DesignedWord[], plain: number) {
    this.plain = plain;
    const hasCommas = words.some(({ kind }) => kind === 'comma');
    for (const look of new Set(words.map(word => word.look))) {
      if (look === plain) continue;
      const bearers = words.filter(word => word.look === look);
      // Eggs may be bold for what they are; in a list it is for those who can't eat them.
      const isList = hasCommas || bearers.length > 1 || bearers.some(MARKS.capitals);
      const marks = NAMES.filter(name => (name !== 'allergen' || isList) && bearers.every(MARKS[name]));
      const isSure = bearers.length > 1 || marks.some(name => name !== 'capitals' && name !== 'sign');
      const cost = isSure ? BREACH.often : BREACH.once;
      if (marks.length) this.kept.set(look, { marks, cost });
      for (const name of marks)
        if (name !== 'sign' && words.every(word => word.look === look || !MARKS[name](word)))
          this.owned.set(name, { look, cost, example: bearers[0] });
    }
  }

  /** A word of the design that says how this one looks wherever it stands. */
  exampleOf(word: WrittenWord): DesignedWord | undefined {
    for (const [name, { example }] of this.owned) if (MARKS[name](word)) return example;
    return undefined;
  }

  /** Answers what it costs that a word of this text has a look. */
  costsAmong(words: readonly WrittenWord[]): (word: WrittenWord, look: number) => number {
    const hasAllergens = words.some(MARKS.allergen);
    const hasCapitals = words.some(MARKS.capitals);
    // Names may be in capitals in one text and not in another; allergens aren't.
    const canTell = (name: Mark, _: number, marks: readonly Mark[]) =>
      name === 'capitals' ? hasCapitals || marks.includes('allergen') : name !== 'allergen' || hasAllergens;
    return (word, look) => {
      let cost = 0;
      const kept = this.kept.get(look);
      const marks = kept?.marks.filter(canTell);
      if (marks?.length && !marks.some(name => MARKS[name](word))) cost += kept!.cost;
      for (const [name, own] of this.owned) if (own.look !== look && MARKS[name](word)) cost += own.cost;
      return cost;
    };
  }
}
