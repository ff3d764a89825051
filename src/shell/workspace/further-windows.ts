import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';

declare module '../../core/editor/editor' {
  interface EditorExtras {
    /** The first window of the same document, for additional windows. */
    windowOf?: Editor;
  }
}

/** Adds another window of an editor's document, without activating it. */
export function addWindow(app: App, editor: Editor): Editor {
  const number = app.editors.filter(({ doc }) => doc === editor.doc).length + 1;
  const added = app.addDocument(editor.doc, { file: editor.file, activate: false });
  followFirstWindow(added, editor.windowOf ?? editor, number);
  return added;
}

/** Copies the view of another window. */
export function showSamePlace(window: Editor, { view }: Editor): void {
  const { width, height, dpr } = view;
  window.viewInitialized = true;
  window.view.set({ ...view.snapshot(), width, height, dpr });
}

/** Makes a window share the file and name of the first window of its document. */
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
