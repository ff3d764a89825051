/*
 * Runs the symbols panel and the library window in a real app, through the events and commands
 * that a user would cause. Before each test, a document is built with the symbols One, Two and
 * Three, one placed instance of One and a separate path named `art`. The helpers read the outcome
 * from the panel's rows, the panel selection and the document's nodes, and the tests compare it
 * after each action. Steps that end in a dialog or an asynchronous command wait until the result
 * appears.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { Preferences } from '../../core/document/preferences';
import { isInstance, makeInstance } from '../../core/document/symbol-records';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { menuItems } from '../../shell/commands/menu-items';
import { installSymbols } from '../install';
import { createSymbol, symbolDefinitions } from '../model/symbol-store';
import { selectedPanelSymbols } from '../symbol-selection';
import { closeSymbolLibraryWindow, openSymbolLibraryWindow } from './library-window';
import type { SymbolsPanel } from './symbols-panel';

let app: App;
let editor: Editor;
let panel: SymbolsPanel;

beforeEach(async () => {
  const stored = new Map<string, string>();
  // Preferences live in a map made for each test, so a setting changed by one test doesn't reach
  // the next.
  const storage = { getItem: (name: string) => stored.get(name) ?? null, setItem: stored.set.bind(stored) };
  const prefs = new Preferences(storage as unknown as Storage);
  prefs.set('showStartScreen', false);
  app = await openApp(installSymbols, { prefs });
  const doc = drawing(rectPath('art', 0, 0, 10, 10));
  doc.transact('Prepare', () => {
    for (const name of ['One', 'Two', 'Three'])
      doc.insert(rectPath(name, 0, 0, 8, 8), createSymbol(doc, { name }).id);
    // The instance of One that the tests select by the id `shown`. Because of it, instance counts
    // start at 1.
    doc.insert(makeInstance(symbolDefinitions(doc)[0].id, undefined, { id: 'shown' }), 'layer');
  });
  editor = app.addDocument(doc);
  app.openPanel('symbols');
  panel = (await app.dock.panels.get('symbols')!.loaded()) as SymbolsPanel;
});
afterEach(() => {
  // The window is held in a module variable and would otherwise carry over to the next test.
  closeSymbolLibraryWindow();
  app.destroy();
});

/**
 * The comma ends the name: `One,` matches the label "One, dynamic symbol" but not "One copy,
 * dynamic symbol".
 */
const item = (name: string) => panel.el.querySelector<HTMLElement>(`[aria-label^="${name},"]`)!;
const picked = () => selectedPanelSymbols(editor).map(id => editor.doc.get(id)!.name);
const instances = () => [...editor.doc.nodes.values()].filter(isInstance).length;
/**
 * Sends the key to the focused element, so a test must have the focus in the right place first.
 */
const key = (name: string, held: KeyboardEventInit = {}) =>
  document.activeElement!.dispatchEvent(
    new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true, ...held }),
  );
const click = (name: string, held: MouseEventInit = {}) =>
  item(name).dispatchEvent(new MouseEvent('click', { bubbles: true, ...held }));

it('selects symbols, by which commands go', async () => {
  click('One');
  click('Three', { shiftKey: true });
  // The first click set the range start, so the Shift click takes in Two as well.
  expect(picked()).toEqual(['One', 'Two', 'Three']);
  click('Two', { ctrlKey: true });
  expect(picked()).toEqual(['One', 'Three']);
  await app.commands.run('symbol.duplicate');
  expect(symbolDefinitions(editor.doc).map(({ name }) => name)).toEqual([
    'One',
    'One copy',
    'Two',
    'Three',
    'Three copy',
  ]);
  expect(picked()).toEqual(['One copy', 'Three copy']);
  // Updates the panel directly, so that the count can be read in the next line without waiting.
  panel.update();
  expect(panel.el.querySelector('.symbols-count')!.textContent).toBe('5 symbols');
});

