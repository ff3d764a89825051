/*
 * Writes new texts over ranges of existing text nodes, in a single transaction and only where the
 * range still holds the text that was sent out. How a node is patched is up to the `reword`
 * callback. `correctText` is one such callback: it turns a word diff into small edits instead of
 * replacing the whole range.
 */
import { pluralCount } from '../../base/plural-count';
import type { TextNode } from '../../core/document/node';
import { transactionsEnded } from '../../editing/operations/results';
import type { TextPatch } from '../../engines/type/layout/restyle-text';
import { rewordText } from '../../engines/type/layout/reword-text';
import type { App } from '../../shell/app/app';
import type { TextRange } from '../../type/editing/type-session';
import {
  type RangeReplacement,
  replaceRanges,
  replaceWord,
} from '../../typography/proofing/texts/replace-ranges';
import type { TextTarget } from './text-targets';
import { wordDiff } from './word-diff';

/**
 * Replaces texts as one undo step. Skips targets whose new text is null, and those that were changed since
 * the request, which is reported to the user. `reword` returns the patch for each. Returns the number of
 * changed objects.
 */
export async function replaceTextRanges(
  app: App,
  targets: readonly TextTarget[],
  texts: readonly (string | null | undefined)[],
  label: string,
  reword: (node: TextNode, text: string, range: TextRange) => TextPatch = rewordText,
): Promise<number> {
  // The first target's document serves for the transaction, so all targets must belong to it. An
  // empty list gives null here and returns 0.
  const [{ doc } = { doc: null }] = targets;
  if (!doc) return 0;
  // Has to come before the comparison below, which must see the text as those transactions leave
  // it.
  await transactionsEnded(doc);
  const edits = targets.flatMap((target, i) => {
    const next = texts[i];
    return next == null || next === target.text ? [] : [{ target, next }];
  });
  const current = edits.filter(({ target }) => isUnchanged(target));
  const count = edits.length - current.length;
  if (count)
    app.notify(
      `${pluralCount(count, 'text was', 'texts were')} changed meanwhile and ${count === 1 ? 'stays as it is' : 'stay as they are'}.`,
    );
  if (!current.length) return 0;
  // The ranges were compared above and are not shifted between updates, so this counts on one
  // target per text node.
  doc.transact(label, () => {
    for (const { target, next } of current) {
      const node = doc.get(target.id) as TextNode;
      doc.update(target.id, reword(node, next, target));
    }
  });
  const [{ target, next }] = current;
  // The new text may differ in length, so an open session on the first changed text selects it
  // anew: from 10, a text of 5 characters gives 10 to 15.
  const session = app.typeSession;
  if (session?.doc === doc && session.id === target.id)
    session.setSelection(target.start, target.start + next.length);
  return current.length;
}

/**
 * A node that was deleted or is no longer text counts as changed, as does one where an insertion
 * before the range has shifted the letters.
 */
function isUnchanged({ doc, id, start, end, text }: TextTarget): boolean {
  const node = doc.get(id);
  return node?.type === 'text' && node.text.slice(start, end) === text;
}

/** Like `rewordText`, for corrections: words that are still the same stay untouched. */
export function correctText(node: TextNode, text: string, { start, end }: TextRange): TextPatch {
  // The diff counts from the start of the range, while the edits need positions in the whole node,
  // so `start` is added.
  const edits = changedWords(node.text.slice(start, end), text).flatMap(change => {
    const word = { start: start + change.start, end: start + change.end };
    // Unchanged letters within a word keep their formatting.
    const isWord = change.end > change.start && !!change.insert;
    return isWord ? replaceWord(node, word, change.insert) : { ...word, insert: change.insert };
  });
  return replaceRanges(node, edits) ?? {};
}

/**
 * Joins neighboring deletions and insertions into one change, with positions in the old text. The
 * parts same "a ", del "teh", ins "the", same " cat" give start 2, end 5 and insert "the".
 */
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
    // The pushed object stays open and is extended by the parts that follow, until an unchanged
    // part closes it.
    if (!open) changes.push((open = { start: at, end: at, insert: '' }));
    if (type === 'ins') open.insert += text;
    else open.end = at += text.length;
  }
  return changes;
}
