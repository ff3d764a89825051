import type { Document } from '../../../core/document/document';
import type { App } from '../../../shell/app/app';
import { rewriteText, rewriteTexts } from '../texts/document-texts';
import { replaceRanges, replaceWord } from '../texts/replace-ranges';
import { type SpellingIssue, wordsOf } from './check-text';

/** Puts a text in the place of an unknown word, or takes a repeated one out. Answers where the text goes on. */
export function mendWord(
  app: App,
  doc: Document,
  id: string,
  { kind, start, end, from = start }: SpellingIssue,
  text: string,
): number {
  const repeated = kind === 'repeated';
  doc.transact(repeated ? 'Delete Repeated Word' : 'Change Spelling', () =>
    rewriteText(doc, id, node => {
      const edit = repeated ? { start: from, end, insert: '' } : replaceWord(node, { start, end }, text);
      return replaceRanges(node, [edit])!;
    }),
  );
  const next = repeated ? from : start + text.length;
  // Whoever edits the text goes on behind the word.
  if (app.typeSession?.id === id) app.typeSession.setSelection(next, next);
  return next;
}

/** Puts a text in the place of a word wherever it is written like that, as one step. Answers how often it was. */
export function mendEverywhere(
  app: App,
  doc: Document,
  ids: ReadonlySet<string>,
  word: string,
  insert: string,
): number {
  let count = 0;
  doc.transact('Change All Spelling', () =>
    rewriteTexts(doc, ({ id, node }) => {
      const places = ids.has(id) ? [...wordsOf(node.text)].filter(found => found.word === word) : [];
      count += places.length;
      return replaceRanges(
        node,
        places.map(place => replaceWord(node, place, insert)),
      );
    }),
  );
  app.typeSession?.changed();
  return count;
}
