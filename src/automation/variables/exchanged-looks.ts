import type { TextNode } from '../../core/document/node';
import type { TextRun } from '../../core/document/text-types';
import { normalizeParas } from '../../engines/type/layout/paragraphs';
import { normalizeRuns } from '../../engines/type/layout/restyle-text';
import { effectiveRuns, styledRanges } from '../../engines/type/layout/styled-ranges';

/** What somebody has done to the looks of a text, wherever each of them stood, as when surnames become blue. */
export interface ExchangeOfLooks {
  /** Does the same to another text. */
  restyled(text: TextNode): TextNode;
  /** Whether some look is one that this text doesn't have. */
  bringsNewTo(text: TextNode): boolean;
}

/** Null where only some of the words that looked alike look otherwise now: that says something of these, not of their looks. */
export function exchangeOfLooks(before: TextNode, now: TextNode): ExchangeOfLooks | null {
  const [letters, paras] = [looksOfLetters, looksOfParas].map(looksOf =>
    exchanged(looksOf(before), looksOf(now)),
  );
  if (!letters || !paras) return null;
  const { char, fill, stroke, strokeWidth } = now;
  return {
    restyled(text) {
      const node: TextNode = { ...text, char, fill, stroke, strokeWidth };
      const ranges = styledRanges(text);
      const runs = effectiveRuns(text).map((run, i): TextRun => {
        const look = letters.get(JSON.stringify(ranges[i].style));
        return look ? { ...JSON.parse(look), len: run.len } : run;
      });
      const own = looksOfParas(text).map(para => JSON.parse(paras.get(para) ?? para));
      return { ...node, runs: normalizeRuns(runs, node), paras: normalizeParas(own, text, own.length) };
    },
    bringsNewTo(text) {
      const known = new Set([...looksOfLetters(text), ...looksOfParas(text)]);
      return [...letters.values(), ...paras.values()].some(look => !known.has(look));
    },
  };
}

/** What has taken the place of each entry of a list; null unless it was the same for all that are alike. */
function exchanged(before: readonly string[], now: readonly string[]): ReadonlyMap<string, string> | null {
  const found = new Map<string, string>();
  for (const [i, own] of now.entries()) {
    if ((found.get(before[i]) ?? own) !== own) return null;
    found.set(before[i], own);
  }
  return found;
}

/** Spaces don't show how they look. */
const looksOfLetters = (node: TextNode): string[] =>
  styledRanges(node).flatMap(({ start, end, style }) => {
    const letters = node.text.slice(start, end).replace(/\s/g, '');
    return new Array<string>(letters.length).fill(JSON.stringify(style));
  });

const looksOfParas = ({ text, paras }: TextNode): string[] =>
  text.split('\n').map((_, i) => JSON.stringify(paras?.[i] ?? null));
