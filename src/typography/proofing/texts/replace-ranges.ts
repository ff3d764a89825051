import { commonEnds } from '../../../base/common-ends';
import { createText } from '../../../core/document/create-node';
import type { TextNode } from '../../../core/document/node';
import type { RunOverrides, TextRun } from '../../../core/document/text-types';
import { normalizeRuns, replaceText, type TextPatch } from '../../../engines/type/layout/restyle-text';
import { effectiveRuns, runOverridesAt, typedOverrides } from '../../../engines/type/layout/styled-ranges';
import type { TextRange } from '../../../type/editing/type-session';

/** What takes the place of [start, end); it looks like what it replaces or continues, or as `overrides` say. */
export interface RangeReplacement {
  start: number;
  end: number;
  insert: string;
  overrides?: RunOverrides;
}

/**
 * The patch that replaces several stretches of a text, which come in order and don't overlap; null without any. The same
 * as `replaceText` for each of them, in one go, since a long text may have thousands.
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
 * Puts a text in the place of another that means the same: letters that stay keep their looks, such as a large initial,
 * and new ones look like those whose place they take.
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

/** Replaces words as `replaceWord` does where they are no text yet. */
export function replaceInWords(words: string, ranges: readonly TextRange[], given: string): string {
  if (!ranges.length) return words;
  const node = createText(words, 0, 0);
  const patch = replaceRanges(
    node,
    ranges.flatMap(range => replaceWord(node, range, given)),
  );
  return patch?.text ?? words;
}

/** Whether apostrophes in the place of a word are curly: as in the word, else as in the rest of the text. */
const typographic = (text: string, word: string): boolean =>
  word.includes('\u2019') || !(word.includes("'") || text.includes("'"));

/** The last one first, so that the offsets of the others hold. */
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
  /** Goes on to an offset and keeps the runs up to there, or drops them. */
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
