import { beforeEach, describe, expect, it, vi } from 'vitest';
import { createDeviceFiles, type DeviceFiles } from './device-files';

const ROOT = '/local-device/Tessary';
let fs: DeviceFiles['fs'];
let kv: DeviceFiles['kv'];

beforeEach(() => {
  ({ fs, kv } = createDeviceFiles(`test-${crypto.randomUUID()}`));
});

const names = async (dir: string) => (await fs.readdir(dir)).map(item => item.name);
const outcome = (work: Promise<unknown>) =>
  work.then(
    () => 'done',
    error => error.message,
  );

describe('files of the device', () => {
  it('are written with their folders and keep their identity when replaced', async () => {
    const first = await fs.write('a/b/c.txt', 'one');
    const second = await fs.write('a/b/c.txt', 'two');
    expect(await names('a')).toEqual(['b']);
    expect(await names('')).toEqual(['a']);
    expect(second).toMatchObject({
      path: `${ROOT}/a/b/c.txt`,
      size: 3,
      uid: (first as unknown as { uid: string }).uid,
    });
    expect(second.modified!).toBeGreaterThan(first.modified!);
    expect(await (await second.read!()).text()).toBe('two');
  });

  it('find a free name when asked to', async () => {
    const write = async (path: string) => (await fs.write(path, '', { dedupeName: true })).name;
    expect([await write('x.svg'), await write('x.svg'), await write('x.svg')]).toEqual([
      'x.svg',
      'x (1).svg',
      'x (2).svg',
    ]);
    await write('old.files/readme');
    expect(await write('old.files/readme')).toBe('readme (1)');
  });

  it.each([
    ['../x', 'Invalid local path'],
    ['a/../b', 'Invalid local path'],
    ['a\\b', 'Invalid local path'],
    ['file:x', 'Invalid local path'],
    ['/etc/x', 'Outside application storage'],
    [`${ROOT}2/x`, 'Outside application storage'],
  ])('refuse the path %s', async (path, message) => {
    expect(await outcome(fs.write(path, ''))).toBe(message);
    expect(await outcome(fs.stat(path))).toBe('File not found');
  });

  it('change nothing when an operation fails half-way', async () => {
    await fs.write('dir/a.txt', 'a');
    await fs.write('x', '');
    const failures = [
      fs.write('dir', 'file over folder'),
      fs.write('x/y/z', 'file as parent'),
      fs.mkdir('x'),
      fs.delete('dir'),
      fs.rename('dir', 'X'),
      fs.rename('gone', 'there'),
    ];
    const messages = await Promise.all(failures.map(outcome));
    expect(new Set(messages)).toEqual(new Set(['Storage transaction aborted']));
    expect(await outcome(fs.delete(''))).toBe('Application root is protected');
    expect(await outcome(fs.rename('x', 'a/b'))).toBe('Invalid rename');
    expect(await outcome(fs.read('dir'))).toBe('Is a directory');
    expect([await names(''), await names('dir')]).toEqual([['dir', 'x'], ['a.txt']]);
  });

  it('move with their folder and go with it', async () => {
    await fs.write('dir/sub/a.txt', 'a');
    await fs.write('dir2/b.txt', 'b');
    expect((await fs.rename('dir', 'Dir')).path).toBe(`${ROOT}/Dir`);
    expect(await (await fs.read('Dir/sub/a.txt')).text()).toBe('a');
    await fs.delete('Dir', { recursive: true });
    expect(await outcome(fs.read('Dir/sub/a.txt'))).toBe('File not found');
    expect(await names('')).toEqual(['dir2']);
  });
});

it('values are kept as they are, up to 2 MiB', async () => {
  await kv.set('a', { at: new Date(5) });
  expect(await kv.get('a')).toEqual({ at: new Date(5) });
  await kv.del('a');
  expect(await kv.get('a')).toBe(null);
  expect(await outcome(kv.set('a', 'x'.repeat(2_097_151)))).toBe('KV limit exceeded');
});

it('works again after the browser has closed the store, as it does on a full disk', async () => {
  await fs.write('a', 'one');
  vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementationOnce(() => {
    throw new DOMException('The database connection is closing.', 'InvalidStateError');
  });
  await fs.write('a', 'two');
  expect(await (await fs.read('a')).text()).toBe('two');
});
