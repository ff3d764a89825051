import { expect, test } from 'vitest';
import type { ComputedStyle } from './computed-style';
import { shownLetters, withoutSymbolFont } from './symbol-font';

test.each([
  ['Symbol', 'Dm \uf061', 'Δμ α', 'Open Sans'],
  ["'cmsy10'", '\n\t0 ¡ · q', '\n\t′ − ≤ ∐', 'Open Sans'],
  ['cmsy10, Lato', 'A', 'A', ' Lato'],
  ['Symbola', 'ab', 'ab', 'Symbola'],
])('a text in %s shows other signs than it says: %s is %s', (family, text, shown, others) => {
  expect(shownLetters(text, { 'font-family': family } as ComputedStyle)).toBe(shown);
  expect(withoutSymbolFont(family)).toBe(others);
});
