import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { storyHead } from '../stories/story-frames';
import { endEditing } from './end-editing';
import { TypeSession } from './type-session';

/**
 * Starts editing the story of a text, with the caret at its end. Returns the current session if it is already
 * being edited, and null if it is locked. Keys only reach it while a type tool is active.
 */
export function beginEditing(app: App, editor: Editor, id: string): TypeSession | null {
  const node = editor.doc.get(id);
  if (node?.type !== 'text' || editor.doc.isLocked(id)) return null;
  const head = storyHead(editor.doc, node);
  const open = app.typeSession;
  if (open?.id === head.id && open.editor === editor) return open;
  endEditing(app);
  const session = new TypeSession(app, editor, head.id, { caret: head.text.length });
  app.typeSession = session;
  session.focus();
  return session;
}
