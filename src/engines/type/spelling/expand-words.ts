import { type AffixRule, type Flags, parseAff } from './affix-file';
import { parseDic } from './word-file';

/**
 * Lists all words of a dictionary in a form that needs no affix file. Words that are never suggested are
 * marked with "!".
 */
export function expandWords(affixText: string, wordListText: string): string {
  const rules = parseAff(affixText);
  // Parts of compounds, such as the "th" in ordinal numbers, aren't words.
  const piece = /^ONLYINCOMPOUND\s+(\S+)/m.exec(affixText)?.[1];
  const expanded = new Map<string, boolean>();
  for (const [stem, flags] of parseDic(wordListText, rules.flagMode)) {
    if (piece && flags.has(piece)) continue;
    const suggested = !flags.has(rules.nosuggest);
    const add = (word: string) => expanded.set(word, suggested && (expanded.get(word) ?? true));
    if (!rules.needaffix || !flags.has(rules.needaffix)) add(stem);
    const prefixes = applicable(rules.pfx, stem, flags, 'start');
    for (const prefix of prefixes) add(prefixed(stem, prefix));
    for (const suffix of applicable(rules.sfx, stem, flags, 'end')) {
      const word = stem.slice(0, stem.length - suffix.strip.length) + suffix.add;
      if (!rules.needaffix || !suffix.cont?.has(rules.needaffix)) add(word);
      const own = applicable(rules.pfx, word, suffix.cont ?? new Set(), 'start');
      if (suffix.cross)
        for (const prefix of new Set([...prefixes, ...own])) if (prefix.cross) add(prefixed(word, prefix));
    }
  }
  const lines = [...expanded].map(([word, suggested]) => (suggested ? word : `${word}/!`)).sort();
  return [lines.length, ...lines, ''].join('\n');
}

function applicable(
  rules: readonly AffixRule[],
  stem: string,
  flags: Flags,
  side: 'start' | 'end',
): AffixRule[] {
  return rules.filter(({ flag, strip, cond }) => {
    if (!flags.has(flag) || (cond && !cond.test(stem))) return false;
    return side === 'start' ? stem.startsWith(strip) : stem.endsWith(strip);
  });
}

const prefixed = (word: string, { strip, add }: AffixRule) => add + word.slice(strip.length);
