import { convertCase } from '../../engines/type/layout/words';
import type { App } from '../../shell/app/app';
import { activeTypeSession, selectedStoryHeads } from '../attributes/type-targets';

const CASE_NAMES = {
  upper: 'UPPERCASE',
  lower: 'lowercase',
  title: 'Title Case',
  sentence: 'Sentence case',
} as const;

export type LetterCase = keyof typeof CASE_NAMES;

/** Changes the case of the selected characters or of whole texts. */
export function changeCase(app: App, mode: LetterCase): void {
  const { editor } = app;
  if (!editor) return;
  const label = `Change Case to ${CASE_NAMES[mode]}`;
  const session = activeTypeSession(app);
  if (session) {
    const { node, range } = session;
    if (!node) return;
    const { text } = node;
    const { start, end } = range.end > range.start ? range : { start: 0, end: text.length };
    const changed = convertCase(text.slice(start, end), mode);
    session.edit(label, { text: text.slice(0, start) + changed + text.slice(end) });
    session.changed();
    return;
  }
  const texts = selectedStoryHeads(editor);
  if (!texts.length) return;
  editor.doc.transact(label, () => {
    for (const { id, text } of texts) editor.doc.update(id, { text: convertCase(text, mode) });
  });
}
