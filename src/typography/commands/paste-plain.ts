/*
 * Pastes the clipboard without formatting. An active text session does the whole job itself;
 * otherwise the clipboard is read here, cleaned and placed as a new centered text with the current
 * type defaults. Each failure ends in a notification and leaves the document as it was.
 */
import { createText } from '../../core/document/create-node';
import { cleanText } from '../../engines/type/layout/characters';
import type { App } from '../../shell/app/app';
import { activeTypeSession, ensureTypeDefaults } from '../../type/attributes/type-targets';
import { clipboardWords } from '../../type/editing/text-clipboard';

/** Pastes the clipboard as plain text, into the edited text or as a new object. */
export async function pastePlain(app: App): Promise<void> {
  const session = activeTypeSession(app);
  if (session) {
    await session.clipboardPaste({ plain: true });
    return;
  }
  let copied: string;
  try {
    copied = await clipboardWords();
  } catch {
    app.notify('The browser blocked clipboard access.', { error: true });
    return;
  }
  // Cleaning can leave nothing, so the check for empty text comes after it.
  const text = cleanText(copied);
  if (text) pasteAsText(app, text);
  else app.notify('The clipboard has no text.');
}

/** Creates a text in the center of the view. */
function pasteAsText(app: App, text: string): void {
  const { editor } = app;
  if (!editor) return;
  if (!editor.canDrawInTarget()) {
    app.notify('The target layer is locked or hidden.');
    return;
  }
  const { char, para, fill, stroke, strokeWidth } = ensureTypeDefaults(app);
  const { x, y } = editor.view.center;
  // The character and paragraph defaults are copied, so the new node doesn't share these objects
  // with them.
  const node = createText(text, x, y, {
    char: { ...char },
    para: { ...para, align: 'center' },
    fill,
    stroke,
    strokeWidth,
  });
  const id = editor.doc.transact('Paste', () => editor.insertDrawn(node));
  editor.select([id]);
}
