import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';

/** Reads a node, but returns undefined if its artwork can't be generated. Drawing it reports the error. */
export function nodeIfMade(doc: DocumentView, id: string): Node | undefined {
  try {
    return doc.get(id);
  } catch {
    return undefined;
  }
}

/** Returns a view that skips artwork that can't be generated instead of throwing. */
export function shownOnScreen(view: DocumentView): DocumentView {
  let shown = onScreen.get(view);
  if (!shown) {
    const get = (id: string) => nodeIfMade(view, id);
    onScreen.set(view, (shown = Object.create(view, { get: { value: get } }) as DocumentView));
  }
  return shown;
}

const onScreen = new WeakMap<DocumentView, DocumentView>();