it('is worked by keyboard', async () => {
  click('One');
  item('One').focus();
  key('ArrowRight');
  expect([picked(), document.activeElement]).toEqual([['Two'], item('Two')]);
  key('Enter');
  // The prepared instance and the one that Enter placed.
  await vi.waitFor(() => expect(instances()).toBe(2));
  item('Two').focus();
  key('F2');
  await vi.waitFor(() => expect(topDialog()?.querySelector('input')?.value).toBe('Two'));
  topDialog()!.querySelector('input')!.value = 'Zwei';
  await pressInDialog('OK');
  await vi.waitFor(() => expect(picked()).toEqual(['Zwei']));
});

it('deletes the symbol that was clicked, and not the selected artwork', async () => {
  editor.select(['art']);
  // A click made by script brings no pointer events with it, so they are sent separately, before
  // the click.
  const press = (type: string) =>
    panel.el.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerType: 'mouse' }));
  press('pointerdown');
  press('pointerup');
  click('Two');
  await new Promise(done => setTimeout(done));
  key('Delete');
  await pressInDialog('Delete');
  await vi.waitFor(() =>
    expect(symbolDefinitions(editor.doc).map(({ name }) => name)).toEqual(['One', 'Three']),
  );
  expect(editor.doc.has('art')).toBe(true);
});

it('searches, and tells what the selection shows', () => {
  const search = panel.el.querySelector('input')!;
  search.value = 'nothing like it';
  // Setting `value` from a script fires no `input` event, and the panel filters only on that
  // event.
  search.dispatchEvent(new Event('input'));
  expect(panel.el.textContent).toContain('No symbols match.');
  search.value = '';
  search.dispatchEvent(new Event('input'));
  editor.select(['shown']);
  panel.update();
  expect(item('One').ariaLabel).toBe('One, dynamic symbol, used by the selection');
});

it('takes symbols from libraries once, whatever they are called', async () => {
  const library = openSymbolLibraryWindow(app, 'interface')!;
  // Looked up on each call, because the list makes new elements whenever it is drawn.
  const heart = () => document.querySelector<HTMLElement>('.library-window [aria-label="Heart"]')!;
  const press = (label: string) =>
    [...document.querySelectorAll('.library-foot button')]
      .find(({ textContent }) => textContent === label)!
      .dispatchEvent(new MouseEvent('click', { bubbles: true }));
  heart().click();
  press('Add to Symbols');
  expect(picked()).toEqual(['Heart']);
  const { id } = symbolDefinitions(editor.doc).at(-1)!;
  editor.doc.transact('Rename', () => editor.doc.update(id, { name: 'Love' }));
  press('Place');
  // Placing reuses the renamed symbol instead of adding a second Heart. The count is 2: the
  // prepared instance and the new one.
  expect([picked(), instances()]).toEqual([['Love'], 2]);

  openSymbolLibraryWindow(app, 'weather');
  expect(library.open.map(({ name }) => name)).toEqual(['Interface', 'Weather']);
  document.querySelector<HTMLElement>('[aria-label="Close Weather"]')!.click();
  // Closing the current tab shows the last remaining library, here Interface, so its Heart is
  // back.
  expect(heart()).toBeTruthy();
  heart().focus();
  key('Escape');
  expect([document.querySelector('.library-window'), document.activeElement]).toEqual([null, app.canvasHost]);
});

it('saves symbols for other documents', async () => {
  const save = menuItems(app, panel.menu()).find(({ label }) => label === 'Save Symbol Library...')!;
  // Not awaited yet, because the command waits for the dialog that the next line answers.
  const saved = save.run!(app);
  await pressInDialog('OK');
  await saved;
  const other = app.newDocument({});
  const submenu = menuItems(app, panel.menu()).find(({ label }) => label === 'Open Symbol Library')!;
  const own = submenu.items!.find(({ label }) => label === 'User Defined')!.items![0];
  expect(own.label).toBe('My Symbols');
  await own.run!(app);
  // Opening the same library again must not add its symbols twice.
  await own.run!(app);
  expect(symbolDefinitions(other.doc).map(({ name }) => name)).toEqual(['One', 'Two', 'Three']);
});
