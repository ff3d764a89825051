import type { Document } from '../core/document/document';
import type { Editor } from '../core/editor/editor';
import type { FileBinding } from '../core/editor/editor-types';
import type { App } from '../shell/app/app';
import { addWindow, showSamePlace } from '../shell/workspace/further-windows';

/**
 * Replaces a document in all of its windows, which keep their position and zoom. Returns the new editor.
 */
export async function replaceDocument(
  app: App,
  editor: Editor,
  doc: Document,
  file: FileBinding,
): Promise<Editor> {
  const { editors } = app;
  const replacements = new Map<Editor, Editor>();
  for (const old of editors.filter(each => each.doc === editor.doc)) {
    const [first] = replacements.values();
    const window = first ? addWindow(app, first) : app.addDocument(doc, { file, activate: false });
    replacements.set(old, window);
    editors.splice(editors.indexOf(window), 1);
    editors.splice(editors.indexOf(old), 0, window);
  }
  for (const old of replacements.keys()) await app.closeDocument(old, { force: true });
  const replacement = replacements.get(editor)!;
  app.activate(replacement);
  for (const [old, window] of replacements) {
    showSamePlace(window, old);
    window.viewChanged();
  }
  return replacement;
}
