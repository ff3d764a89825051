/*
 * Checks how typed texts become metadata and how metadata from a file is filtered, with fixed
 * times wherever a whole new record is compared.
 */
import { expect, it } from 'vitest';
import { normalizeFileInfo, soundFileInfo } from './file-info';

it('parts keywords at commas, and authors only where one ends', () => {
  const values = { author: 'Miller, Anna; ACME, Inc.\n', keywords: 'a, b; c\n\n', title: ' Plan ' };
  expect(normalizeFileInfo(values, { created: 5 }, 9)).toEqual({
    title: 'Plan',
    author: ['Miller, Anna', 'ACME, Inc.'],
    keywords: ['a', 'b', 'c'],
    created: 5,
    modified: 9,
  });
});

it('stores addresses with their scheme, and nothing for what is unknown', () => {
  const url = (copyrightUrl: string) => normalizeFileInfo({ copyrightUrl }).copyrightUrl;
  expect([url('example.org/a'), url('HTTP://example.org')]).toEqual([
    'https://example.org/a',
    'HTTP://example.org',
  ]);
  // Without a previous record, the given time 1 becomes both times.
  expect(normalizeFileInfo({ copyrightStatus: 'unknown', rating: '' }, undefined, 1)).toEqual({
    created: 1,
    modified: 1,
  });
});

it('takes from a file only what can be such a record', () => {
  const sound = { title: 'Plan', author: ['A'], created: 1 };
  expect(soundFileInfo(sound)).toBe(sound);
  // Keywords must be a list and the rating a text, so `'a'` and `4` are dropped along with the
  // unknown key.
  expect(soundFileInfo({ ...sound, keywords: 'a', rating: 4, other: 'x' })).toEqual(sound);
  expect(soundFileInfo('Plan')).toBeUndefined();
});
