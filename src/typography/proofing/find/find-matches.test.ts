import { expect, test } from 'vitest';
import { expandCaretCodes, findMatches, withCaretCodes } from './find-matches';

test('codes stand for characters that a field can’t hold', () => {
  expect(expandCaretCodes('a^tb^p^^t^x^')).toBe('a\tb\n^t^x^');
  const text = 'one^p\n\ttwo\u2028';
  expect(expandCaretCodes(withCaretCodes(text))).toBe(text);
});

test.each([
  ['cat', 'cat Cats cat_1 (cat) CAT.', { wholeWord: true }, [0, 16, 21]],
  ['cat', 'cat Cats (cat)', { matchCase: true }, [0, 10]],
  ['É.', 'é. éa É.', {}, [0, 6]],
  ['aa', 'aaaa', {}, [0, 2]],
  ['$1 [x]', 'pay $1 [x]', {}, [4]],
  ['', 'anything', {}, []],
])('%s in %s', (wanted, text, options, starts) => {
  const found = findMatches(text, wanted, { matchCase: false, wholeWord: false, ...options });
  expect(found.map(({ start }) => start)).toEqual(starts);
});
