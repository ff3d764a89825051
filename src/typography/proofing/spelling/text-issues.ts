import { runAtOnce } from '../../../base/time-slices';
import type { TextNode } from '../../../core/document/node';
import { paragraphRanges } from '../../../engines/type/layout/paragraphs';
import { styledRanges } from '../../../engines/type/layout/styled-ranges';
import { type SpellKey, spellLanguageFor } from '../../../engines/type/spelling/dictionaries';
import type { SpellDictionary } from '../../../engines/type/spelling/spell-dictionary';
import { checkInSteps, type SpellingIssue, type SpellingOptions, type WordTest } from './check-text';

/** What texts are checked by. */
export interface SpellingRules {
  /** The dictionary of a key, if it is here. */
  dictionary(key: SpellKey): SpellDictionary | undefined;
  options: SpellingOptions;
  isUserWord: WordTest;
}

/** A stretch of text that one dictionary is for; null where no one is. */
export interface LanguageSegment {
  start: number;
  end: number;
  key: SpellKey | null;
}

const segmentsOf = new WeakMap<TextNode, readonly LanguageSegment[]>();

export function languageSegments(node: TextNode): readonly LanguageSegment[] {
  const known = segmentsOf.get(node);
  if (known) return known;
  const segments: LanguageSegment[] = [];
  for (const { start, end, style } of styledRanges(node)) {
    const key = spellLanguageFor(style.language);
    const last = segments.at(-1);
    if (last?.key === key) last.end = end;
    else segments.push({ start, end, key });
  }
  segmentsOf.set(node, segments);
  return segments;
}

/** What was found in each paragraph of a text, by its language and words. */
export type CheckedParagraphs = ReadonlyMap<string, readonly SpellingIssue[]>;

/** The unknown and repeated words of a text, each in the language in which it is set. */
export function collectSpellingIssues(node: TextNode, rules: SpellingRules): SpellingIssue[] {
  return runAtOnce(collectInSteps(node, rules)).issues;
}

/**
 * Does the same in steps. A paragraph that an earlier look has checked already isn't checked again, so that an edit costs
 * no more than its own.
 */
export function* collectInSteps(
  node: TextNode,
  { dictionary, options, isUserWord }: SpellingRules,
  earlier?: CheckedParagraphs,
): Generator<void, { issues: SpellingIssue[]; paragraphs: CheckedParagraphs }> {
  const issues: SpellingIssue[] = [];
  const paragraphs = new Map<string, readonly SpellingIssue[]>();
  for (const { key, start, end } of languageSegments(node)) {
    const words = key && dictionary(key);
    if (!words) continue;
    const text = node.text.slice(start, end);
    for (const paragraph of paragraphRanges(text)) {
      const piece = text.slice(paragraph.start, paragraph.end);
      const name = `${key}|${piece}`;
      let found = paragraphs.get(name) ?? earlier?.get(name);
      if (!found) {
        found = yield* checkInSteps(piece, words, options, isUserWord);
        yield;
      }
      paragraphs.set(name, found);
      const offset = start + paragraph.start;
      for (const issue of found) issues.push(moved(issue, offset, key));
    }
  }
  return { issues, paragraphs };
}

function moved(issue: SpellingIssue, offset: number, dict: SpellKey): SpellingIssue {
  const { start, end, from } = issue;
  const place = { start: start + offset, end: end + offset };
  return { ...issue, ...place, ...(from !== undefined && { from: from + offset }), dict };
}
