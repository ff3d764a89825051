/*
 * Holds the storage back ends to one shared contract by running the same scenario on each, then
 * checks stored file handles and the classification of errors. These tests use the browser's real
 * private file system and database, so names matter: back ends with lasting storage get a random
 * folder for each call.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { createDeviceStore } from '../android/device-store';
import { FileFormatError } from '../format/file-format-error';
import { makeCloudBackend } from './cloud-backend';
import { fileHandleStore } from './file-handles';
import { makeOriginPrivateBackend } from './private-backend';
import { makeMemoryBackend } from './storage-backend';
import { classifyStorageError } from './storage-errors';

// The cloud back end runs on the device store here, which stands in for the cloud's file calls.
describe.each([
  ['the cloud', () => makeCloudBackend(createDeviceStore(), `test-${crypto.randomUUID()}`)],
  ['the private file system', () => makeOriginPrivateBackend(`test-${crypto.randomUUID()}`)],
  ['memory', () => makeMemoryBackend()],
])('files in %s', (_, make) => {
  it('are read back, listed and removed; what is missing is nothing', async () => {
    const store = make();
    expect([await store.readBlob('a/b'), await store.readJSON('x'), await store.list('a')]).toEqual([
      null,
      null,
      [],
    ]);
    // Removing a folder that doesn't exist must resolve, not reject.
    await store.remove('a');
    await store.writeBlob('a/b/one.bin', new Blob(['one']));
    await store.writeJSON('a/two.json', { two: 2 });
    // An empty file reads as null, but one with broken JSON must throw, so that damage isn't
    // mistaken for absence.
    await store.writeBlob('a/empty.json', new Blob([]));
    await store.writeBlob('a/bad.json', new Blob(['{']));
    expect(await (await store.readBlob('a/b/one.bin'))!.text()).toBe('one');
    expect([await store.readJSON('a/two.json'), await store.readJSON('a/empty.json')]).toEqual([
      { two: 2 },
      null,
    ]);
    await expect(store.readJSON('a/bad.json')).rejects.toThrow();
    const listed = await store.list('a');
    // Sorted because the order of a listing isn't part of the contract. The folder b was never
    // created explicitly; it comes from the path of one.bin and must be listed once, as a folder.
    expect(listed.map(entry => `${entry.name}${entry.isDir ? '/' : ''}`).sort()).toEqual([
      'b/',
      'bad.json',
      'empty.json',
      'two.json',
    ]);
    await store.remove('a');
    expect(await store.list('a')).toEqual([]);
  });
});

it('handles of files are found again by the file that they stand for', async () => {
  const folder = await navigator.storage.getDirectory();
  const [one, two] = await Promise.all(
    ['one', 'two'].map(name => folder.getFileHandle(name, { create: true })),
  );
  expect(await fileHandleStore.put('h1', one)).toBe(true);
  // This is a new handle object for the same file, so comparing by identity wouldn't find it.
  expect(await fileHandleStore.find(await folder.getFileHandle('one'))).toBe('h1');
  expect(await fileHandleStore.find(two)).toBe(null);
  expect(await fileHandleStore.get('h2')).toBe(null);
});

// The nested code checks that errors wrapped in an `error` property are understood too.
it.each([
  [new TypeError('Failed to fetch'), 'offline', true],
  [{ status: 403 }, 'permission', false],
  [{ error: { code: 'storage_limit_reached' } }, 'quota', false],
  [new FileFormatError('Document exceeds 128 MiB'), 'format', false],
  [{ code: 'subject_does_not_exist' }, 'missing', false],
  [{}, 'other', true],
])('%o is a failure of the kind %s', (error, kind, transient) => {
  expect(classifyStorageError(error)).toMatchObject({ kind, transient });
});

it('a connection that is missing is only to blame when nothing else is', () => {
  const onLine = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  // Registered before the expectations, so the stub is removed even if one fails.
  onTestFinished(() => onLine.mockRestore());
  // The first two match the quota and permission checks, which come before the check of the
  // connection. The last matches none and has no code, so being offline explains it.
  const kinds = [{ code: 'storage_limit' }, { name: 'NotAllowedError' }, { message: 'Broken' }].map(
    error => classifyStorageError(error).kind,
  );
  expect(kinds).toEqual(['quota', 'permission', 'offline']);
});
