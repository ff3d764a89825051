import type { DocumentView } from '../../core/document/document-view';

/**
 * Returns true if the only transformed object is a text. Its handles then resize the frame, not the letters.
 */
export function isTextAlone(doc: DocumentView, ids: readonly string[]): boolean {
  return ids.length === 1 && doc.get(ids[0])?.type === 'text';
}
