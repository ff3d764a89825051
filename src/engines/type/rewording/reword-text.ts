import type { TextNode } from '../../../core/document/node';
import type { TextRun } from '../../../core/document/text-types';
import { normalizeParas } from '../layout/paragraphs';
import { normalizeRuns, replaceText, type TextPatch } from '../layout/restyle-text';
import { effectiveRuns } from '../layout/styled-ranges';
import { DesignPattern } from './design-pattern';
import { paragraphsOfLines } from './written-words';

/**
 * The patch that has a text say something else in its own look. What it said is the pattern: each line looks like the one that shares
 * its words, else like the one whose place it takes, and in it each cell between tabs. In a cell a word has the look of the place that
 * it takes: between the same words and signs, behind a number, at the end; and behind a label, which most of `others` have, too.
 */
export function rewordText(node: TextNode, text: string, others: readonly string[] = []): TextPatch {
  const { text: old, paras } = node;
  if (!old || !text || !(node.runs || paras)) return replaceText(node, 0, old.length, text);
  const { lines, places } = new DesignPattern(node).match(text, others);
  const looks = effectiveRuns(node).flatMap(run => new Array<TextRun>(run.len).fill({ ...run, len: 1 }));
  const runs = places.map((place, i) => {
    const { altGlyph, kerning, ...look } = looks[place];
    // A glyph was chosen for one letter only, and a pair was kerned for its own sake.
    const isSame = old[place] === text[i];
    const isPair = isSame && old[place - 1] === text[i - 1];
    const isKerned = isPair || [looks[place - 1], looks[place + 1]].some(each => each?.kerning === kerning);
    return {
      ...look,
      ...(isSame && altGlyph && { altGlyph }),
      ...(isKerned && kerning !== undefined && { kerning }),
    };
  });
  const [before, now] = [old, text].map(paragraphsOfLines);
  const firstLines = lines.filter((_, i) => now[i] !== now[i - 1]);
  return {
    text,
    runs: node.runs && normalizeRuns(runs, node),
    paras: normalizeParas(
      paras && firstLines.map(line => paras[before[line]] ?? null),
      node,
      firstLines.length,
    ),
  };
}

/**
 * Looks that are worth less than this more than any others are a guess. Of 2,600 data sets of lifelike designs that names two of
 * three in which words look wrong, and one of seven in which all is right.
 */
const SURE = 3;

/** Whether the looks that a design gives another text are a guess. */
export const isGuess = (pattern: DesignPattern, text: string, others: readonly string[]): boolean =>
  pattern.match(text, others).lead() < SURE;
