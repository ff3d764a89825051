/*
 * Checks the order of search results with one family for each quality of match.
 */
import { expect, test } from 'vitest';
import type { FontFamily } from '../../engines/type/fonts/catalog';
import { searchFamilies } from './search-families';

test('the program’s families come first, and better matches before others', () => {
  const family = (name: string, category: FontFamily['category'], source: FontFamily['source'] = 'bundled') =>
    ({ family: name, category, source, faces: [] }) satisfies FontFamily;
  const families = [
    family('Inter', 'sans-serif'),
    family('Lora', 'serif'),
    family('Mesansa', 'display'),
    family('Open Sans', 'sans-serif'),
    family('Sansation', 'display'),
    family('Sans Local', 'local', 'local'),
  ];
  // The query is trimmed and lowercased. The scores are 1, 2, 3, 4 for Inter by its category, and
  // 1 + 10 = 11 for the local family. Lora doesn't match, as serif lacks the query.
  expect(searchFamilies(families, ' Sans').map(each => each.family)).toEqual([
    'Sansation',
    'Open Sans',
    'Mesansa',
    'Inter',
    'Sans Local',
  ]);
});
