import { deepEqual } from '../base/equal';
import type { Document } from '../core/document/document';
import type { Node, NodePatch } from '../core/document/node';
import { fieldsOf } from '../core/document/record-fields';
import type { App } from '../shell/app/app';
import type { CoveredWork } from './session/covered-work';

/** Long enough to look at the drawing. */
const NOTICE_MS = 60_000;

/**
 * Says which work of others can't be seen because of what was done without a line. What lies under one's own is shown in one
 * step if that is wanted; what was deleted comes back by Undo, as the others had made it. Where one's own work was sent
 * without opening the drawing, that is `elsewhere`, and opened to show theirs.
 */
export function tellCovered(
  app: App,
  doc: Document,
  covered: CoveredWork,
  elsewhere?: { name: string; open(): Promise<Document> },
): void {
  const isShown = ([id]: [string, unknown]) => doc.has(id);
  const changed: CoveredWork = new Map([...covered].filter(isShown));
  const deleted = covered.size - changed.size;
  const place = elsewhere ? ` in "${elsewhere.name}"` : '';
  if (deleted) {
    const wayBack = doc.canUndo ? ' Undo brings back what they made.' : '';
    app.notify(
      `While you were offline, others changed ${objects(deleted)}${place} that you have deleted.${wayBack}`,
      { timeout: NOTICE_MS },
    );
  }
  if (!changed.size) return;
  const mine = new Map(Array.from(changed.keys(), id => [id, doc.get(id)]));
  const useTheirs = async () => {
    const shown = elsewhere ? await elsewhere.open() : doc;
    if (app.editors.some(editor => editor.doc === shown)) showTheirs(shown, changed, mine);
  };
  app.notify(
    `While you were offline, others also changed ${objects(changed.size)}${place} that you have changed. Your changes are shown.`,
    { action: { label: 'Use Theirs', run: () => void app.commands.attempt(useTheirs) }, timeout: NOTICE_MS },
  );
}

const objects = (count: number): string => (count === 1 ? 'an object' : `${count} objects`);

/** What was changed again since the nodes were like `mine` is newer than theirs, and stays. */
function showTheirs(doc: Document, theirs: CoveredWork, mine: ReadonlyMap<string, Node | undefined>): void {
  doc.transact('Use Changes of Others', () => {
    for (const [id, fields] of theirs) {
      const now = doc.get(id);
      if (!now) continue;
      const same = [...fields].filter(([name]) =>
        deepEqual(fieldsOf(now)[name], fieldsOf(mine.get(id))[name]),
      );
      doc.update(id, Object.fromEntries(same.map(([name, { theirs }]) => [name, theirs])) as NodePatch);
    }
  });
}
