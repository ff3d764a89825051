import type { TextNode } from '../../../core/document/node';
import type { RunOverrides, TextRun } from '../../../core/document/text-types';
import { normalizeRuns, replaceText, type TextPatch } from '../../../type/engine/restyle-text';
import { effectiveRuns, runOverridesAt } from '../../../type/engine/styled-ranges';

/** What takes the place of [start, end); it looks like the text before it, or as `overrides` say. */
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
    const { altGlyph: _, ...before } = runOverridesAt(node, start - 1);
    result.push({ ...(overrides ?? before), len: insert.length });
    pass(end, false);
  }
  pass(node.text.length, true);
  return result;
}
