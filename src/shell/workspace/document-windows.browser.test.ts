/*
 * Exercises, in a real browser, several windows on one document and the arrangement of the open
 * canvases as tabs, tiles or floating windows. Each test gets a fresh app with one document,
 * changes it through window functions, commands or raw DOM events, and then reads titles,
 * selections, hidden flags and styles of the canvas hosts.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { drawLine, openApp } from '../../../test/fixtures/open-app';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';
import { openNewWindow } from './document-windows';
import { installViewAndWindow } from './install';

let app: App;
let first: Editor;
beforeEach(async () => {
  await page.viewport(1200, 800);
  app = await openApp(installViewAndWindow);
  first = app.newDocument({ name: 'Map' });
});
afterEach(() => app.destroy());

const host = (editor: Editor) => app.views.get(editor)!.host;
const shown = () => app.editors.filter(editor => !host(editor).hidden);

test('a second window shows the same place of the same document under a number', () => {
  first.view.set({ zoom: 3 });
  first.view.centerOn(20, 30);
  const second = openNewWindow(app)!;
  const third = openNewWindow(app)!;
  expect([first.title, second.title, third.title]).toEqual(['Map', 'Map:2', 'Map:3']);
  expect(second.view.zoom).toBe(3);
  expect(second.view.toDoc(0, 0).x).toBeCloseTo(first.view.toDoc(0, 0).x, 6);
  expect(host(second).querySelector('canvas')!.width).toBe(host(first).querySelector('canvas')!.width);
  // The setter that additional windows get writes to the first window's file, so the other titles
  // change although only the second window is assigned to. The third keeps its number because its
  // title is read as the first window's name plus `:3`.
  second.file = { kind: 'download', name: 'Atlas' };
  expect([first.title, third.title]).toEqual(['Atlas', 'Atlas:3']);
  // Exported files are called after the document, whichever window they come from.
  expect(third.name).toBe('Atlas');
});

test('undo selects in the window in use', () => {
  const line = drawLine(first);
  const second = openNewWindow(app)!;
  second.select([line]);
  second.doc.transact('Clear', () => second.doc.remove(line));
  second.doc.undo();
  expect([[...first.selection], [...second.selection]]).toEqual([[], [line]]);
  // Activation binds the document's selection to the first window, so an undo now selects the line
  // here and no longer in the second window.
  app.activate(first);
  first.doc.redo();
  first.doc.undo();
  expect([...first.selection]).toEqual([line]);
});

test('only the last window of a changed document asks before it closes', async () => {
  drawLine(first);
  const second = openNewWindow(app)!;
  expect(await app.closeDocument(second)).toBe(true);
  // Not awaited yet: the promise settles only once the dialog below is answered, so waiting here
  // would hang the test.
  const closing = app.closeDocument(first);
  expect(document.querySelector('dialog')?.textContent).toContain('Save changes to "Map"');
  document.querySelector('dialog')!.dispatchEvent(new Event('cancel', { cancelable: true }));
  expect(await closing).toBe(false);
});

test('documents lie side by side, and a press into one makes it active before its tool hears of it', async () => {
  const others = [app.newDocument(), app.newDocument()];
  await app.commands.run('window.arrange.tile');
  // Three docked canvases give ceil(sqrt(3)) = 2 columns.
  expect([shown().length, getComputedStyle(app.canvasHost).gridTemplateColumns.split(' ').length]).toEqual([
    3, 2,
  ]);
  let active: Editor | null = null;
  // This listener runs in the bubble phase, after the capture listener on the same element has
  // switched the active editor.
  app.canvasHost.addEventListener('pointerdown', () => {
    active = app.editor;
  });
  host(first).dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, button: 1 }));
  expect(active).toBe(first);
  // One docked canvas is left, and tiling needs more than one, so the class goes although the
  // arrangement is still `tile`.
  for (const editor of others) await app.closeDocument(editor);
  expect(app.canvasHost.matches('.tiled')).toBe(false);
});

test('floating windows keep the last docked one below them, and go back among the tabs', async () => {
  const second = app.newDocument();
  await app.commands.run('window.arrange.float');
  expect([shown(), host(second).matches('.floating'), host(first).matches('.floating')]).toEqual([
    [first, second],
    true,
    false,
  ]);
  await app.commands.run('window.arrange.cascade');
  // The active window comes last in the floating order: 24 + 24 * 0 = 24 for the first, 24 + 24 *
  // 1 = 48 for the second.
  expect([first, second].map(editor => host(editor).style.left)).toEqual(['24px', '48px']);
  host(second).querySelector<HTMLElement>('.window-head button')!.click();
  expect([host(second).style.left, host(second).querySelector('.window-head')]).toEqual(['', null]);
  await app.commands.run('window.arrange.consolidate');
  expect(shown()).toEqual([second]);
});
