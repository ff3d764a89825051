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

/** The same for documents, however many windows show one. */
export function eachDocument(app: App, begin: (doc: Document) => unknown): void {
  const known = new WeakSet<Document>();
  eachEditor(app, ({ doc }) => {
    if (known.has(doc)) return;
    known.add(doc);
    begin(doc);
  });
}
