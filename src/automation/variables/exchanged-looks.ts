import type { TextNode } from '../../core/document/node';
import type { TextRun } from '../../core/document/text-types';
import { normalizeParas } from '../../engines/type/layout/paragraphs';
import { normalizeRuns } from '../../engines/type/layout/restyle-text';
import { baseStyle, effectiveRuns, styledRanges } from '../../engines/type/layout/styled-ranges';

/** What somebody has done to the looks of a text, as when surnames become blue. */
export interface ExchangeOfLooks {
  /** Whether each look was exchanged wherever it stood. Else it says something of some words, and not of their looks alone. */
  isWhole: boolean;
  /** Whether by that looks have only changed places, or are all the same now. */
  isSwap: boolean;
  /** Does the same to another text. */
  restyled(text: TextNode): TextNode;
  /** Whether some look is one that this text doesn't have, not even for what is typed in it. */
  bringsNewTo(text: TextNode): boolean;
}

export function exchangeOfLooks(before: TextNode, now: TextNode): ExchangeOfLooks {
  const [letters, paras] = [looksOfLetters, looksOfParas].map(looksOf =>
    exchanged(looksOf(before), looksOf(now)),
  );
  const { char, fill, stroke, strokeWidth } = now;
  return {
    isWhole: letters.isWhole && paras.isWhole,
    isSwap: letters.isSwap && paras.isSwap,
    restyled(text) {
      const node: TextNode = { ...text, char, fill, stroke, strokeWidth };
      const ranges = styledRanges(text);
      const runs = effectiveRuns(text).map((run, i): TextRun => {
        const look = letters.looks.get(JSON.stringify(ranges[i].style));
        return look ? { ...JSON.parse(look), len: run.len } : run;
      });
      const own = looksOfParas(text).map(para => JSON.parse(paras.looks.get(para) ?? para));
      return { ...node, runs: normalizeRuns(runs, node), paras: normalizeParas(own, text, own.length) };
    },
    bringsNewTo(text) {
      const known = new Set([
        ...looksOfLetters(text),
        ...looksOfParas(text),
        JSON.stringify(baseStyle(text)),
      ]);
      return [...looksOfLetters(now), ...looksOfParas(now)].some(look => !known.has(look));
    },
  };
}

/** What has taken the place of each entry of a list: of those that are alike, what most have become. */
function exchanged(before: readonly string[], now: readonly string[]) {
  const counts = new Map<string, Map<string, number>>();
  for (const [i, own] of now.entries()) {
    const known = counts.get(before[i]) ?? new Map<string, number>();
    counts.set(before[i], known.set(own, 1 + (known.get(own) ?? 0)));
  }
  const looks = new Map<string, string>();
  for (const [old, all] of counts) looks.set(old, [...all].reduce((a, b) => (b[1] > a[1] ? b : a))[0]);
  const isWhole = [...counts.values()].every(all => all.size === 1);
  const results = new Set(looks.values());
  const areSame = results.size === looks.size && [...results].every(look => looks.has(look));
  return { looks, isWhole, isSwap: isWhole && (results.size === 1 || areSame) };
}

/** Spaces don't show how they look. */
const looksOfLetters = (node: TextNode): string[] =>
  styledRanges(node).flatMap(({ start, end, style }) => {
    const letters = node.text.slice(start, end).replace(/\s/g, '');
    return new Array<string>(letters.length).fill(JSON.stringify(style));
  });

const looksOfParas = ({ text, paras }: TextNode): string[] =>
  text.split('\n').map((_, i) => JSON.stringify(paras?.[i] ?? null));
