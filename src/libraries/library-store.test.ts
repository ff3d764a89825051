/*
 * Tests libraries from the parsing of a file up to the store. The first tests put one or two
 * `LibraryFolder` objects on a shared memory backend, so that each acts as a window that knows the
 * others only through the files. The later ones go through a `LibraryStore` under fake timers,
 * which lets them step through the delay between an edit and its write. The last one also replaces
 * `localStorage` and switches the user, to follow edits that were still waiting at sign-out.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { memoryCloud } from '../../test/fixtures/memory-cloud';
import { makeMemoryBackend, type StorageBackend } from '../files/store/storage-backend';
import type { App } from '../shell/app/app';
import { type LibraryItem, normalizeLibrary } from './library';
import { LibraryFolder } from './library-folder';
import { LibraryStore } from './library-store';

const color = (id: string, name = id): LibraryItem => ({ id, kind: 'color', name, data: { paint: {} } });

test('a library from a file keeps what is known, and its id never leads out of the folder', () => {
  const read = normalizeLibrary({
    id: '../x',
    name: 'n'.repeat(130),
    items: [
      { ...color('a', 'm'.repeat(250)), thumb: 'https://elsewhere.example/pixel.png' },
      { ...color('b'), kind: 'constructor' },
      { ...color('c'), data: 'text' },
      null,
    ],
  })!;
  expect(read).toMatchObject({ format: 'tessary-library', version: 1 });
  // The id `../x` would become part of a file name, so it is replaced by a fresh one.
  expect(read.id).toMatch(/^lib\w+$/);
  expect(read.name).toHaveLength(120);
  // Only the first item survives, with its name cut from 250 to 200 characters and without its
  // remote thumbnail. The others fail on their kind, on data that isn't an object, and on being
  // null. `constructor` is a telling kind, because a plain object inherits a property of that
  // name.
  expect(read.items).toEqual([color('a', 'm'.repeat(200))]);
  expect(normalizeLibrary({ items: [] })?.name).toBe('Library');
  for (const other of [null, [], { format: 'tessary-library' }, { items: {} }])
    expect(normalizeLibrary(other)).toBeNull();
});

/** Opens a window that shares only the files with the others. */
function openWindow(backend: StorageBackend) {
  const failed = vi.fn();
  return { folder: new LibraryFolder(backend, 'here', { changed() {}, failed }), failed };
}

test('windows keep what the others have added, changed and removed meanwhile', async () => {
  const backend = makeMemoryBackend();
  const library = normalizeLibrary({
    id: 'lib1',
    name: 'Brand',
    items: ['a', 'b', 'c'].map(id => color(id)),
  })!;
  await backend.writeJSON('lib1.json', library);
  const [one, two] = [openWindow(backend).folder, openWindow(backend).folder];
  await Promise.all([one.load(), two.load()]);
  // Passes a new library object with a new item list, since the folder finds changes by comparing
  // references.
  const edit = (folder: LibraryFolder, change: (items: readonly LibraryItem[]) => LibraryItem[]) => {
    const { items, ...own } = folder.get('lib1')!;
    return folder.saveNow({ ...own, items: change(items) });
  };
  await edit(one, items => [...items.filter(({ id }) => id !== 'b'), color('logo')]);
  // The second window still holds a, b and c, and doesn't know that b is gone. Its edits are only
  // the changed a and the new ink, so merging them into a, c, logo gives Red, c, logo, ink and
  // doesn't bring b back.
  await edit(two, items => [
    ...items.map(item => (item.id === 'a' ? color('a', 'Red') : item)),
    color('ink'),
  ]);
  const names = (folder: LibraryFolder) => folder.get('lib1')!.items.map(({ name }) => name);
  expect(names(two)).toEqual(['Red', 'c', 'logo', 'ink']);
  // The first window reverses a, c, logo without having seen ink. Items missing from its order go
  // last, so ink stays at the end, and a keeps the name Red because the reordering doesn't include
  // a changed item.
  await edit(one, items => [...items].reverse());
  expect(names(one)).toEqual(['logo', 'c', 'Red', 'ink']);
  // Without `true` this would return at once, as the folder is already loaded.
  await two.load(true);
  expect(names(two)).toEqual(names(one));
});

test('files that are none are passed over, and a copied file is a library of its own', async () => {
  const backend = makeMemoryBackend();
  const library = normalizeLibrary({ id: 'lib1', name: 'Brand', items: [color('a')] });
  await backend.writeBlob('broken.json', new Blob(['{']));
  await backend.writeBlob('notes.txt', new Blob(['']));
  await backend.writeJSON('lib1.json', library);
  // The name without `.json` isn't a valid id, and the id inside belongs to the other file, so
  // this library gets a new id when it is read.
  await backend.writeJSON('lib1 (copy).json', library);
  const { folder } = openWindow(backend);
  await folder.load();
  expect(folder.libraries.map(({ name }) => name)).toEqual(['Brand', 'Brand']);
  const copy = folder.libraries.find(({ id }) => id !== 'lib1')!;
  await folder.saveNow({ ...copy, name: 'Other' });
  // The renamed copy was written back to the file it came from, so no file named after its new id
  // appears.
  expect((await backend.list('')).map(({ name }) => name).sort()).toEqual(
    ['broken.json', 'lib1 (copy).json', 'lib1.json', 'notes.txt'].sort(),
  );
  await folder.remove(copy.id);
  expect(await backend.readJSON('lib1.json')).toEqual(library);
  expect(await backend.readJSON('lib1 (copy).json')).toBeNull();
});

