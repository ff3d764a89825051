import { createText } from '../../core/document/create-node';
import { cleanText } from '../../engines/type/layout/characters';
import type { App } from '../../shell/app/app';
import { activeTypeSession, ensureTypeDefaults } from '../../type/attributes/type-targets';
import { clipboardWords } from '../../type/editing/text-clipboard';

/** Pastes the words of the system's clipboard: into the text being edited as its own, else as a new text. */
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
  const text = cleanText(copied);
  if (text) pasteAsText(app, text);
  else app.notify('The clipboard has no text.');
}

/** Puts a new text into the middle of the view and answers its id; null where nothing can be drawn. */
function pasteAsText(app: App, text: string): string | null {
  const { editor } = app;
  if (!editor) return null;
  if (!editor.canDrawInTarget()) {
    app.notify('The target layer is locked or hidden.');
    return null;
  }
  const { char, para, fill, stroke, strokeWidth } = ensureTypeDefaults(app);
  const { x, y } = editor.view.center;
  const node = createText(text, x, y, {
    char: { ...char },
    para: { ...para, align: 'center' },
    ...{ fill, stroke, strokeWidth },
  });
  const id = editor.doc.transact('Paste', () => editor.insertDrawn(node));
  editor.select([id]);
  return id;
}
