import { counted } from '../../base/counted';
import type { TextNode } from '../../core/document/node';
import type { RunOverrides } from '../../core/document/text-types';
import { transactionsEnded } from '../../engines/geometry/results';
import { paragraphRanges } from '../../engines/type/layout/paragraphs';
import { effectiveRuns } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import type { TextRange } from '../../type/editing/type-session';
import {
  type RangeReplacement,
  replaceRanges,
  replaceWord,
} from '../../typography/proofing/texts/replace-ranges';
import type { TextTarget } from './text-targets';
import { wordDiff } from './word-diff';

/** What to replace: single words for corrections, or else paragraphs. The rest keeps its formatting. */
export type ReplacedParts = 'words' | 'paragraphs';

/**
 * Replaces texts as one undo step. Skips targets whose new text is null, and those that were changed since
 * the request, which is reported to the user. Returns the number of changed objects.
 */
export async function replaceTextRanges(
  app: App,
  targets: readonly TextTarget[],
  texts: readonly (string | null | undefined)[],
  label: string,
  parts: ReplacedParts = 'paragraphs',
): Promise<number> {
  const [{ doc } = { doc: null }] = targets;
  if (!doc) return 0;
  await transactionsEnded(doc);
  const edits = targets.flatMap((target, i) => {
    const next = texts[i];
    return next == null || next === target.text ? [] : [{ target, next }];
  });
  const current = edits.filter(({ target }) => isUnchanged(target));
  const count = edits.length - current.length;
  if (count)
    app.notify(
      `${counted(count, 'text was', 'texts were')} changed meanwhile and ${count === 1 ? 'stays as it is' : 'stay as they are'}.`,
    );
  if (!current.length) return 0;
  doc.transact(label, () => {
    for (const { target, next } of current) {
      const node = doc.get(target.id) as TextNode;
      doc.update(target.id, withReplaced(node, target, next, parts));
    }
  });
  const [{ target, next }] = current;
  const session = app.typeSession;
  if (session?.doc === doc && session.id === target.id)
    session.setSelection(target.start, target.start + next.length);
  return current.length;
}

function isUnchanged({ doc, id, start, end, text }: TextTarget): boolean {
  const node = doc.get(id);
  return node?.type === 'text' && node.text.slice(start, end) === text;
}

/** Returns the patch that replaces a range of a text. */
export function withReplaced(
  node: TextNode,
  place: Pick<TextTarget, 'start' | 'end'>,
  next: string,
  parts: ReplacedParts,
) {
  if (parts === 'paragraphs') return replaceRanges(node, changedParagraphs(node, place, next)) ?? {};
  const { start, end } = place;
  const edits = changedWords(node.text.slice(start, end), next).flatMap(change => {
    const word = { start: start + change.start, end: start + change.end };
    // Unchanged letters within a word keep their formatting.
    const isWord = change.end > change.start && !!change.insert;
    return isWord ? replaceWord(node, word, change.insert) : { ...word, insert: change.insert };
  });
  return replaceRanges(node, edits) ?? {};
}

function changedWords(old: string, next: string): RangeReplacement[] {
  const changes: RangeReplacement[] = [];
  let at = 0;
  let open: RangeReplacement | null = null;
  for (const { type, text } of wordDiff(old, next)) {
    if (type === 'same') {
      at += text.length;
      open = null;
      continue;
    }
    if (!open) changes.push((open = { start: at, end: at, insert: '' }));
    if (type === 'ins') open.insert += text;
    else open.end = at += text.length;
  }
  return changes;
}

/**
 * Compares texts paragraph by paragraph. If their numbers differ, the remaining ones are replaced together. A
 * new paragraph gets the most common formatting of the text that it replaces.
 */
function changedParagraphs(
  node: TextNode,
  { start, end }: Pick<TextTarget, 'start' | 'end'>,
  next: string,
): RangeReplacement[] {
  const old = node.text.slice(start, end);
  const [before, after] = [paragraphRanges(old), paragraphRanges(next)];
  const last = Math.min(before.length, after.length) - 1;
  return before.slice(0, last + 1).flatMap((paragraph, i) => {
    const place = { start: start + paragraph.start, end: i === last ? end : start + paragraph.end };
    const insert = next.slice(after[i].start, i === last ? undefined : after[i].end);
    if (node.text.slice(place.start, place.end) === insert) return [];
    return { ...place, insert, overrides: commonLook(node, place) };
  });
}

function commonLook(node: TextNode, { start, end }: TextRange): RunOverrides | undefined {
  let look: RunOverrides | undefined;
  let longest = 0;
  let at = 0;
  // An alternate glyph applies only to its own character.
  for (const { len, altGlyph: _, ...overrides } of effectiveRuns(node)) {
    const length = Math.min(end, at + len) - Math.max(start, at);
    at += len;
    if (length > longest) [look, longest] = [overrides, length];
  }
  return look;
}
