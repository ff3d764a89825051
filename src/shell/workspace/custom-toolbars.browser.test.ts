/*
 * Tests the user's choice of shown tools and the floating toolbars that the user creates. Four
 * tools without behavior are registered before the toolbars are installed. The tests then work
 * through commands, dialogs and DOM events, and compare the stored preferences with the toolbars
 * in the page.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { Tool } from '../../editing/gestures/tool';
import type { App } from '../app/app';
import { menuItems } from '../commands/menu-items';
import { installCustomToolbars, installViewAndWindow } from './install';
import { BASIC_TOOLS, setToolbarSet, setToolVisible } from './tool-sets';

let app: App;
beforeEach(async () => {
  await page.viewport(1200, 800);
  app = await openApp(each => {
    for (const id of ['pen', 'pencil', 'smooth', 'own'])
      each.registerTool(
        class extends Tool {
          static override readonly id = id;
          static override readonly label = `${id} Tool`;
        },
      );
    installViewAndWindow(each);
    installCustomToolbars(each);
  });
  app.newDocument();
});
afterEach(() => {
  // `strips()` searches the whole page, so toolbars left over from one test would be counted in
  // the next.
  for (const { el } of app.customToolbars!.strips.values()) el.remove();
  app.destroy();
});

const stored = () => app.prefs.get('customToolbars');
const strips = () => [...document.querySelectorAll<HTMLElement>('.floating-tools')];

test('a change of the shown tools makes them the user’s own set', () => {
  setToolbarSet(app, 'basic');
  expect(app.toolbar.list.querySelector('[data-tools*="smooth"]')).toBe(null);
  setToolVisible(app, 'smooth', true);
  // Starting from the basic set, all other registered tools are hidden except the one just shown.
  const hidden = [...app.toolClasses.keys()].filter(id => id !== 'smooth' && !BASIC_TOOLS.includes(id));
  expect([app.prefs.get('toolbarSet'), app.prefs.get('toolbarHidden')]).toEqual(['custom', hidden]);
  setToolbarSet(app, 'advanced');
  setToolVisible(app, 'pen', false);
  // Starting from the advanced set, just the pen is hidden. The list stored by the first change
  // must not carry over.
  expect(app.prefs.get('toolbarHidden')).toEqual(['pen']);
});

test('toolbars are made, filled, hidden and shown again where they were', async () => {
  for (let n = 0; n < 2; n++) {
    const making = app.commands.run('window.toolbar.new');
    await pressInDialog('Create');
    await making;
  }
  // The second toolbar is offset by one step: 120 + 24 = 144.
  expect(stored().map(({ name, x, y }) => [name, x, y])).toEqual([
    ['Toolbar', 120, 120],
    ['Toolbar 2', 144, 144],
  ]);
  for (const tool of ['pen', 'own']) {
    const dataTransfer = new DataTransfer();
    dataTransfer.setData('text/x-tq-tool', tool);
    strips()[0].dispatchEvent(new DragEvent('drop', { dataTransfer }));
  }
  strips()[0].querySelector<HTMLElement>('[aria-label^="Close"]')!.click();
  // Closing keeps the record with its tools and only marks it as not visible, which is what lets
  // the menu bring it back.
  expect([strips().length, stored()[0]]).toEqual([
    1,
    { ...stored()[0], tools: ['pen', 'own'], visible: false },
  ]);
  const menu = menuItems(app, [{ label: '', source: 'toolbars' }])[0].items!;
  menu.find(({ label }) => label === 'Toolbar')!.run!(app);
  // The reopened toolbar is added to the page after the one that stayed open, so its two tools are
  // counted last.
  expect(strips().map(strip => strip.querySelectorAll('[data-tool]').length)).toEqual([0, 2]);
});

test('managing them changes nothing before OK, which leaves each with a name of its own', async () => {
  app.prefs.set('customToolbars', [
    { id: 'a', name: 'Toolbar', tools: [] },
    { id: 'b', name: 'Inks', tools: ['pen'] },
  ]);
  app.customToolbars!.sync();
  // Makes the same edit twice. In the second round, the names seen while the dialog is open also
  // prove that Cancel discarded the first edit.
  for (const button of ['Cancel', 'OK']) {
    const managing = app.commands.run('window.toolbar.manage');
    await expect.poll(topDialog).toBeTruthy();
    topDialog()!.querySelectorAll<HTMLElement>('[role="option"]')[1].click();
    const name = topDialog()!.querySelector<HTMLInputElement>('input[type="text"]')!;
    name.value = ' ';
    name.dispatchEvent(new Event('input'));
    expect(strips().map(strip => strip.ariaLabel)).toEqual(['Toolbar', 'Inks']);
    await pressInDialog(button);
    await managing;
  }
  // The blank name falls back to 'Toolbar', which is taken, so a number is added.
  expect(strips().map(strip => strip.ariaLabel)).toEqual(['Toolbar', 'Toolbar 2']);
});
