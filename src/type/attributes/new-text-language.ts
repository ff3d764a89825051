import type { Document } from '../../core/document/document';
import { styledRanges } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { ensureTypeDefaults } from './type-targets';
import './default-language';

/** The language that somebody has chosen for new type, else that of the document's other texts, else the default. */
export function newTextLanguage(app: App): string {
  const { language } = ensureTypeDefaults(app).char;
  const isChosen = language !== app.prefs.get('defaultLanguage');
  return isChosen || !app.editor ? language : (mainLanguage(app.editor.doc) ?? language);
}

/** The language in which most of a document's letters are set; null without a text. */
function mainLanguage(doc: Document): string | null {
  const letters = new Map<string, number>();
  for (const node of doc.leaves()) {
    if (node.type !== 'text') continue;
    for (const { start, end, style } of styledRanges(node))
      letters.set(style.language, (letters.get(style.language) ?? 0) + end - start);
  }
  const [most] = [...letters].sort(([, a], [, b]) => b - a);
  return most && most[1] > 0 ? most[0] || null : null;
}
