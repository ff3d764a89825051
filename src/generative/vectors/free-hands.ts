import type { Document } from '../../core/document/document';
import { transactionsEnded } from '../../engines/geometry/results';
import type { App } from '../../shell/app/app';

/** Resolves when the user isn't editing the document, so that changes don't join the current undo step. */
export async function handsAreFree(app: App, doc: Document): Promise<void> {
  for (;;) {
    await transactionsEnded(doc);
    if (!app.input?.active) return;
    await new Promise<void>(resolve => {
      const released = new AbortController();
      const hear = () => {
        released.abort();
        // Runs after the tool has handled the release.
        setTimeout(resolve);
      };
      for (const type of ['pointerup', 'pointercancel'])
        window.addEventListener(type, hear, { signal: released.signal });
    });
  }
}

/** Whether changing the selection would interrupt the user, such as while drawing a path or typing. */
export function keepsSelection(app: App): boolean {
  return !!app.typeSession || !!app.editor?.toolsInHand().some(tool => tool.drawnPath);
}
