import { expect, test } from 'vitest';
import type { OutlineFont, ShapingOptions } from '../../engines/type/fonts/outline-font';
import { shapeString } from './shape-string';

/**
 * Returns the options passed to a font for a string, on a page that draws the given pairs half an em closer.
 */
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

test('spaced-out words of joined letters keep their brackets, as browsers draw them', () => {
  const glyphs = [{ id: 1, x: 0, y: 0 }];
  const font = {
    has: () => true,
    shape: (_: string, { start, end }: ShapingOptions) =>
      Array.from({ length: end - start }, (_, i) => ({
        start: end - 1 - i,
        end: end - i,
        glyphs,
        advance: 1,
      })),
    outline: () => [],
  } as Partial<OutlineFont> as OutlineFont;
  const places = (text: string) =>
    shapeString(
      { text, rtl: true, letterSpacing: 0.5, wordSpacing: 0 },
      [{ font, letters: null }],
      () => 0,
    ).map(({ x }) => x);
  expect(places('א (ב)')).toEqual([0, 1.5, 3, 4.5, 6]);
  expect(places('ا (ب)')).toEqual([0, 1, 2, 3, 4.5]);
});
