import { UserError } from '../base/user-error';
import type { Editor } from '../core/editor/editor';
import type { App } from '../shell/app/app';

/**
 * Makes the document active again that automatic work began in: whoever looks at another one meanwhile doesn't want the
 * rest done to that. Fails when it was closed.
 */
export function returnToEditor(app: App, editor: Editor): void {
  if (!app.editors.includes(editor)) throw new UserError('The document was closed.');
  app.activate(editor);
}
