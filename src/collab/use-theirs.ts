import { deepEqual } from '../base/equal';
import type { Document } from '../core/document/document';
import type { NodePatch } from '../core/document/node';
import { fieldsOf } from '../core/document/record-fields';
import type { App } from '../shell/app/app';
import type { CoveredWork } from './session/covered-work';

/** Long enough to look at the drawing. */
const NOTICE_MS = 60_000;

/** Says that work of others lies under what was done without a line, and shows it in one step if that is wanted. */
export function tellCovered(app: App, doc: Document, covered: CoveredWork): void {
  const mine = new Map(Array.from(covered.keys(), id => [id, doc.get(id)]));
  const useTheirs = () => {
    if (!app.editors.some(editor => editor.doc === doc)) return;
    doc.transact('Use Changes of Others', () => {
      for (const [id, fields] of covered) {
        const now = doc.get(id);
        if (!now) continue;
        // What was changed again since is newer than theirs.
        const same = [...fields].filter(([name]) =>
          deepEqual(fieldsOf(now)[name], fieldsOf(mine.get(id))[name]),
        );
        doc.update(id, Object.fromEntries(same.map(([name, { theirs }]) => [name, theirs])) as NodePatch);
      }
    });
  };
  const objects = covered.size === 1 ? 'an object' : `${covered.size} objects`;
  app.notify(
    `While you were offline, others also changed ${objects} that you have changed. Your changes are shown.`,
    { action: { label: 'Use Theirs', run: () => void app.commands.attempt(useTheirs) }, timeout: NOTICE_MS },
  );
}
