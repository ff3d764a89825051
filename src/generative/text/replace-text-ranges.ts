import { counted } from '../../base/counted';
import type { TextNode } from '../../core/document/node';
import type { App } from '../../shell/app/app';
import {
  type RangeReplacement,
  replaceRanges,
  replaceWord,
} from '../../typography/proofing/texts/replace-ranges';
import { handsAreFree } from '../vectors/free-hands';
import type { TextTarget } from './text-targets';
import { wordDiff } from './word-diff';

/** What of a text is replaced: single words in corrections, else one paragraph after the other. What stays keeps its look. */
export type ReplacedParts = 'words' | 'paragraphs';

/**
 * Puts new texts in the place of others, as one step; null leaves a text alone. So does a change that somebody has made
 * since the service was asked, and people are told. Answers how many objects have changed.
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
  await handsAreFree(app, doc);
  const edits = targets.flatMap((target, i) => {
    const text = texts[i];
    return text == null || text === target.text ? [] : [{ target, text }];
  });
  const current = edits.filter(({ target }) => isUnchanged(target));
  const count = edits.length - current.length;
  if (count)
    app.notify(
      `${counted(count, 'text was', 'texts were')} changed meanwhile and ${count === 1 ? 'stays as it is' : 'stay as they are'}.`,
    );
  if (!current.length) return 0;
  doc.transact(label, () => {
    for (const { target, text } of current) {
      const node = doc.get(target.id) as TextNode;
      doc.update(target.id, withReplaced(node, target, text, parts));
    }
  });
  const [{ target, text }] = current;
  const session = app.typeSession;
  if (session?.doc === doc && session.id === target.id)
    session.setSelection(target.start, target.start + text.length);
  return current.length;
}

function isUnchanged({ doc, id, start, end, text }: TextTarget): boolean {
  const node = doc.get(id);
  return node?.type === 'text' && node.text.slice(start, end) === text;
}

/** The patch that puts a text in the place of a stretch of another. */
export function withReplaced(
  node: TextNode,
  { start, end }: Pick<TextTarget, 'start' | 'end'>,
  text: string,
  parts: ReplacedParts,
) {
  const old = node.text.slice(start, end);
  const changes = parts === 'words' ? changedWords(old, text) : changedParagraphs(old, text);
  const edits = changes.map(change => {
    const place = { start: start + change.start, end: start + change.end };
    // Within a word, letters that stay keep their looks.
    const isWord = parts === 'words' && change.end > change.start && !!change.insert;
    return isWord ? replaceWord(node, place, change.insert) : { ...place, insert: change.insert };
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

/** Each paragraph by itself where there are as many as before, else all at once. */
function changedParagraphs(old: string, next: string): RangeReplacement[] {
  const [before, after] = [old.split('\n'), next.split('\n')];
  if (before.length !== after.length) return [{ start: 0, end: old.length, insert: next }];
  let at = 0;
  return before.flatMap((paragraph, i) => {
    const start = at;
    at += paragraph.length + 1;
    return paragraph === after[i] ? [] : [{ start, end: start + paragraph.length, insert: after[i] }];
  });
}
