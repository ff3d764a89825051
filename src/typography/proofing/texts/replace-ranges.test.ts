import { expect, test } from 'vitest';
import { createText } from '../../../core/document/create-node';
import type { TextNode } from '../../../core/document/node';
import { replaceText } from '../../../engines/type/layout/restyle-text';
import { type RangeReplacement, replaceRanges } from './replace-ranges';

const runs = [{ len: 2 }, { len: 3, fontSize: 20 }, { len: 4, fontWeight: 700 }];
const paras = [null, { align: 'right' }, null] as TextNode['paras'];

test.each<[string, Partial<TextNode>, RangeReplacement[]]>([
  [
    'plain text',
    {},
    [
      { start: 0, end: 1, insert: '' },
      { start: 8, end: 9, insert: 'XYZ' },
    ],
  ],
  [
    'at and across the ends of runs',
    { runs },
    [
      { start: 1, end: 3, insert: 'X' },
      { start: 5, end: 6, insert: 'YZ' },
    ],
  ],
  [
    'side by side, with a look',
    { runs },
    [
      { start: 0, end: 2, insert: 'X', overrides: { fontSize: 9 } },
      { start: 2, end: 5, insert: 'Y' },
    ],
  ],
  [
    'paragraphs come and go',
    { runs, paras },
    [
      { start: 2, end: 4, insert: 'X' },
      { start: 7, end: 8, insert: '\n\n' },
    ],
  ],
  ['nothing is left', { runs }, [{ start: 0, end: 9, insert: '' }]],
])('many replacements do what they do one after the other: %s', (_, extra, replacements) => {
  const node = createText('abc\ndef\ng', 0, 0, extra);
  let expected: TextNode = node;
  for (const { start, end, insert, overrides } of replacements.toReversed())
    expected = { ...expected, ...replaceText(expected, start, end, insert, overrides) };
  expect({ ...node, ...replaceRanges(node, replacements) }).toEqual(expected);
});
