import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';

declare module '../../core/editor/editor' {
  interface EditorExtras {
    /** For a further window on a document: the first one. */
    windowOf?: Editor;
  }
}

/** Adds a further window on the document of an editor, without showing it. */
export function addWindow(app: App, editor: Editor): Editor {
  const number = app.editors.filter(({ doc }) => doc === editor.doc).length + 1;
  const added = app.addDocument(editor.doc, { file: editor.file, activate: false });
  followFirstWindow(added, editor.windowOf ?? editor, number);
  return added;
}

/** Has a window show what another one shows, at the same zoom. */
export function showSamePlace(window: Editor, { view }: Editor): void {
  const { width, height, dpr } = view;
  window.viewInitialized = true;
  window.view.set({ ...view.snapshot(), width, height, dpr });
}

/** All windows of a document are saved to one file, and named after it. */
function followFirstWindow(editor: Editor, first: Editor, number: number): void {
  editor.windowOf = first;
  Object.defineProperties(editor, {
    title: { get: () => `${first.name}:${number}` },
    file: {
      get: () => first.file,
      set: (file: Editor['file']) => {
        first.file = file;
      },
    },
  });
}
