/*
 * Checks how menu definitions become displayed items, and how context menus are pruned. Each test
 * gets a fresh registry with four commands that cover enabled, disabled, checked and
 * self-describing labels. Most results are turned into one line of text, so an expected menu can
 * be read at a glance.
 */
import { beforeEach, expect, test } from 'vitest';
import type { App } from '../app/app';
import { CommandRegistry } from './command-registry';
import { menuItems, pruneMenu } from './menu-items';
import type { MenuItem, MenuSource, MenuSpec } from './menu-types';

let app: App;

beforeEach(() => {
  // The registry needs the app, so the stub starts with the menu sources alone and gets its
  // commands afterwards.
  app = { menuSources: new Map<string, MenuSource>() } as unknown as App;
  const commands = new CommandRegistry(app);
  Object.assign(app, { commands });
  commands.register([
    { id: 'on', label: 'On', shortcut: 'Mod+O', run: () => {} },
    { id: 'off', label: 'Off', enabled: () => false, run: () => {} },
    { id: 'toggle', label: () => 'Toggle', checked: () => true, run: () => {} },
    { id: 'hide', label: () => 'Hide', checked: () => true, labelTells: true, run: () => {} },
  ]);
});

/** A menu as one line of text. */
const shown = (items: readonly MenuItem[]): string =>
  items
    .map(item => {
      // Separators appear as "|", disabled items in parentheses and submenus in brackets, to any
      // depth: "Sub[On]" is a submenu with one enabled item.
      if (item.type === 'sep') return '|';
      if (item.type === 'sub') return `${item.label}[${shown(item.items ?? [])}]`;
      return item.enabled ? item.label : `(${item.label})`;
    })
    .join(' ');

// Each row holds the end of the test's title, the entries and the expected text. The id 'gone' is
// never registered. In the row on labels, an empty label falls back to the command's own, which
// gives "Go On".
test.each<[string, MenuSpec[], string]>([
  ['separators only between commands', ['-', 'on', 'gone', '-', '-', 'off', '-', 'gone', '-'], 'On | (Off)'],
  ['nothing from unknown commands', ['gone', '-', { label: 'Sub', submenu: ['gone', '-'] }], ''],
  [
    'a label of its own',
    [
      { id: 'on', label: 'Go' },
      { id: 'on', label: '' },
      { id: 'gone', label: 'Go' },
    ],
    'Go On',
  ],
  ['submenus', [{ label: 'Sub', submenu: ['on', '-'] }], 'Sub[On]'],
  ['an empty list as None', [{ label: 'Fonts', items: () => [] }], 'Fonts[(None)]'],
  [
    'single items',
    [
      { label: 'Now', run: () => {} },
      { label: 'Later', run: () => {}, enabled: false },
    ],
    'Now (Later)',
  ],
])('menus show %s', (_, entries, expected) => {
  expect(shown(menuItems(app, entries))).toBe(expected);
});

test('a source is asked when the menu opens; one that nobody registered has no entry', () => {
  const entries: MenuSpec[] = ['on', { label: 'Views', source: 'views' }];
  expect(shown(menuItems(app, entries))).toBe('On');
  // The source below closes over this variable, so assigning to it changes what the next opening
  // shows without a new registration.
  let views: MenuSpec[] | null = null;
  app.menuSources.set('views', () => views);
  // A registered source that returns null still keeps its submenu, with the placeholder inside.
  expect(shown(menuItems(app, entries))).toBe('On Views[(None)]');
  views = ['toggle'];
  expect(shown(menuItems(app, entries))).toBe('On Views[Toggle]');
});

test('only commands that can be checked carry a check', () => {
  // 'on' has no checked function, and 'hide' has one but tells its state in the label, so both
  // give null instead of false.
  expect(menuItems(app, ['on', 'toggle', 'hide']).map(item => item.checked)).toEqual([null, true, null]);
  // Tests only the final letter, since the way the modifier is displayed may differ by platform.
  expect(menuItems(app, ['on'])[0]?.shortcut).toMatch(/O$/);
});

test('a context menu keeps what applies, and nothing around it', () => {
  // Before pruning this reads "(Off) | A[(Off)] | On | (Off) B[(None)]". Pruning empties both
  // submenus, and the separators then stand at the edges, so only "On" remains.
  const entries: MenuSpec[] = [
    'off',
    '-',
    { label: 'A', submenu: ['off'] },
    '-',
    'on',
    '-',
    'off',
    { label: 'B', items: () => [] },
  ];
  expect(shown(pruneMenu(menuItems(app, entries)))).toBe('On');
  // With nothing enabled the result is an empty list, without a placeholder.
  expect(pruneMenu(menuItems(app, ['off', '-', 'off']))).toEqual([]);
});
