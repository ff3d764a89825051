import type { Document } from '../../../core/document/document';
import type { App } from '../../../shell/app/app';
import { rewriteText, rewriteTexts } from '../texts/document-texts';
import { rewriteKeptWords } from '../texts/kept-words';
import { replaceInWords, replaceRanges, replaceWord } from '../texts/replace-ranges';
import { type SpellingIssue, wordsOf } from './check-text';

/** Replaces an unknown word, or deletes a repeated one. Returns the offset at which the check continues. */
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
      const edits = repeated ? [{ start: from, end, insert: '' }] : replaceWord(node, { start, end }, text);
      return replaceRanges(node, edits);
    }),
  );
  const next = repeated ? from : start + text.length;
  // Moves the caret of an open editing session behind the word.
  if (app.typeSession?.id === id) app.typeSession.setSelection(next, next);
  return next;
}

/** Replaces all occurrences of a word in one undo step. Matches the exact spelling. Returns their number. */
export function mendEverywhere(
  app: App,
  doc: Document,
  ids: ReadonlySet<string>,
  word: string,
  insert: string,
): number {
  let count = 0;
  const placesIn = (text: string) => [...wordsOf(text)].filter(found => found.word === word);
  doc.transact('Change All Spelling', () => {
    rewriteTexts(doc, ({ id, node }) => {
      const places = ids.has(id) ? placesIn(node.text) : [];
      count += places.length;
      return replaceRanges(
        node,
        places.flatMap(place => replaceWord(node, place, insert)),
      );
    });
    rewriteKeptWords(doc, (words, { texts, isShown }) => {
      if (!texts.some(id => ids.has(id))) return words;
      const places = placesIn(words);
      if (!isShown) count += places.length;
      return replaceInWords(words, places, insert);
    });
  });
  app.typeSession?.changed();
  return count;
}
