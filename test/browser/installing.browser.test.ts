/*
 * Starts the program with its installers in several orders and expects the same commands, labels,
 * shortcuts and enabled states from each start. The two lists are shuffled separately, so the
 * first installers still go before the later ones.
 */
import { expect, test } from 'vitest';
import { seededRandom } from '../../src/base/random';
import { Preferences } from '../../src/core/document/preferences';
import { FIRST_INSTALLERS, type Installer } from '../../src/install-first';
import { LATER_INSTALLERS } from '../../src/install-later';
import type { App } from '../../src/shell/app/app';
import { startApp } from '../../src/shell/app/start-app';
import { leaveNoCopies } from '../fixtures/open-app';

/** What commands and keys the program has with features that were installed in this order. */
async function programOf(installers: readonly Installer[]) {
  document.body.innerHTML = '<div id="app"></div><div id="live-region"></div>';
  // Installers are called in list order, but none waits for the one before it, so asynchronous
  // ones overlap.
  const install = (app: App) => Promise.all(installers.map(each => each(app)));
  const app = await startApp({ prefs: new Preferences(null), install, sdkTimeout: 0 });
  leaveNoCopies(app);
  const { commands } = app;
  const program = {
    commands: Object.fromEntries([...commands.commands.keys()].sort().map(id => [id, describe(app, id)])),
    keys: Object.fromEntries([...commands.byShortcut].sort()),
  };
  app.destroy();
  return program;
}

const describe = ({ commands }: App, id: string) =>
  [commands.label(id), commands.shortcutLabel(id), commands.isEnabled(id)].join(' | ');

function shuffled<T>(items: readonly T[], seed: number): T[] {
  const random = seededRandom(seed);
  // Every item draws its number once, since a comparator that drew anew at each call would
  // contradict itself during the sort.
  const places = new Map(items.map(item => [item, random()]));
  return [...items].sort((a, b) => places.get(a)! - places.get(b)!);
}

test('features find each other in whatever order they are installed', async () => {
  const usual = await programOf([...FIRST_INSTALLERS, ...LATER_INSTALLERS]);
  // Without this floor, programs that all came up empty would pass as equal.
  expect(Object.keys(usual.commands).length).toBeGreaterThan(700);
  for (const seed of [1, 2, 3])
    expect(
      await programOf([...shuffled(FIRST_INSTALLERS, seed), ...shuffled(LATER_INSTALLERS, seed)]),
    ).toEqual(usual);
});
