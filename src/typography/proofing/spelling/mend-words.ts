import type { Document } from '../../../core/document/document';
import type { TextNode } from '../../../core/document/node';
import type { App } from '../../../shell/app/app';
import { replaceText, type TextPatch } from '../../../type/engine/restyle-text';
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
  const [first, insert] = repeated ? [from, ''] : [start, text];
  const node = doc.get(id);
  if (node?.type !== 'text') return first;
  doc.transact(repeated ? 'Delete Repeated Word' : 'Change Spelling', () =>
    doc.update(id, replaceText(node, first, end, insert)),
  );
  placeCaret(app, id, first + insert.length);
  return first + insert.length;
}

/** Puts a text in the place of a word wherever it is written like that, as one step. Answers how often it was. */
export function mendEverywhere(
  app: App,
  doc: Document,
  ids: readonly string[],
  word: string,
  text: string,
): number {
  let count = 0;
  doc.transact('Change All Spelling', () => {
    for (const id of ids) {
      const node = doc.get(id);
      if (node?.type !== 'text') continue;
      const places = [...wordsOf(node.text)].filter(found => found.word === word);
      if (!places.length) continue;
      count += places.length;
      let changed = node;
      // From the last one on, so that the places of those before it hold.
      for (const { start, end } of places.reverse())
        changed = { ...changed, ...replaceText(changed, start, end, text) } as TextNode;
      const { runs, paras, char, fill, stroke, strokeWidth } = changed;
      const patch: TextPatch = { text: changed.text, runs, paras, char, fill, stroke, strokeWidth };
      doc.update(id, patch);
    }
  });
  app.typeSession?.changed();
  return count;
}

/** Whoever edits the text goes on behind the mended word. */
function placeCaret({ typeSession }: App, id: string, offset: number): void {
  if (typeSession?.id === id) typeSession.setSelection(offset, offset);
}
