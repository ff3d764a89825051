import { expect, it, vi } from 'vitest';
import {
  declarePreferences,
  type PreferenceStorage,
  Preferences,
  type PreferenceValues,
} from './preferences';

/** Storage shared by two windows of a browser. */
function sharedStorage(text?: string) {
  const shelf = {
    text: text ?? null,
    writes: 0,
    full: false,
    getItem: () => shelf.text,
    setItem(_key: string, next: string) {
      if (shelf.full) throw new Error('quota');
      shelf.text = next;
      shelf.writes++;
    },
    stored: () => JSON.parse(shelf.text ?? 'null'),
  };
  return shelf satisfies PreferenceStorage;
}

it('starts from the defaults and writes nothing until something is set', () => {
  for (const text of [undefined, 'not json', '[1]', 'null']) {
    const storage = sharedStorage(text);
    const prefs = new Preferences(storage);
    expect([prefs.get('theme'), prefs.get('undoLevels'), storage.writes]).toEqual(['system', 200, 0]);
    expect([prefs.get('selectionTolerance'), storage.writes]).toEqual([3, 0]);
    prefs.set('theme', 'dark');
    expect(storage.stored()).toEqual({ theme: 'dark' });
  }
});

it('answers the default where nothing is stored, or nothing that can stand in its place', () => {
  const stored =
    '{"undoLevels": 50, "typeUnits": null, "openPanels": {}, "cornerRadius": "4", "lastRect": {"w": 1}}';
  const prefs = new Preferences(sharedStorage(stored));
  const read = (...keys: (keyof PreferenceValues)[]) => keys.map(key => prefs.get(key));
  expect(read('undoLevels', 'typeUnits', 'openPanels', 'cornerRadius', 'lastRect')).toEqual([
    50,
    'pt',
    [],
    12,
    { w: 1 },
  ]);
  // A feature that is loaded late declares its defaults only then.
  declarePreferences({ exportScale: 3 });
  expect(read('exportScale')).toEqual([3]);
});

it('gives the keys of earlier versions their new names at once', () => {
  const storage = sharedStorage('{"smartGuides": false, "prefsSection": "smart", "kept": 1}');
  expect(new Preferences(storage).get('alignmentGuides')).toBe(false);
  expect(storage.stored()).toEqual({ alignmentGuides: false, prefsSection: 'alignment', kept: 1 });
});

it('tells of a change once, after it is stored; a new list is always a change', () => {
  const storage = sharedStorage();
  const prefs = new Preferences(storage);
  const heard: unknown[] = [];
  prefs.on('change', change => heard.push([change, storage.writes]));
  prefs.set('dockOpen', false);
  prefs.set('dockOpen', false);
  prefs.set('openPanels', []);
  expect(heard).toEqual([
    [{ key: 'dockOpen', value: false }, 1],
    [{ key: 'openPanels', value: [] }, 2],
  ]);
});

it('without room the values hold for this run, are owned up to, and are written when there is room again', () => {
  const storage = sharedStorage();
  const prefs = new Preferences(storage);
  storage.full = true;
  let unwritten = 0;
  prefs.on('unwritten', () => unwritten++);
  prefs.set('theme', 'dark');
  expect([prefs.get('theme'), unwritten]).toEqual(['dark', 1]);
  storage.full = false;
  prefs.set('units', 'mm');
  expect(storage.stored()).toEqual({ theme: 'dark', units: 'mm' });
  const unstored = new Preferences(null);
  unstored.set('theme', 'dark');
  expect(unstored.get('theme')).toBe('dark');
});

it('what has no room isn’t kept where that is asked, and stands in nobody’s way', () => {
  const storage = sharedStorage('{"openPanels": ["a"]}');
  const prefs = new Preferences(storage);
  let unwritten = 0;
  prefs.on('unwritten', () => unwritten++);
  storage.full = true;
  expect([prefs.setIfStored('openPanels', ['b']), prefs.get('openPanels'), unwritten]).toEqual([
    false,
    ['a'],
    0,
  ]);
  storage.full = false;
  prefs.set('theme', 'dark');
  expect(storage.stored()).toEqual({ openPanels: ['a'], theme: 'dark' });
  expect([prefs.setIfStored('openPanels', ['b']), prefs.get('openPanels')]).toEqual([true, ['b']]);
  expect(storage.stored()).toEqual({ openPanels: ['b'], theme: 'dark' });
});

it('two windows keep each other’s settings', () => {
  const storage = sharedStorage('{"theme": "light"}');
  const [first, second] = [new Preferences(storage), new Preferences(storage)];
  first.set('openPanels', ['a']);
  second.set('units', 'mm');
  expect(storage.stored()).toEqual({ theme: 'light', openPanels: ['a'], units: 'mm' });

  second.set('openPanels', [...second.reread('openPanels'), 'b']);
  first.set('theme', 'dark');
  expect(storage.stored()).toEqual({ theme: 'dark', openPanels: ['a', 'b'], units: 'mm' });

  storage.text = 'damaged';
  first.set('cornerRadius', 4);
  expect(storage.stored()).toEqual({ cornerRadius: 4 });
});

it('writes a large record once for several settings, but lists at once', () => {
  vi.useFakeTimers();
  const storage = sharedStorage(JSON.stringify({ openPanels: ['a'.repeat(300_000)] }));
  const prefs = new Preferences(storage);
  prefs.set('lastRect', { w: 1, h: 1 });
  for (const tab of ['a', 'b', 'c']) prefs.set('dockTab', tab);
  expect([storage.writes, prefs.get('dockTab'), storage.stored().dockTab]).toEqual([1, 'c', undefined]);
  vi.runAllTimers();
  expect([storage.writes, storage.stored().dockTab, storage.stored().lastRect.w]).toEqual([2, 'c', 1]);
  vi.useRealTimers();
});
