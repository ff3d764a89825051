import { expect, test } from 'vitest';
import { createText } from '../../../core/document/create-node';
import { CHAR_DEFAULTS } from '../../../core/document/node-defaults';
import { styleAt } from '../../../engines/type/layout/styled-ranges';
import {
  findSmartPunctuation,
  PUNCTUATION_KINDS,
  type PunctuationOptions,
  smartPunctuationPatch,
} from './smart-punctuation';

const ALL = Object.fromEntries(PUNCTUATION_KINDS.map(kind => [kind, true])) as PunctuationOptions;

const shown = (text: string): string =>
  findSmartPunctuation(text, ALL).reduceRight(
    (result, { start, end, insert }) =>
      insert === null ? result : result.slice(0, start) + insert + result.slice(end),
    text,
  );

test.each([
  ['Wait... no.... a--b c---d e----f', 'Wait… no.... a–b c—d e----f'],
  ['1/2 3/16 1/0 1/2/3 2.5/3 12345/6 and 7/8.', '½ 3/16 1/0 1/2/3 2.5/3 12345/6 and ⅞.'],
  ['"Go," he said. "(No!)  "" a  b', '“Go,” he said. “(No!) “” a  b'],
  ["the '90s, rock 'n' roll, don't, 'tis 'a'", 'the ’90s, rock ‘n’ roll, don’t, ‘tis ‘a’'],
  ['office flag off fit', 'oﬃce ﬂag oﬀ ﬁt'],
])('%s', (typed, set) => {
  expect(shown(typed)).toBe(set);
});

test('what is replaced keeps its look, fractions without a character are set as such, and a range ends where it ends', () => {
  const node = createText('a "b" 3/16 "c"', 0, 0, {
    char: { ...CHAR_DEFAULTS },
    runs: [{ len: 2 }, { len: 1, fontWeight: 700 }, { len: 11 }],
  });
  const { patch, counts } = smartPunctuationPatch(node, ALL, 0, 10);
  const changed = { ...node, ...patch };
  expect([changed.text, counts]).toEqual(['a “b” 3/16 "c"', { quotes: 2, fractions: 1 }]);
  expect([1, 2, 3].map(at => styleAt(changed, at).fontWeight)).toEqual([400, 700, 400]);
  expect([5, 6, 9, 10].map(at => styleAt(changed, at).fractions)).toEqual([false, true, true, false]);
  const { moved } = smartPunctuationPatch({ ...node, text: 'a--b... c' }, ALL);
  expect([0, 1, 2, 3, 4, 7, 9].map(moved)).toEqual([0, 1, 2, 2, 3, 4, 6]);
  expect(smartPunctuationPatch(node, { ...ALL, quotes: false, fractions: false }).patch).toBeNull();
});
