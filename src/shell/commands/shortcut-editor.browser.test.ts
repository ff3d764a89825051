/*
 * Tests the shortcut editor through its dialog in a real browser, and then the functions that
 * read, write and export shortcuts. Before each test an app with two tools is opened and the
 * command that shows the editor is started. The helpers look only inside the topmost dialog, so
 * they follow along when a second one opens. Changes stay in the dialog until OK, which the tests
 * check by comparing it with the app and the preferences.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { Preferences } from '../../core/document/preferences';
import { Tool } from '../../editing/gestures/tool';
import type { App } from '../app/app';
import { installShortcutSets } from './install';
import { shortcutText } from './shortcut-export';
import { keyEventShortcut, readShortcutSets } from './shortcut-sets';

class PenTool extends Tool {
  static override readonly id: string = 'pen';
  static override readonly label: string = 'Pen Tool';
  /**
   * Can be written to, since applying a set changes it: the first test finds it empty after OK.
   */
  static override shortcut = 'P';
}
/** Inherits the shortcut as well. */
class FinePenTool extends PenTool {
  static override readonly id = 'fine-pen';
  static override readonly label = 'Fine Pen Tool';
}

let app: App;
let prefs: Preferences;
let editing: Promise<unknown>;
beforeEach(async () => {
  await page.viewport(1200, 800);
  prefs = new Preferences(null);
  app = await openApp(
    each => {
      each.registerTool(PenTool);
      each.registerTool(FinePenTool);
      installShortcutSets(each);
    },
    { prefs },
  );
  // Not awaited here, because the promise settles only when the dialog closes. Tests that press OK
  // or Cancel await it for the result.
  editing = app.commands.run('edit.keyboardShortcuts');
  await expect.poll(topDialog).toBeTruthy();
});
afterEach(() => {
  // Tests may end with the editor still open.
  for (const dialog of document.querySelectorAll('dialog')) dialog.close();
  app.destroy();
});

const find = <E extends HTMLElement>(selector: string) => topDialog()!.querySelector<E>(selector)!;
/**
 * Compares only the beginning of the accessible name, so the rest of it may vary.
 */
const key = (label: string) => find<HTMLButtonElement>(`[aria-label^="${label} shortcut"]`);
const status = () => find('[role="status"]').textContent;
const press = (text: string) =>
  [...topDialog()!.querySelectorAll('button')].find(each => each.textContent === text)!.click();
const chosenSet = () => find<HTMLSelectElement>('select').value;

/** Types keys into the row of a label, in the list that is on show. */
async function type(label: string, keys: string): Promise<void> {
  // The click makes the row wait for a key, and the keys that follow become its shortcut.
  key(label).click();
  await userEvent.keyboard(keys);
}

test('a new shortcut is taken from whoever has it, makes a set of its own, and works after OK', async () => {
  press('Menu Commands');
  await type('Undo', 'p');
  // Both tools are named because the second inherits P from the first. The end of the text comes
  // from two buttons in the message, Go to Conflict and Undo.
  expect([chosenSet(), status()]).toEqual([
    'Custom',
    'P was used by Pen Tool (tool), Fine Pen Tool (tool); it no longer has a shortcut.Go to ConflictUndo',
  ]);
  // The app still has the old shortcut until OK.
  expect(app.commands.shortcutLabel('edit.undo')).toBe('Ctrl+Z');
  await pressInDialog('OK');
  expect(await editing).toBe(true);
  expect([app.commands.shortcutLabel('edit.undo'), PenTool.shortcut, app.toolKeys.has('p')]).toEqual([
    'P',
    '',
    false,
  ]);
  expect(readShortcutSets(prefs).active).toBe('Custom');
});

test('an Enter that is still held after it began a row is no new shortcut', () => {
  const button = key('Pen Tool');
  button.click();
  // Marked as a repeat, as the browser sends it while the key that clicked the button stays down.
  const held = { key: 'Enter', code: 'Enter', repeat: true, bubbles: true, cancelable: true };
  button.dispatchEvent(new KeyboardEvent('keydown', held));
  expect([status(), chosenSet()]).toEqual(['', 'Default']);
});

test('Undo gives a conflicting shortcut back, and Cancel forgets everything', async () => {
  press('Menu Commands');
  await type('Undo', 'p');
  // This is the button in the message. The row of the same name shows its key as text, so it
  // doesn't match.
  press('Undo');
  expect(status()).toBe('Change undone.');
  expect(key('Undo').textContent).toBe('Ctrl+Z');
  press('Tools');
  expect(key('Pen Tool').textContent).toBe('P');
  await pressInDialog('Cancel');
  // Nothing was stored, not even the set that the change had made.
  expect([await editing, readShortcutSets(prefs).sets]).toEqual([false, {}]);
});

