/*
 * Tests libraries from end to end in a real browser page, with an in-memory cloud in place of a
 * server. Before each test there is a document with one selected 50 by 50 square, an open
 * Libraries panel and one library. The tests then act through buttons, keys and drag events, and
 * check the panel, the documents and the stored file.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { rectPath } from '../../test/fixtures/drawing';
import { type MemoryCloud, memoryCloud } from '../../test/fixtures/memory-cloud';
import { openApp, pressInDialog } from '../../test/fixtures/open-app';
import type { Editor } from '../core/editor/editor';
import type { App } from '../shell/app/app';
import { installLibraries } from './install';

let app: App;
let cloud: MemoryCloud;

const panel = () => document.querySelector<HTMLElement>('.panel-libraries')!;
/**
 * Icon buttons are found by their ARIA label, others by their text.
 */
const button = (name: string) =>
  [...panel().querySelectorAll('button')].find(each => (each.ariaLabel ?? each.textContent) === name)!;
const tiles = () => [...panel().querySelectorAll<HTMLElement>('.libraries-tile')];
const names = () => tiles().map(tile => tile.textContent);
const press = (target: HTMLElement, key: string) =>
  target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
const choose = (label: string) =>
  [...document.querySelectorAll<HTMLElement>('[role^=menuitem]')]
    .find(each => each.textContent?.trim() === label)!
    .click();

/**
 * Leaves the square selected, because the entries of the Add menu are enabled by the selection.
 */
function draw(editor: Editor): void {
  const fill = { type: 'solid', color: '#cc0033' } as const;
  const stroke = { type: 'solid', color: '#000000' } as const;
  const node = rectPath('a', 0, 0, 50, 50, { fill, stroke });
  editor.select([editor.doc.transact('Draw', () => editor.insertDrawn(node))]);
}

beforeEach(async () => {
  cloud = memoryCloud();
  app = await openApp(installLibraries, { sdk: cloud });
  draw(app.newDocument({ width: 300, height: 200 }));
  app.openPanel('libraries');
  // The panel loads lazily. Until the button exists, the click throws and waitFor tries again.
  await vi.waitFor(() => button('Create Library').click());
  await pressInDialog('OK');
  await vi.waitFor(() => expect(app.libraries!.libraries).toHaveLength(1));
});
afterEach(() => {
  app.destroy();
  vi.restoreAllMocks();
});

test('what is selected is kept, found again and used in another document', async () => {
  const notify = vi.spyOn(app, 'notify');
  button('Add').click();
  choose('Everything Selected');
  // The square provides a graphic, a fill and a stroke. It has no type, so the character style is
  // left out and the count is 3.
  expect(notify).toHaveBeenLastCalledWith('Added 3 assets to My Library.', { polite: true });
  // Tiles are grouped by kind, so the colors come before the artwork although the graphic was
  // captured first.
  expect(names()).toEqual(['#CC0033', '#000000', 'Artwork']);
  expect(panel().querySelector('img')!.src).toMatch(/^data:image\/png/);

  const search = panel().querySelector<HTMLInputElement>('[type=search]')!;
  const find = (text: string) => {
    search.value = text;
    // Setting the value from code fires no event, so the input event is sent by hand.
    search.dispatchEvent(new Event('input'));
    return names();
  };
  // "graph" isn't part of the name "Artwork"; it matches the label of the item's kind.
  expect(find('graph')).toEqual(['Artwork']);
  expect(find('cc00')).toEqual(['#CC0033']);
  expect([find('nothing'), panel().textContent]).toEqual([
    [],
    expect.stringContaining('No matching assets.'),
  ]);
  // Clears the search so that the tile indexes below count all three items again.
  find('');

  const other = app.newDocument({ width: 300, height: 200 });
  press(tiles()[2], 'Enter');
  await vi.waitFor(() => expect(other.doc.leaves()).toHaveLength(1));
  // The color was captured from a fill but lands on the stroke, since the focused paint of the
  // target document decides. The artwork just placed is the selection it applies to.
  other.focusPaint = 'stroke';
  press(tiles()[0], ' ');
  await vi.waitFor(() => expect(other.doc.leaves()[0].stroke).toMatchObject({ color: '#cc0033' }));
  // Each use must be a single undo step, even though applying a color passes through several
  // operations.
  expect(other.doc.undoStack.map(({ label }) => label)).toEqual([
    'Place Library Graphic',
    'Apply Library Color',
  ]);
  press(tiles()[1], 'Delete');
  expect(names()).toEqual(['#CC0033', 'Artwork']);

  // The library file is written some time after the deletion, so this waits until it holds the two
  // remaining items.
  await vi.waitFor(async () => {
    const file = [...cloud.files].find(([path]) => path.startsWith('libraries/'))![1];
    expect(JSON.parse(await file.text()).items).toHaveLength(2);
  });
  // With every document closed there is no editor, and using a tile must show a message instead.
  while (app.editor) await app.closeDocument(app.editor, { force: true });
  press(tiles()[0], 'Enter');
  expect(notify).toHaveBeenLastCalledWith('Open a document to use library assets.');
});

test('artwork that is dropped on the canvas lands there', async () => {
  const editor = app.editor!;
  const { id } = app.libraries!.libraries[0];
  button('Add').click();
  choose('Graphic');
  const graphic = app.libraries!.get(id)!.items.at(-1)!;
  const drop = (item: string, x: number, y: number): void => {
    const dataTransfer = new DataTransfer();
    dataTransfer.setData('application/x-tessary-library-item', item);
    const { left, top } = app.canvasHost.getBoundingClientRect();
    const at = editor.view.toScreen(x, y);
    // Drag events use window coordinates, so the canvas position is added to the position within
    // the view.
    const place = { clientX: left + at.x, clientY: top + at.y };
    app.canvasHost.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, ...place }));
  };
  // Broken JSON, JSON that isn't an object and an unknown library id must all be ignored. If one
  // of them placed something, the count of two objects below would be wrong.
  for (const nobody of ['{', 'null', '{"lib":"__proto__","item":"x"}']) drop(nobody, 9, 9);
  drop(JSON.stringify({ lib: id, item: graphic.id }), 200, 100);
  await vi.waitFor(() => expect(editor.doc.leaves()).toHaveLength(2));
  const { x, y } = editor.selectionBounds()!;
  // The drop point is the center of the artwork: 200 - 25 = 175 and 100 - 25 = 75.
  expect([Math.round(x), Math.round(y)]).toEqual([175, 75]);
});
