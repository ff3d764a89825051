import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, it } from 'vitest';
import { noteWritten, placesAfterEdit } from './letter-places';
import type { NodePatch } from './node';

it('knows which of two equal letters is new, and keeps no earlier version of a text in memory', async () => {
  setFlagsFromString('--expose-gc');
  const collectGarbage = runInNewContext('gc') as () => void;
  const versions: WeakRef<NodePatch>[] = [];
  const type = (old: NodePatch): NodePatch => {
    const now = { text: `a${old.text}` };
    noteWritten(old, now, { start: 0, end: 0 });
    expect(placesAfterEdit(old, now)[0]).toBe(1);
    versions.push(new WeakRef(old));
    return now;
  };
  let shown: NodePatch = { text: 'a' };
  for (let i = 0; i < 3; i++) shown = type(shown);
  // Weak references keep their targets until the current task ends.
  await new Promise(resolve => setTimeout(resolve));
  collectGarbage();
  expect(versions.map(version => version.deref())).toEqual([undefined, undefined, undefined]);
  expect(shown.text).toBe('aaaa');
});
