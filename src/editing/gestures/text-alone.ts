import type { DocumentView } from '../../core/document/document-view';

/** Whether nothing but one text is transformed: its own handles change its frame, and its letters keep their size. */
export function isTextAlone(doc: DocumentView, ids: readonly string[]): boolean {
  return ids.length === 1 && doc.get(ids[0])?.type === 'text';
}
