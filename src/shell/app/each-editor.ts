import type { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import type { App } from './app';

/**
 * Calls `begin` once per editor: immediately for the active one, for others when they first become active.
 */
export function eachEditor(app: App, begin: (editor: Editor) => unknown): void {
  const known = new WeakSet<Editor>();
  const meet = (editor: Editor | null): void => {
    if (!editor || known.has(editor)) return;
    known.add(editor);
    begin(editor);
  };
  app.on('active-editor', meet);
  meet(app.editor);
}

/**
 * Like `eachEditor`, but once per document, even if several windows show it. The function that `begin`
 * returns runs when the last window closes and must release all references to the document.
 */
export function eachDocument(app: App, begin: (doc: Document) => () => void): void {
  const ends = new Map<Document, () => void>();
  eachEditor(app, ({ doc }) => {
    if (!ends.has(doc)) ends.set(doc, begin(doc));
  });
  const end = (doc: Document) => {
    const finish = ends.get(doc);
    ends.delete(doc);
    finish?.();
  };
  app.on('closed', ({ doc }) => app.editors.every(editor => editor.doc !== doc) && end(doc));
  app.own(() => {
    for (const doc of ends.keys()) end(doc);
  });
}
