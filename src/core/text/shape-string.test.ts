import { expect, test } from 'vitest';
import type { OutlineFont, ShapingOptions } from '../../engines/type/fonts/outline-font';
import { shapeString } from './shape-string';

/** What a font is asked for of a string, on a page that draws the given pairs half an em closer. */
function askedFor(text: string, narrowPairs: readonly string[]): ShapingOptions {
  let asked: ShapingOptions | undefined;
  const font = {
    has: () => true,
    shape: (_: string, options: ShapingOptions) => {
      asked = options;
      return [];
    },
  } as Partial<OutlineFont> as OutlineFont;
  const kern = (before: string, after: string) => (narrowPairs.includes(before + after) ? -50 : 0);
  const string = { text, rtl: false, letterSpacing: 0, wordSpacing: 0, kern };
  shapeString(string, [{ font, letters: null }], () => 0);
  return asked!;
}

test('of two full-width signs that the page pulls together the one gives up the half that is empty', () => {
  const { narrowed } = askedFor('文（「字」）、『本』：“用”', ['（「', '」）', '）、', '、『']);
  expect(narrowed).toEqual([2, 4, 5, 7]);
});
