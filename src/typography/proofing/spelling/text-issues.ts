import { runAtOnce } from '../../../base/time-slices';
import type { TextNode } from '../../../core/document/node';
import { paragraphRanges } from '../../../engines/type/layout/paragraphs';
import { styledRanges } from '../../../engines/type/layout/styled-ranges';
import { type SpellKey, spellLanguageFor } from '../../../engines/type/spelling/dictionaries';
import type { SpellDictionary } from '../../../engines/type/spelling/spell-dictionary';
import { checkInSteps, type SpellingIssue, type SpellingOptions, type WordTest } from './check-text';

/** The rules of a spelling check. */
export interface SpellingRules {
  /** Returns a dictionary if it is loaded. */
  dictionary(key: SpellKey): SpellDictionary | undefined;
  options: SpellingOptions;
  isUserWord: WordTest;
}

/** A range of text with a single dictionary, or null if there is none for its language. */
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

/** The issues of each paragraph, by language and text. */
export type CheckedParagraphs = ReadonlyMap<string, readonly SpellingIssue[]>;

/** Returns the unknown and repeated words of a text, using the dictionary of each range's language. */
export function collectSpellingIssues(node: TextNode, rules: SpellingRules): SpellingIssue[] {
  return runAtOnce(collectInSteps(node, rules)).issues;
}

/**
 * Like `collectSpellingIssues`, in steps. Reuses the results of unchanged paragraphs from an earlier check.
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
