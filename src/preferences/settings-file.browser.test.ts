import { expect, it, vi } from 'vitest';
import { openApp, pressInDialog, topDialog } from '../../test/fixtures/open-app';
import { Preferences } from '../core/document/preferences';
import type { App } from '../shell/app/app';
import { installPreferences } from './install';
import { parseSettingsFile, settingsFile } from './settings-file';

const fileOf = (prefs: object) => ({ format: 'tessary-settings', version: 1, prefs });

async function chooseFile(app: App, content: string): Promise<{ importing: Promise<unknown> }> {
  const click = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(() => {});
  const importing = app.commands.run('edit.importSettings');
  const input = await vi.waitFor(() => {
    const found = document.querySelector<HTMLInputElement>('input[type=file]');
    if (!found) throw new Error('Nothing asks for a file');
    return found;
  });
  const chosen = new DataTransfer();
  chosen.items.add(new File([content], 'mine.json'));
  input.files = chosen.files;
  input.dispatchEvent(new Event('change'));
  click.mockRestore();
  return { importing };
}

it('exports all settings, but nothing of where this window was left', () => {
  const prefs = new Preferences(null);
  prefs.set('cornerRadius', 5);
  prefs.set('lastRect', { w: 1, h: 1 });
  const { prefs: exported } = settingsFile(prefs);
  expect(exported).toMatchObject({ cornerRadius: 5, undoLevels: 200 });
  for (const key of ['recentFiles', 'dockOpen', 'lastRect']) expect(exported).not.toHaveProperty(key);
});

it('takes only keys and values that the program can go on with', () => {
  const prefs = new Preferences(null);
  const mixed = fileOf({
    '1abc': 1,
    'a b': 1,
    dockOpen: false,
    theme: 'dark',
    undoLevels: 'many',
    'userLibraries:swatches': [],
    openPanels: [],
    shortcutSets: [],
    toolbarColumns: 2,
    ofLater: [null, 1],
  });
  expect(parseSettingsFile(mixed, prefs)).toEqual({
    theme: 'dark',
    'userLibraries:swatches': [],
    toolbarColumns: 2,
    ofLater: [1],
  });
  for (const file of [null, [], fileOf([]), { prefs: {} }])
    expect(() => parseSettingsFile(file, prefs)).toThrow('This file is not a Tessary settings file.');
});

it('changes nothing until the user has agreed', async () => {
  const app = await openApp(installPreferences);
  const imported = vi.fn();
  app.on('settings-imported', imported);
  const content = JSON.stringify(fileOf({ cornerRadius: 7, theme: 'light' }));
  const { importing: declined } = await chooseFile(app, content);
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('with the 2 settings in "mine.json"?'));
  await pressInDialog('Cancel');
  await declined;
  expect([app.prefs.get('cornerRadius'), imported.mock.calls.length]).toEqual([12, 0]);
  const { importing: agreed } = await chooseFile(app, content);
  await pressInDialog('Import');
  await agreed;
  expect([app.prefs.get('cornerRadius'), imported.mock.calls]).toEqual([
    7,
    [[{ cornerRadius: 7, theme: 'light' }]],
  ]);
  await (await chooseFile(app, '{')).importing;
  expect(app.toastHost.textContent).toContain('This settings file could not be read.');
});
