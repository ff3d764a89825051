import type { Document } from '../../core/document/document';
import { transactionsEnded } from '../../engines/geometry/results';
import type { App } from '../../shell/app/app';

/** Resolves once nobody is in the midst of an edit of the document: what came meanwhile would become a part of it. */
export async function handsAreFree(app: App, doc: Document): Promise<void> {
  for (;;) {
    await transactionsEnded(doc);
    if (!app.input?.active) return;
    await new Promise<void>(resolve => {
      const released = new AbortController();
      const hear = () => {
        released.abort();
        // The tool hears of the release first.
        setTimeout(resolve);
      };
      for (const type of ['pointerup', 'pointercancel'])
        window.addEventListener(type, hear, { signal: released.signal });
    });
  }
}

/** Whether another selection would end what somebody is doing step by step, such as a path or a text. */
export function keepsSelection(app: App): boolean {
  return !!app.typeSession || !!app.editor?.toolsInHand().some(tool => tool.drawnPath);
}
