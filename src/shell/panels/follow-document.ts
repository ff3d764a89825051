import type { Document } from '../../core/document/document';
import { isStepHeld } from '../../editing/operations/held-step';

/**
 * Calls `refresh` after each committed change of the document, including undo and redo, but not while a
 * control is being dragged. For open popovers. Returns a function that stops it.
 */
export function followDocument(doc: Document, refresh: () => void): () => void {
  return doc.on('change', ({ commit }) => {
    if (commit && !isStepHeld()) refresh();
  });
}
