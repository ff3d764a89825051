/*
 * Checks which figure styles are offered for a set of font features, and how toggling stylistic
 * sets changes the stored list.
 */
import { expect, test } from 'vitest';
import { FIGURE_OPTIONS, supportsFigureStyle, withStylisticSet } from './opentype-choices';

// With `lnum` but no `onum`, the plain figures count as oldstyle, so the second font has both
// tabular styles. Expected names are in the order of `FIGURE_OPTIONS`.
test.each([
  ['', 'default proportional-lining'],
  ['tnum lnum', 'default tabular-lining tabular-oldstyle'],
  ['pnum onum', 'default proportional-lining proportional-oldstyle'],
  ['tnum pnum lnum onum', FIGURE_OPTIONS.map(({ value }) => value).join(' ')],
])('a font with the features "%s" can set the figures %s', (features, figures) => {
  const tags = new Set(features.split(' '));
  const supported = FIGURE_OPTIONS.filter(({ value }) => supportsFigureStyle(tags, value));
  expect(supported.map(({ value }) => value).join(' ')).toBe(figures);
});

test('stylistic sets are kept in order, and none as nothing', () => {
  expect(withStylisticSet(withStylisticSet(null, 3), 1)).toEqual([1, 3]);
  expect(withStylisticSet([3], 3)).toBeNull();
});
