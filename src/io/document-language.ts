import type { DocumentView } from '../core/document/document-view';

/** Returns the language of most of the text, for screen readers; empty if no text has one. */
export function documentLanguage(doc: DocumentView): string {
  const lengths = new Map<string, number>();
  doc.walk(node => {
    const language = node.type === 'text' && !node.hidden && node.char.language;
    if (language && language !== 'none')
      lengths.set(language, (lengths.get(language) ?? 0) + node.text.length);
  });
  return [...lengths].sort(([, a], [, b]) => b - a)[0]?.[0] ?? '';
}
