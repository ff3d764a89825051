/*
 * Checks that closed documents can be garbage collected. A document is parsed, shown in the
 * panels, edited and closed, and what comes back is a weak reference, which the test polls until
 * it is empty.
 */
import { expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { Document } from '../../src/core/document/document';
import { parseDocument } from '../../src/files/format/read-document';
import type { App } from '../../src/shell/app/app';
import { startHand } from '../fixtures/hand';
import { installFeatures } from '../fixtures/whole-program';

const frame = () => new Promise(resolve => requestAnimationFrame(resolve));

/** Opens a drawing with everything in it, works on it with all panels in turn, and closes it. */
async function workAndClose(app: App): Promise<WeakRef<Document>> {
  const piece = await fetch(new URL('../journeys/pieces/Lantern Coast.tessary', import.meta.url));
  const { doc } = await parseDocument(await piece.arrayBuffer());
  const editor = app.addDocument(doc);
  for (const { id } of app.panelClasses) {
    app.openPanel(id);
    editor.select(doc.layers.flatMap(({ children }) => children ?? []));
    await frame();
  }
  for (const id of ['object.group', 'edit.duplicate', 'edit.undo']) await app.commands.run(id);
  await app.closeDocument(editor, { force: true });
  // A strong reference returned here would itself keep the document alive. `doc` and `editor` go
  // out of scope with the function.
  return new WeakRef(doc);
}

test('nothing holds on to a document that was closed', async () => {
  const hand = await startHand(Document.create(), installFeatures);
  const closed = [await workAndClose(hand.app), await workAndClose(hand.app)];
  await vi.waitFor(
    async () => {
      // Engines collect when they like, so a collection is asked for before each look, within the
      // 20 seconds.
      await cdp().send('HeapProfiler.collectGarbage');
      expect(closed.map(each => each.deref()?.name)).toEqual([undefined, undefined]);
    },
    { timeout: 20_000, interval: 500 },
  );
  hand.close();
});
