import bidiFactory from 'bidi-js';
import { expect, test } from 'vitest';
import { runsFromRight } from '../../../engines/type/layout/bidi-levels';
import { inReadingOrder } from './reading-order';

const bidi = bidiFactory();

/** Returns a line as files store it. Each letter is one unit wide, with a gap of one unit between letters. */
function asItStands(text: string) {
  const levels = bidi.getEmbeddingLevels(text, runsFromRight(text) ? 'rtl' : 'ltr');
  return Array.from(bidi.getReorderedString(text, levels), (letter, i) => ({
    text: letter,
    from: 2 * i,
    to: 2 * i + 1,
  }));
}

test.each([
  ['left alone', 'plain 12'],
  ['turned round', 'שלום עולם'],
  ['turned round but for numbers', 'שלום 12.5 עולם'],
  ['turned round within others', 'See שלום עולם, there 7'],
  ['around others', 'השם Tessary שלום 2'],
  ['with the last words of another kind', 'العربية abc'],
])('letters that stand from right to left are read in their order: %s', (_, text) => {
  const letters = inReadingOrder(asItStands(text));
  expect(letters.map(letter => letter.text).join('')).toBe(text);
  // All widths and gaps are the same as before.
  expect(letters.map(({ from }) => from)).toEqual(letters.map((_, i) => 2 * i));
});

test('a mark that nobody sees keeps the side at which a line begins', () => {
  const line = Array.from('שלום abc', (text, i) => ({ text, from: i, to: i + 1 }));
  expect(
    inReadingOrder(line)
      .map(({ text }) => text)
      .join(''),
  ).toBe('\u200fabc םולש');
});
