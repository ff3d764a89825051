import { convertCase, wordRangeAt } from '../../engines/type/layout/words';
import type { App } from '../../shell/app/app';
import { activeTypeSession, selectedStoryHeads } from '../attributes/type-targets';

const CASE_NAMES = {
  upper: 'UPPERCASE',
  lower: 'lowercase',
  title: 'Title Case',
  sentence: 'Sentence case',
} as const;

export type LetterCase = keyof typeof CASE_NAMES;

/** Changes the case of the selected characters, of the word at a caret, or of whole texts. */
export function changeCase(app: App, mode: LetterCase): void {
  const label = `Change Case to ${CASE_NAMES[mode]}`;
  const session = activeTypeSession(app);
  if (session) {
    const { node, range } = session;
    if (!node) return;
    const { start, end } = range.end > range.start ? range : wordRangeAt(node.text, range.start);
    const changed = convertCase(node.text.slice(start, end), mode);
    session.edit(label, { text: node.text.slice(0, start) + changed + node.text.slice(end) });
    session.changed();
    return;
  }
  const heads = app.editor ? selectedStoryHeads(app.editor) : [];
  if (!heads.length) return;
  const { doc } = app.editor!;
  doc.transact(label, () => {
    for (const { id, text } of heads) doc.update(id, { text: convertCase(text, mode) });
  });
}
