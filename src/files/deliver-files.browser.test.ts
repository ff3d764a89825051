/*
 * Tests delivery of finished files along its three routes: browser downloads, the cloud's pickers
 * and the Android host. Clicks on links are intercepted, so the name of each download lands in
 * `downloads`, while the fake save picker notes its suggestions in `picked`. Both lists start
 * empty before each test, but the in-memory cloud is shared by the whole file. The last test
 * checks how names are made safe for a file system.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { memoryCloud } from '../../test/fixtures/memory-cloud';
import type { App } from '../shell/app/app';
import type { CloudItem } from '../shell/app/cloud-sdk';
import { deliverFiles, safeFileName } from './deliver-files';

const files = [
  { name: 'a.svg', blob: new Blob(['a']) },
  { name: 'b.svg', blob: new Blob(['b']) },
];
let downloads: string[];
const cloud = memoryCloud();
const picked: string[] = [];
const app = { cirrane: cloud, user: { username: 'ann' } } as unknown as App;

beforeEach(() => {
  downloads = [];
  picked.length = 0;
  // Records the name instead of starting a real download. It has to be a `function`, since `this`
  // is the clicked link.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    downloads.push(this.download);
  });
  // A new `ui` for each test also drops the folder picker that one of them adds. The answer
  // differs from the suggested name, so the messages show which of the two they use.
  cloud.ui = {
    showSaveFilePicker: async (_, name) => {
      picked.push(name);
      return name === 'cancel' ? undefined : { name: `my ${name}` };
    },
  };
});
afterEach(() => {
  globalThis.FabrioHost = undefined;
});

it('downloads files one by one, or several in an archive', async () => {
  expect(await deliverFiles(app, [])).toBe(null);
  expect(await deliverFiles(app, files.slice(0, 1), { zip: true })).toBe('Downloaded a.svg.');
  expect(await deliverFiles(app, files)).toBe('Downloaded 2 files.');
  expect(await deliverFiles(app, files, { zip: true, zipName: 'All.zip' })).toBe('Downloaded All.zip.');
  expect(downloads).toEqual(['a.svg', 'a.svg', 'b.svg', 'All.zip']);
  // Without a user the cloud can't be chosen, so the same request ends as a download.
  const signedOut = { cirrane: cloud, user: null } as unknown as App;
  expect(await deliverFiles(signedOut, files.slice(1), { dest: 'cirrane' })).toBe('Downloaded b.svg.');
});

it('saves into the storage, in a folder where one can be picked', async () => {
  const dest = 'cirrane';
  expect(await deliverFiles(app, files.slice(0, 1), { dest })).toBe('Saved my a.svg to Cirrane.');
  expect(await deliverFiles(app, files, { dest })).toBe('Saved my Export.zip to Cirrane.');
  expect(await deliverFiles(app, [{ ...files[0], name: 'cancel' }], { dest })).toBe(null);
  const folder: CloudItem = { name: 'Icons', path: '/ann/Icons' };
  // Added only now, because the presence of this picker decides how several files are saved: the
  // call above had none and packed them into Export.zip.
  cloud.ui!.showDirectoryPicker = async () => folder;
  expect(await deliverFiles(app, files, { dest })).toBe('Saved 2 files to Icons.');
  expect([...cloud.files.keys()]).toEqual(['/ann/Icons/a.svg', '/ann/Icons/b.svg']);
});

it('goes through the Android host, and shows its failures', async () => {
  globalThis.FabrioHost = { postMessage: () => {}, onmessage: null };
  globalThis.TessaryNative = {
    exportBlob: async (_, name) => {
      if (name === 'b.svg') throw new Error('Нет места');
    },
    print: async () => {},
    closeApp: async () => {},
  };
  // Listens before the delivery starts, since the event is sent before the promise rejects and
  // would otherwise be missed.
  const shown = new Promise(resolve =>
    window.addEventListener('tessary-native-error', event => resolve(event.detail), { once: true }),
  );
  await expect(deliverFiles(app, files)).rejects.toThrow('Нет места');
  expect([await shown, downloads]).toEqual(['Нет места', []]);
});

it('makes safe names', () => {
  // Dots and spaces at the start go away, and forbidden characters inside become hyphens. A name
  // with nothing left turns into Untitled, and 300 characters are cut to 180.
  const names = [' ..My: file? ', '<Group> 1', '-5 °C', '...', 'x'.repeat(300)];
  expect(names.map(name => safeFileName(name))).toEqual([
    'My- file-',
    'Group- 1',
    '-5 °C',
    'Untitled',
    'x'.repeat(180),
  ]);
});
