/*
 * Renders the start screen into a detached element and checks the presets and the list of recent
 * files. The app and its file services are plain objects with just the members that these tests
 * reach, while preferences, command registry and start screen code are the real ones.
 * `installHome` provides `app.renderHome`, which each test awaits before it looks at the elements.
 * Tests that need the real recent files section call `installRecentFilesHome` before rendering.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { Document } from '../../core/document/document';
import { Preferences, type RecentFileEntry } from '../../core/document/preferences';
import type { AppFiles } from '../../files/app-files';
import { installRecentFilesHome } from '../../files/files-on-start-screen';
import { serializeDocument } from '../../files/format/write-document';
import { makeMemoryBackend } from '../../files/store/storage-backend';
import { CommandRegistry } from '../commands/command-registry';
import type { App } from './app';
import { installHome } from './install';

let app: App;
let home: HTMLElement;
const entry = (name: string): RecentFileEntry => ({ kind: 'cirrane', path: `/ada/${name}`, name, when: 1 });
/**
 * The `recent` object reads this variable on each call, so a test can assign another list, and a
 * removal shows in the next listing.
 */
let entries: RecentFileEntry[];
let files: AppFiles;

beforeEach(() => {
  home = document.createElement('div');
  app = {
    prefs: new Preferences(null),
    editors: [],
    editor: null,
    user: null,
    home,
    newDocument: vi.fn(),
  } as unknown as App;
  // The registry's constructor takes the app, so it can only be added once the app exists.
  Object.assign(app, { commands: new CommandRegistry(app) });
  installHome(app);
  entries = ['Plan 10', 'Logo', 'Plan 2'].map(entry);
  files = {
    service: { openRecent: vi.fn() },
    recent: {
      list: () => entries,
      thumb: async () => null,
      remove: (gone: RecentFileEntry) => {
        entries = entries.filter(each => each !== gone);
      },
      validate: async () => [],
    },
    cloud: true,
  } as unknown as AppFiles;
});
const text = (selector: string) => [...home.querySelectorAll(selector)].map(element => element.textContent);

test('presets make documents, and hiding them is remembered', async () => {
  await app.renderHome!(home);
  // The second preset is A4. Its 210 x 297 mm become about 595.28 x 841.89, at 72 to the inch. The
  // unit stays `mm`.
  home.querySelectorAll<HTMLElement>('.preset')[1].click();
  expect(app.newDocument).toHaveBeenCalledWith({
    width: expect.closeTo((210 * 72) / 25.4, 9),
    height: expect.closeTo((297 * 72) / 25.4, 9),
    units: 'mm',
  });
  // Open and Templates are left out as their commands aren't registered, and Back to document as
  // no document is open.
  expect(text('.home-nav button')).toEqual(['New file', 'Home', 'Recent', 'Your files']);
  const toggle = home.querySelector<HTMLElement>('[aria-controls="home-presets"]')!;
  toggle.click();
  expect([toggle.textContent, toggle.ariaExpanded]).toEqual(['Show', 'false']);
  // Rendering again builds a new row, whose state can only come from the preference.
  await app.renderHome!(home);
  expect(home.querySelector<HTMLElement>('.preset-row')!.hidden).toBe(true);
});

test('a recent file has its picture also in a browser that has never opened it', async () => {
  const thumbnail = 'data:image/png;base64,BB==';
  const plan = await serializeDocument(Document.create(), { thumbnail });
  // The cache is empty, so the picture has to come from the file's own content, read through `fs`.
  const fs = {
    stat: async (path: string) => ({ name: path, size: 900 }),
    read: async () => new Blob([plan]),
  };
  Object.assign(app, { cirrane: { fs } });
  Object.assign(files, { cache: makeMemoryBackend() });
  entries = [entry('Plan.tessary')];
  installRecentFilesHome(app, files);
  await app.renderHome!(home);
  await vi.waitFor(() => expect(home.querySelector('.file-picture img')).toHaveProperty('src', thumbnail));
});

test('recent files are filtered, sorted by the numbers in their names, opened and removed', async () => {
  installRecentFilesHome(app, files);
  await app.renderHome!(home);
  expect(text('.home-main > :last-child h3')).toEqual(['Your files']);
  // All entries have the same time, and they appear in the order of the list.
  expect(text('.file-name')).toEqual(['Plan 10', 'Logo', 'Plan 2']);

  const filter = home.querySelector<HTMLInputElement>('input[type="search"]')!;
  const type = (value: string) => {
    filter.value = value;
    filter.dispatchEvent(new Event('input'));
  };
  // The leading space and the lower case show that the filter ignores both.
  type(' plan');
  const sort = home.querySelector('select')!;
  sort.value = 'name';
  sort.dispatchEvent(new Event('change'));
  // Compared as plain text, "Plan 10" would come first, because 1 sorts before 2.
  expect(text('.file-name')).toEqual(['Plan 2', 'Plan 10']);
  home.querySelector<HTMLElement>('.file-card')!.click();
  // The first card is now "Plan 2", the third of the entries, so the click must follow the sorted
  // order.
  expect(files.service.openRecent).toHaveBeenCalledWith(entries[2]);
  home.querySelector<HTMLElement>('[aria-label="Remove Plan 2 from recent"]')!.click();
  // "Logo" is still in the list, but the filter stays in force after the removal.
  await vi.waitFor(() => expect(text('.file-name')).toEqual(['Plan 10']));
  type('x');
  expect(text('.home-note')).toContain('No recent files match the filter.');
});

test('files that can’t be listed say so', async () => {
  // A failing list must not make `renderHome` reject. The page shows a note instead and hides the
  // filter and sorting tools.
  app.recentFiles = async () => {
    throw new Error('offline');
  };
  await app.renderHome!(home);
  expect(text('.home-note')).toEqual(['Recent files are unavailable right now.']);
  expect(home.querySelector<HTMLElement>('.recent-tools')!.hidden).toBe(true);
});
