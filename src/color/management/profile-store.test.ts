/*
 * Tests how stored profile files and the shared profile registry stay in step: adding, reading
 * again after a restart, removing, and a change of storage during a read. A restart is imitated by
 * unregistering a profile and creating a second store on the same files.
 */
import { afterEach, expect, test } from 'vitest';
import { memoryCloud } from '../../../test/fixtures/memory-cloud';
import { writeRgbProfile } from '../../engines/color/icc/built-in-profiles';
import { RGB_SPACES } from '../../engines/color/icc/color-spaces';
import {
  profileDisplayName,
  profileEvents,
  registerProfile,
  unregisterProfile,
} from '../../engines/color/profiles/profile-registry';
import { makeMemoryBackend } from '../../files/store/storage-backend';
import type { App } from '../../shell/app/app';
import { ProfileStore } from './profile-store';

const { primaries, white } = RGB_SPACES.srgb;
const profile = (name: string) => writeRgbProfile(name, primaries, white, { kind: 'gamma', gamma: 2 });
const names = (entries: { name: string }[]) => entries.map(({ name }) => name);

let stores: ProfileStore[] = [];
/**
 * `rest` stands for the constructor parameters after `app`, here the optional fixed backend. Each
 * store is remembered for the cleanup.
 */
function storeFor(
  app: Partial<App>,
  ...rest: ConstructorParameters<typeof ProfileStore> extends [App, ...infer R] ? R : never
) {
  const store = new ProfileStore(app as App, ...rest);
  stores.push(store);
  return store;
}
afterEach(() => {
  // `list()` returns a filtered copy of the registry, so entries can be unregistered while looping
  // over it.
  for (const store of stores) for (const { id } of store.list()) unregisterProfile(id);
  stores = [];
});

test('what was loaded is there again in the next run, whatever else lies beside it', async () => {
  // The text file is ruled out by its extension. The broken one passes that check but fails to
  // register and is skipped. The upper-case .ICM counts as a profile.
  const files = makeMemoryBackend([
    ['notes.txt', new Blob(['x'])],
    ['broken.icc', new Blob(['x'])],
    ['Old Press.ICM', new Blob([profile('Old Press')])],
  ]);
  const first = storeFor({}, files);
  const { id } = await first.add(new Blob([profile('Mine')]));
  await expect(first.add(new Uint8Array(5))).rejects.toThrow('This file is too small to be a color profile.');
  // The file name is the id without its four-character prefix "icc:".
  expect((await files.list('')).map(({ name }) => name)).toContain(`${id.slice(4)}.icc`);
  unregisterProfile(id);

  let loads = 0;
  const off = profileEvents.on('loaded', () => loads++);
  const next = storeFor({}, files);
  // While a read is running, even a forced load gets the same promise.
  expect(next.load()).toBe(next.load(true));
  expect(names(await next.load())).toEqual(['Mine', 'Old Press']);
  expect([await next.remove(id), await next.remove('srgb'), profileDisplayName(id)]).toEqual([
    true,
    false,
    'Missing profile',
  ]);
  await next.load();
  // The last load found everything read, so 'loaded' fired once. Three files were there at first,
  // one was added and removed again, which leaves three.
  expect([loads, (await files.list('')).length]).toEqual([1, 3]);
  off();
});

test('a profile of a document becomes the own one of who loads it', async () => {
  const bytes = profile('From elsewhere');
  const entry = registerProfile(bytes, { source: 'embedded' });
  const store = storeFor({}, makeMemoryBackend());
  expect(await store.remove(entry.id)).toBe(false);
  // Adding the same bytes returns the existing entry and turns its source from 'embedded' to
  // 'user'.
  expect(await store.add(bytes)).toBe(entry);
  expect(entry.source).toBe('user');
});

test('who signs in while profiles are read gets those of the account', async () => {
  const cirrane = memoryCloud();
  cirrane.files.set('profiles/aa.icc', new Blob([profile('In the cloud')]));
  const app: Partial<App> = { cirrane, env: 'web', user: null };
  const store = storeFor(app);
  const reading = store.load();
  expect(store.location).toBe('memory');
  app.user = { username: 'ann' };
  // Looking up the backend here switches it to the cloud, but the running read is returned. When
  // that read ends, it notices the other backend and starts over there, so the first caller gets
  // the account's profiles.
  void store.load(true);
  expect(names(await reading)).toEqual(['In the cloud']);
  expect(store.location).toBe('cloud');
});
