import { type AffixRule, type AffixRules, type Flags, parseAff } from './affix-file';
import { capitalized, caseKind } from './letter-case';
import { suggestWords } from './suggest-words';
import { parseDic, type WordTable } from './word-file';

/** Maximum cached results. Text repeats most words. */
const MOST_REMEMBERED = 100_000;

export function makeSpellDictionary(affixText: string, wordListText: string): SpellDictionary {
  const rules = parseAff(affixText);
  return new SpellDictionary(rules, parseDic(wordListText, rules.flagMode));
}

/** Checks the spelling of words and suggests corrections. */
export class SpellDictionary {
  readonly rules: AffixRules;
  readonly words: WordTable;
  private readonly suffixes: AffixIndex;
  private readonly prefixes: AffixIndex;
  private readonly answers = { true: new Map<string, boolean>(), false: new Map<string, boolean>() };

  constructor(rules: AffixRules, words: WordTable) {
    this.rules = rules;
    this.words = words;
    this.suffixes = indexAffixes(rules.sfx);
    this.prefixes = indexAffixes(rules.pfx.filter(({ add }) => add));
  }

  /** Whether a word is correct. With `matchCase`, names need a capital letter. */
  correct(word: string, { matchCase = true } = {}): boolean {
    const answers = this.answers[`${matchCase}`];
    let answer = answers.get(word);
    if (answer !== undefined) return answer;
    if (answers.size >= MOST_REMEMBERED) answers.clear();
    answer = this.isCorrect(this.convert(word), matchCase);
    answers.set(word, answer);
    return answer;
  }

  /** Returns corrections, the most likely first. */
  suggest(word: string, { limit = 8 } = {}): string[] {
    return suggestWords(this, this.convert(word), limit);
  }

  /** Whether a word may be suggested. Some correct words aren't. */
  isSuggestible(word: string): boolean {
    return !this.words.get(word)?.has(this.rules.nosuggest) && this.isValid(word);
  }

  private convert(word: string): string {
    let text = word;
    for (const [from, to] of this.rules.iconv) if (text.includes(from)) text = text.replaceAll(from, to);
    return text;
  }

  private isCorrect(word: string, matchCase: boolean): boolean {
    if (!word || this.isValid(word)) return true;
    const lower = word.toLowerCase();
    const kind = caseKind(word);
    if (!matchCase) return this.isValid(lower) || this.isValid(capitalized(lower));
    if ((kind === 'title' || kind === 'upper') && this.isValid(lower)) return true;
    return kind === 'upper' && this.isValid(capitalized(lower));
  }

  /** Whether a word is in the dictionary, either as written or with at most one affix at each end. */
  private isValid(word: string): boolean {
    if (!word) return false;
    const { needaffix } = this.rules;
    const carries = (flags: Flags | null | undefined) => !!needaffix && !!flags?.has(needaffix);
    const own = this.words.get(word);
    if (own && !carries(own)) return true;
    if (this.endsRight(word, rule => !carries(rule.cont))) return true;
    return this.startsRight(word);
  }

  /** Whether the word is a listed stem with a suffix. */
  private endsRight(word: string, accepts: (rule: AffixRule, stem: Flags) => boolean): boolean {
    const { byText, longest } = this.suffixes;
    for (let length = Math.min(longest, word.length); length >= 0; length--) {
      const rest = word.length - length;
      for (const rule of byText.get(word.slice(rest)) ?? NONE) {
        if (!rest && !(this.rules.fullstrip && rule.strip)) continue;
        const stem = word.slice(0, rest) + rule.strip;
        const flags = this.words.get(stem);
        if (flags?.has(rule.flag) && fits(rule, stem) && accepts(rule, flags)) return true;
      }
    }
    return false;
  }

  private startsRight(word: string): boolean {
    const { byText, longest } = this.prefixes;
    for (let length = Math.min(longest, word.length - 1); length > 0; length--) {
      for (const rule of byText.get(word.slice(0, length)) ?? NONE) {
        const stem = rule.strip + word.slice(length);
        if (!fits(rule, stem)) continue;
        if (this.words.get(stem)?.has(rule.flag)) return true;
        const joins = ({ cross, cont }: AffixRule, flags: Flags) =>
          cross && (flags.has(rule.flag) || !!cont?.has(rule.flag));
        if (rule.cross && this.endsRight(stem, joins)) return true;
      }
    }
    return false;
  }
}

/** Affix rules by the text that they add, so that only matching ones are tried. */
interface AffixIndex {
  byText: ReadonlyMap<string, readonly AffixRule[]>;
  longest: number;
}

const NONE: readonly AffixRule[] = [];

function indexAffixes(rules: readonly AffixRule[]): AffixIndex {
  const byText = new Map<string, AffixRule[]>();
  for (const rule of rules) {
    const same = byText.get(rule.add);
    if (same) same.push(rule);
    else byText.set(rule.add, [rule]);
  }
  return { byText, longest: Math.max(0, ...[...byText.keys()].map(({ length }) => length)) };
}

const fits = ({ cond }: AffixRule, stem: string) => !cond || cond.test(stem);