let store: LibraryStore;
const notify = vi.fn();

beforeEach(() => {
  // Must come before any edit, so that the delay of each write runs on the fake clock.
  vi.useFakeTimers();
  store = new LibraryStore({ notify, editors: [] } as unknown as App);
});
afterEach(() => {
  vi.useRealTimers();
});

test('a burst of edits is written once', async () => {
  const { id } = await store.create('Brand');
  // Creating a library writes it immediately, so the spy is set up afterwards and counts just the
  // delayed writes.
  const write = vi.spyOn(store.backend, 'writeJSON');
  store.addItems(id, [color('x')]);
  await vi.advanceTimersByTimeAsync(300);
  const [added] = store.addItems(id, [{ kind: 'text', data: { text: 'Hi' } }]);
  expect(added).toEqual({ id: expect.stringMatching(/^li/), kind: 'text', name: '', data: { text: 'Hi' } });
  store.renameItem(id, added.id, 'Greeting');
  // Each edit restarts the 400 ms delay. The first one, 300 ms earlier, would have been written by
  // now, but 399 ms after the last edit nothing has been.
  await vi.advanceTimersByTimeAsync(399);
  expect(write).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(10);
  expect(write).toHaveBeenCalledOnce();
  expect(await store.backend.readJSON(`${id}.json`)).toMatchObject({
    items: [{ name: 'x' }, { name: 'Greeting' }],
  });
  write.mockRejectedValueOnce(new Error('The disk is full.'));
  store.removeItems(id, [added.id]);
  await vi.advanceTimersByTimeAsync(500);
  expect(notify).toHaveBeenCalledWith('Could not save the library: The disk is full.', { error: true });
  // The failed write doesn't undo the edit: the removal stays in memory.
  expect(store.get(id)!.items).toHaveLength(1);
});

test('copies and imports are libraries of their own', async () => {
  const first = await store.create('Brand');
  store.addItems(first.id, [color('x')]);
  const copy = (await store.duplicate(first.id))!;
  expect(copy.name).toBe('Brand copy');
  expect([copy.id, copy.items[0].id]).not.toContain(store.get(first.id)!.items[0].id);
  // The suffix is added once and isn't numbered, so both imports bear the same name. With the
  // original and the copy that makes four libraries.
  for (const _ of [1, 2]) expect((await store.importLibrary(first)).name).toBe('Brand (imported)');
  expect(store.libraries).toHaveLength(4);
  await expect(store.importLibrary({ format: 'tessary-library' })).rejects.toThrow('not a Tessary library');
});

test('what waits stays with whom it belongs to, and is written when they come back', async () => {
  const noted: Record<string, string> = {};
  const methods = {
    getItem: (key: string) => noted[key] ?? null,
    setItem: (key: string, value: string) => void (noted[key] = value),
    removeItem: (key: string) => void delete noted[key],
  };
  // Properties defined this way aren't enumerable, so `Object.keys(noted)` lists only the stored
  // entries and not the methods.
  for (const [name, value] of Object.entries(methods)) Object.defineProperty(noted, name, { value });
  vi.stubGlobal('localStorage', noted);
  const cloud = memoryCloud();
  const app = { notify, cirrane: cloud, user: { username: 'ann' } as { username: string } | null };
  const own = new LibraryStore(app as unknown as App);
  const settle = () => vi.advanceTimersByTimeAsync(1000);
  const creating = own.create('Brand');
  await settle();
  const { id } = await creating;
  own.addItems(id, [color('late')]);
  const { writes } = cloud;
  app.user = null;
  // Reading the location is what makes the store notice the sign-out. It then notes the late item
  // under ann's place and cancels the timer, so the cloud gets no further write.
  expect([own.location, own.libraries]).toEqual(['memory', []]);
  await settle();
  expect(cloud.writes).toBe(writes);
  app.user = { username: 'ann' };
  // The same user leads to the same place, so the new folder finds the noted edits after reading
  // the files, applies them and schedules a write.
  void own.load();
  await settle();
  expect(own.get(id)!.items).toMatchObject([{ name: 'late' }]);
  await settle();
  expect(await own.backend.readJSON(`${id}.json`)).toMatchObject({ items: [{ name: 'late' }] });
  // Once the write has succeeded, the note is removed.
  expect(Object.keys(noted)).toEqual([]);
  vi.unstubAllGlobals();
});
