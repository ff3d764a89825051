import type { TextNode } from '../../core/document/node';
import { loadTextFonts } from '../../engines/type/fonts/load-text-fonts';
import { meterOf } from '../../engines/type/layout/font-meter';
import { styleAt } from '../../engines/type/layout/styled-ranges';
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
export async function changeCase(app: App, mode: LetterCase): Promise<void> {
  const { editor } = app;
  if (!editor) return;
  const session = activeTypeSession(app);
  const edited = session?.node;
  const chosen = edited ? [edited] : selectedStoryHeads(editor);
  if (mode === 'upper') await loadSharpS(chosen);
  const label = `Change Case to ${CASE_NAMES[mode]}`;
  if (session) {
    const { node, range } = session;
    if (!node || activeTypeSession(app) !== session) return;
    const { start, end } = range.end > range.start ? range : wordRangeAt(node.text, range.start);
    const changed = inCase(node, mode, start, end);
    session.edit(label, { text: node.text.slice(0, start) + changed + node.text.slice(end) });
    session.changed();
    return;
  }
  const { doc } = editor;
  // Others may be selected by now, and these be deleted.
  const texts = chosen.map(({ id }) => doc.get(id)).filter(node => node?.type === 'text');
  if (!texts.length) return;
  doc.transact(label, () => {
    for (const node of texts) doc.update(node.id, { text: inCase(node, mode) });
  });
}

/** Not every font has a capital of the sharp s, and those that have it may keep it in a file of its own. */
async function loadSharpS(texts: readonly TextNode[]): Promise<void> {
  const sharp = texts.filter(({ text }) => text.includes('ß'));
  if (sharp.length)
    await loadTextFonts(sharp.map(each => ({ ...each, text: each.text.replaceAll('ß', 'ẞ') })));
}

function inCase(node: TextNode, mode: LetterCase, start = 0, end = node.text.length): string {
  const text = convertCase(node.text.slice(start, end), mode);
  if (mode !== 'upper') return text;
  return text.replace(/ß/g, (letter, at) => (meterOf(styleAt(node, start + at)).has('ẞ') ? 'ẞ' : letter));
}
