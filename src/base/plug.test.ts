import { expect, test, vi } from 'vitest';
import { loadOnce } from './load-once';
import { lateHook, plug, wrap } from './plug';

test('a hook is taken out of a list or set without touching the others', () => {
  const list = ['a'];
  const set = new Set(['a']);
  const undos = [plug(list, 'b'), plug(list, 'c'), plug(set, 'b')];
  expect([list, [...set]]).toEqual([
    ['a', 'b', 'c'],
    ['a', 'b'],
  ]);
  for (const undo of [...undos, ...undos]) undo();
  expect([list, [...set]]).toEqual([['a'], ['a']]);
});

test('a hook that comes later has all its members, and none before', () => {
  const hook = {
    paste: (text: string) => `${text} pasted`,
    copy(text: string) {
      return this.paste(`${text} copied`);
    },
  };
  let arrived: typeof hook | undefined;
  const late = lateHook(() => arrived);
  expect(late.copy?.('art')).toBeUndefined();
  arrived = hook;
  expect(late.copy?.('art')).toBe('art copied pasted');
});

class Greeter {
  readonly name = 'Ada';
  greet(word: string): string {
    return `${word} ${this.name}`;
  }
}

test('wrapped members come apart in any order', () => {
  const greeter = new Greeter();
  const loud = wrap(greeter, 'greet', greet => word => greet(word).toUpperCase());
  const polite = wrap(greeter, 'greet', greet => word => `${greet(word)}, please`);
  expect(greeter.greet('Sit')).toBe('SIT ADA, please');
  loud();
  expect(greeter.greet('Sit')).toBe('Sit Ada, please');
  const long = wrap(greeter, 'greet', greet => word => `${greet(word)}!`);
  polite();
  polite();
  expect(greeter.greet('Sit')).toBe('Sit Ada!');
  long();
  expect(greeter.greet('Sit')).toBe('Sit Ada');
});

test('a member that nobody has set yet is wrapped, too', () => {
  const hooks: { paint?: (parts: string[]) => string[] } = {};
  const undo = wrap(hooks, 'paint', earlier => parts => [...(earlier?.(parts) ?? parts), 'frame']);
  expect(hooks.paint?.(['art'])).toEqual(['art', 'frame']);
  undo();
  expect(hooks.paint).toBeUndefined();
});

test('what is loaded on first use is fetched once, and again after a failure', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  let tries = 0;
  const late = loadOnce(async () => {
    if (++tries === 1) throw new Error('offline');
    return tries;
  });
  await expect(late()).rejects.toThrow('could not be loaded');
  expect(late.value).toBeUndefined();
  expect(await Promise.all([late(), late()])).toEqual([2, 2]);
  expect(late.value).toBe(2);
});
