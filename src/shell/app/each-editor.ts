import type { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import type { App } from './app';

/** Calls back once for every editor: for the active one at once, for others when they first become active. */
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
 * The same for documents, however many windows show one. What `begin` answers is called when the last of them is closed:
 * whatever outlives the document has to let go of it there.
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
