/*
 * Checks the history against a small storage kept in a map: the limits on entries and stored
 * length, the tolerant reading of stored data, and the wording of ages.
 */
import { expect, it } from 'vitest';
import { GENERATION_HISTORY_KEY, GenerationHistory, historyAge } from './generation-history';

function storage(text?: string) {
  const values = new Map(text === undefined ? [] : [[GENERATION_HISTORY_KEY, text]]);
  return {
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, value: string) => void values.set(key, value),
    get entries() {
      return JSON.parse(values.get(GENERATION_HISTORY_KEY)!) as { prompt: string }[];
    },
  };
}

it('keeps the newest, and leaves out only what is too large to be stored', () => {
  const store = storage();
  const history = new GenerationHistory(store);
  const add = (prompt: string, text: string) =>
    history.add({ kind: 'text', prompt, settings: {}, items: [{ text }] });
  // Adds 41 entries, so the limit of 40 drops the prompt '0' and leaves '40' first and '1' last.
  for (let i = 0; i <= 40; i++) add(`${i}`, 'a');
  expect([history.entries.length, history.entries[0].prompt, history.entries[39].prompt]).toEqual([
    40,
    '40',
    '1',
  ]);
  // Too long to store but still kept in memory, where it pushes out '1'. The stored list skips it
  // and holds the other 39.
  add('large', 'x'.repeat(3_000_000));
  expect([history.entries[0].prompt, store.entries.length, store.entries[0].prompt]).toEqual([
    'large',
    39,
    '40',
  ]);
  // Each entry is slightly over a million characters as JSON, so a third would pass the limit of
  // three million. Storing stops there, which also leaves out the short older entries.
  for (let i = 0; i < 4; i++) add(`half ${i}`, 'x'.repeat(1e6));
  expect(store.entries.map(({ prompt }) => prompt)).toEqual(['half 3', 'half 2']);
});

it('reads what it can, and removes items', () => {
  const sound = { id: 'a', kind: 'recolor', items: [{ name: 'A' }, { name: 'B' }] };
  // Only the first entry is accepted. The others have an unknown kind, no list of items, or are
  // not objects.
  const store = storage(
    JSON.stringify([sound, { id: 'b', kind: 'mockup', items: [] }, { id: 'c', kind: 'text' }, null]),
  );
  const history = new GenerationHistory(store);
  expect(history.entries).toEqual([sound]);
  expect([history.removeItem('a', 2), history.removeItem('a', 0), history.get('a')!.items]).toEqual([
    false,
    true,
    [{ name: 'B' }],
  ]);
  expect([history.removeItem('a', 0), history.entries]).toEqual([true, []]);
  expect(new GenerationHistory(storage('{nonsense')).entries).toEqual([]);
});

it('tells ages', () => {
  const ago = (seconds: number) => historyAge(0, seconds * 1000);
  // 90 seconds are 1.5 minutes, which rounds up to 2.
  expect([ago(44), ago(90), ago(23 * 3600)]).toEqual(['just now', '2 min ago', '23 h ago']);
  expect(ago(30 * 3600)).toBe(new Date(0).toLocaleDateString());
});
