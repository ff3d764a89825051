import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { loadOnce } from '../../base/load-once';
import { Preferences } from '../../core/document/preferences';
import type { App } from '../app/app';
import { menuItems } from '../commands/menu-items';
import { Panel } from '../panels/panel';
import { installViewAndWindow } from './install';

const bar = loadOnce(() => import('../../tools/properties/control-bar'));
let app: App;
let prefs: Preferences;

function install(each: App): void {
  const ids = ['properties', 'layers', 'color', 'swatches', 'stroke', 'brushes', 'info'];
  for (const id of ids)
    each.registerPanel(
      class extends Panel {
        static override readonly id = id;
        static override readonly placement = ids.indexOf(id) < 2 ? 'dock' : 'strip';
      },
    );
  each.controlBarModule = bar;
  installViewAndWindow(each);
}

async function start(): Promise<void> {
  app?.destroy();
  app = await openApp(install, { prefs });
  app.newDocument();
}

/** Types a name into the dialog that opens and confirms it. */
async function answer(name: string, button = 'OK'): Promise<void> {
  const field = await vi.waitFor(() => topDialog()!.querySelector<HTMLInputElement>('input[type="text"]')!);
  field.value = name;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  await pressInDialog(button);
}

const resetLabel = () => app.commands.label('window.resetWorkspace');
const saved = () => prefs.get('workspaces').map(({ name }) => name);

beforeEach(async () => {
  await page.viewport(1200, 800);
  prefs = new Preferences(null);
  await start();
});
afterEach(() => app.destroy());

test('a workspace arranges panels, tools and bars, and brings hidden ones back', async () => {
  app.setDockOpen(false);
  await app.commands.run('window.toolbar');
  app.root.classList.add('hide-panels');
  await app.commands.run('window.workspace.painting');
  expect(app.dock.getLayout()).toEqual({
    dock: ['properties', 'swatches', 'color'],
    strip: ['brushes', 'stroke', 'layers'],
    active: 'color',
  });
  expect([prefs.get('toolbarSet'), app.dockOpen, app.root.matches('.hide-panels, .hide-toolbar')]).toEqual([
    'basic',
    true,
    false,
  ]);
  expect(resetLabel()).toBe('Reset Painting');
});

test('a saved arrangement is found again after a restart', async () => {
  app.dock.setLayout({ dock: ['stroke', 'info'], strip: ['color'], active: 'info' });
  await app.commands.run('window.controlBar');
  const saving = app.commands.run('window.workspace.new');
  await answer('Mine');
  await saving;
  await start();
  expect([app.dock.getLayout(), app.controlBar?.visible, resetLabel()]).toEqual([
    { dock: ['stroke', 'info'], strip: ['color'], active: 'info' },
    true,
    'Reset Mine',
  ]);
  await app.commands.run('window.workspace.essentials');
  const [item] = menuItems(app, [{ label: '', source: 'workspaces' }])[0].items!;
  item.run!(app);
  expect(app.dock.getLayout().dock).toEqual(['stroke', 'info']);
});

test('saving under a name that exists asks first and keeps one of them', async () => {
  for (const name of ['A', 'B']) {
    const saving = app.commands.run('window.workspace.new');
    await answer(name);
    await saving;
  }
  const saving = app.commands.run('window.workspace.new');
  await answer(' A ');
  await pressInDialog('Replace');
  await saving;
  expect(saved()).toEqual(['B', 'A']);
});

test('a current workspace may be renamed; once deleted, Standard takes its place', async () => {
  const saving = app.commands.run('window.workspace.new');
  await answer('Mine');
  await saving;
  const renaming = app.commands.run('window.workspace.manage');
  await answer('Ours');
  await renaming;
  expect([saved(), resetLabel()]).toEqual([['Ours'], 'Reset Ours']);
  const deleting = app.commands.run('window.workspace.manage');
  await vi.waitFor(() => expect(topDialog()).toBeTruthy());
  [...topDialog()!.querySelectorAll('button')].find(each => each.textContent === 'Delete')!.click();
  await pressInDialog('OK');
  await deleting;
  expect(resetLabel()).toBe('Reset Standard');
});

test('copies of one name are told apart', async () => {
  prefs.set(
    'workspaces',
    ['A', 'A ', ' A'].map(name => ({ name, dock: [], strip: [], active: null })),
  );
  const editing = app.commands.run('window.workspace.manage');
  await pressInDialog('OK');
  await editing;
  expect(saved()).toEqual(['A', 'A 2', 'A 2 2']);
});
