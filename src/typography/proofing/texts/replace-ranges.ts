import { commonEnds } from '../../../base/common-ends';
import { createText } from '../../../core/document/create-node';
import type { TextNode } from '../../../core/document/node';
import type { RunOverrides, TextRun } from '../../../core/document/text-types';
import { normalizeRuns, replaceText, type TextPatch } from '../../../engines/type/layout/restyle-text';
import { effectiveRuns, runOverridesAt, typedOverrides } from '../../../engines/type/layout/styled-ranges';
import type { TextRange } from '../../../type/editing/type-session';

/**
 * Replaces the text from `start` to `end`. By default, the new text takes its attributes from the replaced or
 * preceding text.
 */
export interface RangeReplacement {
  start: number;
  end: number;
  insert: string;
  overrides?: RunOverrides;
}

/**
 * Returns the patch for several replacements, which must be sorted and not overlap, or null if there are
 * none. Gives the same result as calling `replaceText` for each, but is faster for thousands of them.
 */
export function replaceRanges(node: TextNode, replacements: readonly RangeReplacement[]): TextPatch | null {
  if (!replacements.length) return null;
  const parts: string[] = [];
  let at = 0;
  for (const { start, end, insert } of replacements) {
    parts.push(node.text.slice(at, start), insert);
    at = end;
  }
  const text = parts.join('') + node.text.slice(at);
  const changesParagraphs = ({ start, end, insert }: RangeReplacement) =>
    `${node.text.slice(start, end)}${insert}`.includes('\n');
  if (!text || (node.paras && replacements.some(changesParagraphs))) return oneByOne(node, replacements);
  const isStyled = !!node.runs || replacements.some(({ overrides }) => overrides);
  const runs = isStyled ? normalizeRuns(replaceRuns(node, replacements), node) : undefined;
  return { text, runs, paras: node.paras };
}

/**
 * Returns the replacements that turn a word into another. Unchanged letters keep their formatting, such as a
 * large initial.
 */
export function replaceWord(node: TextNode, { start, end }: TextRange, given: string): RangeReplacement[] {
  const word = node.text.slice(start, end);
  const insert = typographic(node.text, word) ? given.replace(/(?<=\p{L})'(?=\p{L})/gu, '\u2019') : given;
  if (insert === word) return [];
  const [before, after] = commonEnds(word, insert);
  const [from, to] = [start + before, end - after];
  const { altGlyph: _, ...overrides } = runOverridesAt(node, from === to && before ? from - 1 : from);
  return [{ start: from, end: to, insert: insert.slice(before, insert.length - after), overrides }];
}

/** Like `replaceWord`, for plain strings. */
export function replaceInWords(words: string, ranges: readonly TextRange[], given: string): string {
  if (!ranges.length) return words;
  const node = createText(words, 0, 0);
  const patch = replaceRanges(
    node,
    ranges.flatMap(range => replaceWord(node, range, given)),
  );
  return patch?.text ?? words;
}

/** Whether new apostrophes must be curly, as in the replaced word or the rest of the text. */
const typographic = (text: string, word: string): boolean =>
  word.includes('\u2019') || !(word.includes("'") || text.includes("'"));

/** Starts with the last replacement, so that the offsets of the others stay valid. */
function oneByOne(node: TextNode, replacements: readonly RangeReplacement[]): TextPatch {
  let patch: TextPatch = {};
  for (const { start, end, insert, overrides } of replacements.toReversed())
    patch = { ...patch, ...replaceText({ ...node, ...patch }, start, end, insert, overrides) };
  return patch;
}

function replaceRuns(node: TextNode, replacements: readonly RangeReplacement[]): TextRun[] {
  const runs = effectiveRuns(node);
  const result: TextRun[] = [];
  let at = 0;
  let index = 0;
  let runEnd = runs[0].len;
  /** Advances to an offset and keeps or drops the runs in between. */
  const pass = (to: number, keep: boolean): void => {
    while (at < to) {
      if (at === runEnd) runEnd += runs[++index].len;
      const end = Math.min(runEnd, to);
      if (keep) result.push({ ...runs[index], len: end - at });
      at = end;
    }
  };
  for (const { start, end, insert, overrides } of replacements) {
    pass(start, true);
    result.push({ ...(overrides ?? typedOverrides(node, start, end)), len: insert.length });
    pass(end, false);
  }
  pass(node.text.length, true);
  return result;
}
