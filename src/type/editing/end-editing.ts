import { deepEqual } from '../../base/equal';
import { isBoundText } from '../../core/document/text-content';
import type { App } from '../../shell/app/app';
import type { TypeSession } from './type-session';

declare module '../../shell/app/app' {
  interface AppExtras {
    /** The text being edited, or null. There is never more than one, and none that has ended. */
    typeSession?: TypeSession | null;
  }
  interface AppEvents {
    /** The caret, range, or text of the edited text has changed. */
    'text-selection': TypeSession;
  }
}

/**
 * Ends text editing and selects the text, unless `select` is false. Deletes empty point text, which would be
 * invisible, and an unchanged placeholder that the user may not have wanted (`unasked`).
 */
export function endEditing(app: App, { select = true } = {}): void {
  const session = app.typeSession;
  if (!session) return;
  app.typeSession = null;
  const { editor, doc, id, frameId, unasked } = session;
  session.end();
  const node = doc.get(id);
  const empty = node?.type === 'text' && node.kind === 'point' && !node.text && !isBoundText(node);
  const isLeftOver = !!unasked && deepEqual(node, unasked);
  if (node && (empty || isLeftOver) && !doc.readOnly) {
    const isLastStep = doc.undoStack.at(-1)?.coalesce === `new ${id}` && !doc.canRedo;
    if (isLeftOver && isLastStep) doc.takeBack();
    else doc.transact('Clear', () => doc.remove(id));
    editor.clearSelection();
  } else if (node && select) editor.select([frameId]);
  else editor.clearSelection();
  editor.emit('overlay');
}
