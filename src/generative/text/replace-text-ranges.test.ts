/*
 * Checks which font size each paragraph has after the whole text is replaced by one with as many,
 * more or fewer paragraphs.
 */
import { expect, it } from 'vitest';
import { createText } from '../../core/document/create-node';
import type { TextNode } from '../../core/document/node';
import { styledRanges } from '../../engines/type/layout/styled-ranges';
import { withReplaced } from './replace-text-ranges';

/** A large heading, and two paragraphs that each start with a bold word. */
const TEXT = 'Bread\nOpen daily from six\nNow with rye';
/**
 * The lengths must add up to the 38 characters of `TEXT`; each line break belongs to the run
 * before it.
 */
const NODE = createText(TEXT, 0, 0, {
  runs: [
    { len: 6, fontSize: 36 },
    { len: 4, fontWeight: 700 },
    { len: 16 },
    { len: 3, fontWeight: 700 },
    { len: 9 },
  ],
}) as TextNode;

// In the last case one paragraph replaces all three: 19 plain letters outnumber 7 bold and 5 large
// ones, so size 12 is expected.
it.each([
  ['as many', 'Brot\nOffen ab sechs\nJetzt mit', ['36:Brot\n', '12:Offen ab sechs\nJetzt mit']],
  ['more', 'Brot\nOffen\nJetzt\nmit', ['36:Brot\n', '12:Offen\nJetzt\nmit']],
  ['fewer', 'Brot\nOffen ab sechs', ['36:Brot\n', '12:Offen ab sechs']],
  ['a single one', 'Brot, offen ab sechs', ['12:Brot, offen ab sechs']],
])('each paragraph looks like most of what it replaces: %s', (_, next, looks) => {
  const patch = withReplaced(NODE, { start: 0, end: TEXT.length }, next, 'paragraphs');
  const after = { ...NODE, ...patch } as TextNode;
  const look = ({ start, end, style }: ReturnType<typeof styledRanges>[number]) =>
    `${style.fontSize}:${after.text.slice(start, end)}`;
  expect(styledRanges(after).map(look)).toEqual(looks);
});
