/*
 * Checks that the map reports changed keys in order, with repeats, and null once its memory falls
 * short.
 */
import { expect, test } from 'vitest';
import { VersionedMap } from './versioned';

test('a map tells what changed since a version, as far back as it remembers', () => {
  const map = new VersionedMap([['a', 1]]);
  const start = map.version;
  expect(map.changesSince(start)).toEqual([]);
  map.set('b', 2);
  map.delete('a');
  const middle = map.version;
  map.set('b', 3);
  expect(map.changesSince(start)).toEqual(['b', 'a', 'b']);
  expect(map.changesSince(middle)).toEqual(['b']);

  // The list is cut to its newest 4096 keys on reaching 8192, so 5907 of 10,003 changes remain:
  // too few for `start`, enough for 4000.
  for (let i = 0; i < 10_000; i++) map.set(`n${i}`, i);
  expect(map.changesSince(start)).toBeNull();
  expect(map.changesSince(map.version - 4000)).toHaveLength(4000);

  const beforeClear = map.version;
  map.clear();
  expect(map.changesSince(beforeClear)).toBeNull();
  expect(map.changesSince(map.version)).toEqual([]);
});
