/*
 * Tests a document's snapshots and the History panel in a running app. Every test starts with a
 * new app and an open document, "Plan", that already has its opening snapshot. Snapshots are
 * changed through their functions or through the panel's DOM. The panel and its dialogs appear
 * asynchronously, so checks on them wait.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { drawLine, openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { installVersions } from './install';
import { addSnapshot, deleteSnapshot, documentSnapshots, revertToSnapshot } from './snapshots';

let app: App;
let editor: Editor;

// Creating the document queues a microtask that takes its opening snapshot. Yielding once lets it
// run, or the tests would miss the "Plan" entry.
beforeEach(async () => {
  app = await openApp(installVersions);
  editor = app.newDocument({ name: 'Plan' });
  await Promise.resolve();
});

const panel = () => app.root.querySelector<HTMLElement>('.panel-history')!;
const names = () => documentSnapshots(editor.doc).map(({ name }) => name);

it('keeps each document as it was opened, and brings it back as one step', () => {
  const other = app.newDocument({ name: 'Other' });
  app.activate(editor);
  app.activate(other);
  app.activate(editor);
  expect(names()).toEqual(['Plan']);
  editor.select([drawLine(editor)]);
  expect(revertToSnapshot(editor, documentSnapshots(editor.doc)[0].id)).toBe(true);
  // The drawn line was selected but isn't part of the snapshot, so reverting drops it from the
  // selection too.
  expect([editor.doc.leaves().length, editor.selection.size, editor.doc.undoLabel]).toEqual([
    0,
    0,
    'Snapshot: Plan',
  ]);
  editor.doc.undo();
  expect(editor.doc.leaves()).toHaveLength(1);
});

it('never gives the name of a deleted snapshot again', () => {
  // The opening snapshot doesn't count, so these become 1, 2 and 3. Deleting the second leaves the
  // counter at 3, and the next one gets 4.
  const [, second] = [1, 2, 3].map(() => addSnapshot(editor.doc));
  deleteSnapshot(editor.doc, second.id);
  addSnapshot(editor.doc);
  expect(names()).toEqual(['Plan', 'Snapshot 1', 'Snapshot 3', 'Snapshot 4']);
});

it('leads to any step, and tells which are undone', async () => {
  for (let i = 0; i < 5; i++) drawLine(editor);
  app.openPanel('history');
  // Five steps give six rows, since the state before the first step has one as well. The row at
  // index 3 thus means three steps applied.
  const list = await vi.waitFor(() => {
    const found = panel().querySelector<HTMLElement>('[role=listbox]');
    expect(found?.children).toHaveLength(6);
    return found!;
  });
  const status = () => panel().querySelector('[role=status]')!.textContent;
  (list.children[3] as HTMLElement).click();
  await vi.waitFor(() => expect(status()).toBe('3 of 5 steps applied, 2 undone'));
  expect([...list.querySelectorAll('[aria-description=Undone]')]).toHaveLength(2);
  list.dispatchEvent(new KeyboardEvent('keydown', { key: 'End', bubbles: true }));
  expect(editor.doc.canRedo).toBe(false);
  await vi.waitFor(() => expect(status()).toBe('5 of 5 steps applied'));
});

it('renames a snapshot without restoring it', async () => {
  addSnapshot(editor.doc);
  drawLine(editor);
  app.openPanel('history');
  const row = await vi.waitFor(() => {
    const buttons = [...panel().querySelectorAll<HTMLElement>('.history-snapshot > button:first-child')];
    expect(buttons).toHaveLength(2);
    return buttons[1];
  });
  row.dispatchEvent(new KeyboardEvent('keydown', { key: 'F2', bubbles: true }));
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Snapshot Options'));
  topDialog()!.querySelector('input')!.value = 'Ten o’clock';
  await pressInDialog('OK');
  await vi.waitFor(() => expect(names()).toEqual(['Plan', 'Ten o’clock']));
  // Restoring would have removed the line, which was drawn after the snapshot.
  expect(editor.doc.leaves()).toHaveLength(1);
});
