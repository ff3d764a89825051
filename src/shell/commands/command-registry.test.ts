/*
 * Checks the command registry: who owns a shortcut, how commands are changed by `wrap`, and what
 * happens when running one fails. Each test starts with an empty registry whose app has nothing
 * but `notify`, the one member that the registry itself calls. Shortcuts are tested through
 * `match`, with key events made by hand, so the tests cover the index of keys and not only the
 * commands' own fields.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { UserError } from '../../base/user-error';
import type { App } from '../app/app';
import { CommandRegistry } from './command-registry';

/**
 * A press of Ctrl with a letter, which has to match shortcuts written with `Mod`.
 */
const keys = (key: string) => ({
  code: `Key${key}`,
  key,
  metaKey: false,
  ctrlKey: true,
  altKey: false,
  shiftKey: false,
});
const notify = vi.fn();
let registry: CommandRegistry;

beforeEach(() => {
  registry = new CommandRegistry({ notify } as unknown as App);
});
// Gives the console its own methods back after the test that replaces them.
afterEach(() => vi.restoreAllMocks());

test('a key belongs to the command that claimed it last, and to the later one after overrides', () => {
  registry.register([
    { id: 'a', label: 'A', shortcut: 'Mod+K', run: () => {} },
    { id: 'b', label: 'B', shortcut: 'Mod+K', run: () => {} },
  ]);
  expect(registry.match(keys('K'))).toBe('b');
  // An empty override takes the key from `b`. The index is rebuilt, and `a`, which still lists the
  // key, gets it.
  registry.setOverrides({ b: '' });
  expect(registry.match(keys('K'))).toBe('a');
  // Overrides are replaced as a whole, not merged. So `b` has its default back, while `a` moves to
  // J.
  registry.setOverrides({ a: 'Mod+J' });
  expect([registry.match(keys('J')), registry.match(keys('K'))]).toEqual(['a', 'b']);
  registry.setOverrides();
  expect([registry.match(keys('J')), registry.match(keys('K'))]).toEqual([null, 'b']);
  // Both commands list Mod+K again, but only its owner shows it as a label.
  expect(['a', 'b'].map(id => !!registry.shortcutLabel(id))).toEqual([false, true]);
  // Removing the owner also rebuilds the index, so the key falls back to `a`.
  registry.unregister('b');
  expect(registry.match(keys('K'))).toBe('a');
});

test('a command registered again keeps its place and its own shortcuts, unless it gives them up', () => {
  registry.register([
    { id: 'a', label: 'A', shortcut: 'Mod+K', altShortcuts: ['Mod+L'], run: () => 'old' },
    { id: 'b', label: 'B', run: () => {} },
  ]);
  // Only `run` is replaced. The command keeps its position before `b`, and its shortcuts and their
  // defaults are carried over.
  registry.wrap('a', earlier => ({ run: (app, argument) => `new ${earlier.run(app, argument)}` }));
  expect([...registry.commands.keys()]).toEqual(['a', 'b']);
  registry.setOverrides();
  expect(registry.match(keys('L'))).toBe('a');

  const none = { shortcut: undefined, altShortcuts: undefined };
  // The defaults have to be cleared too, or `setOverrides` would bring Mod+K back.
  registry.wrap('a', () => ({ ...none, defaultShortcut: undefined, defaultAltShortcuts: undefined }));
  expect(registry.match(keys('K'))).toBeNull();
  registry.setOverrides();
  expect([registry.match(keys('K')), registry.shortcutLabel('a')]).toEqual([null, '']);
});

test('a command is wrapped whether it was registered before or comes later', () => {
  const say = (word: string) =>
    registry.wrap('late', ({ run }) => ({ run: (app, argument) => `${word} ${run(app, argument)}` }));
  say('first');
  // Both changes wait for the command and are applied in this order when it is registered. The
  // third is applied at once and ends up outermost.
  say('second');
  registry.register({ id: 'late', label: 'Late', run: () => 'command' });
  say('third');
  expect(registry.get('late')!.run(registry.app)).toBe('third second first command');
});

test('running never throws: users see what went wrong, and only real faults are logged', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const failing = (id: string, error: unknown) => ({
    id,
    label: id,
    run: () => {
      throw error;
    },
  });
  registry.register([
    { id: 'fine', label: 'Fine', run: async (_app, argument) => argument },
    { id: 'off', label: 'Off', enabled: () => false, run: () => 'ran' },
    {
      id: 'unsure',
      label: 'Unsure',
      // A condition that throws counts as disabled, so the command doesn't run and nothing is
      // logged.
      enabled: () => {
        throw new Error('no editor');
      },
      run: () => 'ran',
    },
    failing('expected', new UserError('Select an object to match.')),
    failing('fault', new Error('')),
  ]);
  expect(await registry.run('fine', 7)).toBe(7);
  expect([await registry.run('off'), await registry.run('unsure')]).toEqual([undefined, undefined]);
  expect(log).not.toHaveBeenCalled();

  await registry.run('expected');
  expect(notify).toHaveBeenLastCalledWith('Select an object to match.', { error: true });
  expect(log).not.toHaveBeenCalled();
  // The error has an empty message, so the user sees the general text. Unlike the `UserError`
  // before, it is also logged.
  await registry.run('fault');
  expect(notify).toHaveBeenLastCalledWith('Something went wrong.', { error: true });
  expect(log).toHaveBeenCalledOnce();

  // An unknown id only causes a warning. Its label falls back to the id.
  await registry.run('missing');
  expect(warn).toHaveBeenCalledWith('Unknown command missing');
  expect([registry.label('missing'), registry.isEnabled('missing')]).toEqual(['missing', false]);
});
