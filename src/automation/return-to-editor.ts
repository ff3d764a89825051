import { UserError } from '../base/user-error';
import type { Editor } from '../core/editor/editor';
import type { App } from '../shell/app/app';

/**
 * Activates the document in which an automatic task began, so that the rest isn't applied to another one.
 * Throws if the document was closed.
 */
export function returnToEditor(app: App, editor: Editor): void {
  if (!app.editors.includes(editor)) throw new UserError('The document was closed.');
  app.activate(editor);
}
