/*
 * Checks the round trip of styled words: `withMarks` numbers them in the text, a translated answer
 * moves or damages the marks, and `readMarks` turns them back into positions and looks.
 * `looksAfter` performs all these steps and lists the resulting ranges, so that most cases need
 * only an answer and the expected looks.
 */
import { expect, it } from 'vitest';
import { createText } from '../../core/document/create-node';
import type { TextNode } from '../../core/document/node';
import { styledRanges } from '../../engines/type/layout/styled-ranges';
import { withReplaced } from './replace-text-ranges';
import { readMarks, withMarks } from './styled-marks';

/** A large heading, and two paragraphs that begin with a bold word. */
const TEXT = 'Bread\nOpen daily from six\nNow with rye';
const NODE = createText(TEXT, 0, 0, {
  runs: [
    { len: 6, fontSize: 36 },
    { len: 4, fontWeight: 700 },
    { len: 16 },
    { len: 3, fontWeight: 700 },
    { len: 9 },
  ],
}) as TextNode;

/** The texts of each look, with what is special about it. */
function looksAfter(answer: string, node = NODE, { start, end } = { start: 0, end: node.text.length }) {
  // The numbers in the answer are places in this very list of looks, so the marks must be made
  // from the same node and range.
  const next = readMarks(answer, withMarks(node, { start, end }).looks);
  const after = { ...node, ...withReplaced(node, { start, end }, next, 'paragraphs') } as TextNode;
  return styledRanges(after).map(range => {
    const { fontSize, fontWeight } = range.style;
    const special = [fontSize === 36 && 'large', fontWeight === 700 && 'bold'].filter(Boolean).join();
    return `${special}:${after.text.slice(range.start, range.end)}`;
  });
}

it('words keep the look that they have in a text, wherever they stand in the answer', () => {
  // The heading has a single look, which is therefore its common one and gets no mark. In the
  // second paragraph 12 plain letters outnumber the 4 bold ones, so "Open" is marked. Numbers run
  // on across paragraphs.
  expect(withMarks(NODE, { start: 0, end: TEXT.length }).text).toBe(
    'Bread\n<1>Open</1> daily from six\n<2>Now</2> with rye',
  );
  expect(looksAfter('Brot\nTäglich ab sechs <1>offen</1>\n<2>Jetzt</2> mit Roggen')).toEqual([
    'large:Brot\n',
    ':Täglich ab sechs ',
    'bold:offen',
    ':\n',
    'bold:Jetzt',
    ': mit Roggen',
  ]);
});

// In the first case mark 1 is never closed, so its paragraph loses the bold word. Lines are read
// one by one, which is why mark 2 on the next line still works.
it.each([
  [
    'broken marks',
    'Brot\n<1>Offen ab sechs\n<2>Jetzt</2> mit',
    ['large:Brot\n', ':Offen ab sechs\n', 'bold:Jetzt', ': mit'],
  ],
  ['no marks', 'Brot\nOffen ab sechs\nJetzt mit', ['large:Brot\n', ':Offen ab sechs\nJetzt mit']],
  ['more paragraphs', 'Brot\nOffen\nJetzt\nmit', ['large:Brot\n', ':Offen\nJetzt\nmit']],
  ['fewer paragraphs', 'Brot\nOffen ab sechs', ['large:Brot\n', ':Offen ab sechs']],
  ['a single one', 'Brot, offen ab sechs', [':Brot, offen ab sechs']],
])('each paragraph looks like most of what it replaces: %s', (_, answer, looks) => {
  expect(looksAfter(answer)).toEqual(looks);
});

it('marks nothing within a word, and leaves alone texts that have marks of their own', () => {
  // The large "O" ends between two letters of a word, so it gets no mark.
  const initial = createText('Once upon', 0, 0, { runs: [{ len: 1, fontSize: 36 }, { len: 8 }] }) as TextNode;
  expect(withMarks(initial, { start: 0, end: 9 }).text).toBe('Once upon');
  const own = createText('Type <1> here', 0, 0, {
    runs: [{ len: 4, fontWeight: 700 }, { len: 9 }],
  }) as TextNode;
  // The text contains "<1>" itself, so no looks are collected and the answer's "<1>" stays as
  // plain text. The 7 other characters outnumber the 4 bold letters of "Type", so nothing is bold.
  expect(looksAfter('Schreib <1> hier', own)).toEqual([':Schreib <1> hier']);
});