test('tools take no Ctrl, and Escape only ends the typing', async () => {
  await type('Pen Tool', '{Control>}k{/Control}');
  expect(status()).toContain("can't use Ctrl");
  // The row still waits for a key after the refusal, so Escape ends that and doesn't reach the
  // dialog.
  await userEvent.keyboard('{Escape}');
  expect([topDialog()?.open, key('Pen Tool').textContent, chosenSet()]).toEqual([true, 'P', 'Default']);
  await type('Pen Tool', '{Shift>}1{/Shift}');
  expect(key('Pen Tool').textContent).toBe('Shift+1');
});

test('sets are saved under other names, chosen and deleted', async () => {
  // Changing the default set creates Custom, which is why that name is in the list further down.
  find('[aria-label="Remove the shortcut of Pen Tool"]').click();
  for (const [name, message] of [
    ['Default', 'choose another name'],
    [' Mine ', 'Saved “Mine”.'],
  ]) {
    press('Save As…');
    // The dialog for the name lies on top of the editor, so `find` now searches there.
    await expect.poll(() => document.querySelectorAll('dialog').length).toBe(2);
    const field = find<HTMLInputElement>('input');
    field.value = name;
    // Setting a value by script fires no event, so the dialog has to be told.
    field.dispatchEvent(new Event('input', { bubbles: true }));
    await pressInDialog('OK');
    // The status belongs to the editor and can be read only once the upper dialog has gone, hence
    // the polling.
    await expect.poll(status).toContain(message);
  }
  expect([...find<HTMLSelectElement>('select').options].map(({ value }) => value)).toEqual([
    'Default',
    'Custom',
    'Mine',
  ]);
  // Deletes Mine, the set just saved. The editor returns to the default, where the removed
  // shortcut is back.
  press('Delete Set');
  expect([chosenSet(), key('Pen Tool').textContent]).toEqual(['Default', 'P']);
});

test('the list is searched by label, key and group', async () => {
  const rows = async (text: string) => {
    await userEvent.fill(find('input[type="search"]'), text);
    return topDialog()!.querySelectorAll('.shortcut-row').length;
  };
  expect([await rows('fine'), await rows('tools'), await rows('nothing')]).toEqual([1, 3, 0]);
  expect(find('.shortcut-list').textContent).toBe('No matching commands.');
});

test('the exported text lists everything in columns', () => {
  // The set gives Undo an empty shortcut, which leaves its column blank. It says nothing about the
  // Pen Tool, which keeps its own P.
  const lines = shortcutText(app, 'Mine', { commands: { 'edit.undo': '' }, tools: {} }).split('\n');
  expect(lines.slice(0, 3)).toEqual(['Tessary keyboard shortcuts: Mine', '', 'TOOLS']);
  expect(lines).toContain(`    ${'Pen Tool'.padEnd(44)} P`);
  expect(lines).toContain(`    ${'Undo'.padEnd(44)} `);
  expect(lines).toContain('  Edit');
});

describe('a key press is written', () => {
  const event = { code: '', key: '', metaKey: false, ctrlKey: false, altKey: false, shiftKey: false };
  // Digits and letters follow the physical key, so Shift with 1 isn't written as an exclamation
  // mark. Ctrl becomes Mod except on a Mac, where Meta does, and a modifier alone gives null.
  test.each([
    [{ code: 'Digit1', key: '!', shiftKey: true }, false, 'Shift+1'],
    [{ code: 'KeyK', key: '˚', metaKey: true, altKey: true, shiftKey: true }, true, 'Mod+Alt+Shift+K'],
    [{ code: 'KeyK', key: 'k', ctrlKey: true }, true, 'Ctrl+K'],
    [{ code: 'Space', key: ' ' }, false, 'Space'],
    [{ code: 'F5', key: 'F5', ctrlKey: true }, false, 'Mod+F5'],
    [{ code: 'ShiftLeft', key: 'Shift', shiftKey: true }, false, null],
  ])('%o', (press, isMac, written) => {
    expect(keyEventShortcut({ ...event, ...press }, isMac)).toBe(written);
  });
});

test('damaged settings count as none', () => {
  // In turn: no object at all, a number, an active name without a set, and sets in an array
  // instead of an object.
  for (const damaged of [null, 3, { active: 'Gone', sets: { Mine: {} } }, { active: 'Mine', sets: [] }]) {
    prefs.set('shortcutSets', damaged as never);
    expect(readShortcutSets(prefs).active).toBe('Default');
  }
});
