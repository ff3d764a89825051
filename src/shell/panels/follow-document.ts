import type { Document } from '../../core/document/document';
import { isStepHeld } from '../../editing/operations/held-step';

/**
 * Has what an open popover shows brought up to the document after an undo, a redo or any other finished change, but not
 * while a control is dragged, which knows what it shows. Answers how to end that.
 */
export function followDocument(doc: Document, refresh: () => void): () => void {
  return doc.on('change', ({ commit }) => {
    if (commit && !isStepHeld()) refresh();
  });
}
