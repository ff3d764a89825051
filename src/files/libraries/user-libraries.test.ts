/*
 * Saves, replaces, lists and deletes libraries through real preferences on a fake storage, with
 * dialogs that answer from the mutable `answers`. The steps share this state and depend on their
 * order: `Brand` and `Other` are saved first, then replaced or refused, and finally deleted
 * through the menu.
 */
import { expect, it, vi } from 'vitest';
import { Preferences } from '../../core/document/preferences';
import type { App } from '../../shell/app/app';
import { menuItems } from '../../shell/commands/menu-items';
import { listUserLibraries, saveUserLibrary, userLibraryMenu } from './user-libraries';

it('keeps libraries by their names until they are deleted', async () => {
  const stored = new Map<string, string>();
  const storage = {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem(key: string, value: string) {
      // Refusing values of more than 1000 characters imitates a browser without room.
      if (value.length > 1000) throw new Error('full');
      stored.set(key, value);
    },
  };
  const prefs = new Preferences(storage as unknown as Storage);
  const answers = { name: ' Brand ', sure: true };
  const dialogs = {
    form: vi.fn(async () => ({ name: answers.name })),
    confirm: vi.fn(async (_: { message: string }) => answers.sure),
  };
  const notify = vi.fn();
  const app = { prefs, dialogs, notify } as unknown as App;
  const save = (...items: unknown[]) =>
    saveUserLibrary(app, 'symbols', { title: 'Save', defaultName: 'My Symbols', items });
  const names = () => listUserLibraries(app, 'symbols').map(({ name }) => name);

  expect(await save()).toBeNull();
  expect(dialogs.form).not.toHaveBeenCalled();
  expect(await save({ a: 1 })).toBe('Brand');
  expect(notify.mock.lastCall![0]).toBe('Saved "Brand" (1 item).');
  answers.name = 'Other';
  await save(1, 2);
  const [brand] = listUserLibraries(app, 'symbols');
  Object.assign(answers, { name: 'Brand', sure: false });
  expect(await save(3)).toBeNull();
  answers.name = 'Other';
  expect(await save(3)).toBeNull();
  // One item against one gives the plain question. One against two adds the counts, since items
  // would be lost.
  expect(dialogs.confirm.mock.calls.map(([{ message }]) => message)).toEqual([
    'Replace the library "Brand"?',
    'Replace the library "Other"? It has 2 items, the new one only 1.',
  ]);
  Object.assign(answers, { name: 'Brand', sure: true });
  await save(4);
  // A replaced library moves to the end but keeps its id, which the comparison with the former
  // `brand` shows.
  expect(names()).toEqual(['Other', 'Brand']);
  expect(listUserLibraries(app, 'symbols')[1]).toEqual({ ...brand, items: [4] });

  answers.name = 'Large';
  await expect(save('x'.repeat(1000))).rejects.toThrow('no room');
  // The refused library must leave nothing behind: a later preference still reaches the storage,
  // and both older libraries remain.
  prefs.set('theme', 'dark');
  const { theme } = JSON.parse([...stored.values()][0]);
  expect([names(), theme]).toEqual([['Other', 'Brand'], 'dark']);

  const open = vi.fn();
  // Built anew for each use, since the entries reflect the libraries saved at that moment. The
  // last entry holds the submenu for deleting.
  const menu = () => menuItems(app, userLibraryMenu(app, 'symbols', open));
  menu()[1].run!(app);
  expect(open.mock.lastCall![0]).toMatchObject({ name: 'Brand' });
  for (const name of ['Other', 'Brand']) {
    await menu()
      .at(-1)!
      .items!.find(({ label }) => label === name)!.run!(app);
  }
  expect(menu()).toMatchObject([{ label: 'No Saved Libraries', enabled: false }]);
});
