import { expect, it, test } from 'vitest';
import { createText } from '../../../core/document/create-node';
import type { TextNode } from '../../../core/document/node';
import { rewordText } from './reword-text';
import { effectiveRuns } from './styled-ranges';

/** What stands between `<` and `>` is bold. */
function marked(words: string): TextNode {
  const parts = words.split(/[<>]/);
  const runs = parts.map(({ length: len }, i) => (i % 2 ? { len, fontWeight: 700 } : { len }));
  return { ...createText(parts.join(''), 0, 0), runs: parts.length > 1 ? runs : undefined };
}

function marksOf(node: TextNode): string {
  let at = 0;
  const parts = effectiveRuns(node).map(({ len, fontWeight }) => {
    const part = node.text.slice(at, (at += len));
    return fontWeight ? `<${part}>` : part;
  });
  return parts.join('');
}

test.each([
  // Words that stay, and others in their places
  ['Dear <Anna>, welcome to Bern!', 'Dear <Li Ben>, welcome to Zug!'],
  ['The course <Maps> on 12 June', 'The course <Rivers and Lakes> on 3 July'],
  ['<Anna Berg>, Guide', '<Karl-Heinz Ott>, Head of Archive'],
  // Words, and numbers
  ['Soup <9.50>', 'Pumpkin soup with ginger <10.50>'],
  ['<Merlot> 2019, Bern', '<Pinot Noir> 2021, Zug'],
  ['<8 pm> Concert', '<11 am> Talk'],
  ['Lasagne <♥> 1,3', 'Fish cakes, peas 1,4'],
  ['Na<+> enters the cell', 'K<+> leaves the cell slowly'],
  ['<田中>様、ようこそ', '<佐藤>様、ようこそ'],
  // Letters and digits
  ['<O>nce upon a time', '<T>here was a king'],
  ['9,<99> €', '1.299,<00> €'],
  ['£9<99>', '£14<50>'],
  ['9,<99>', '12'],
  // Lines from the nearer end, and columns
  ['<Anna Berg>\nMuseum\nLake Road 5\n<3000 Bern>', '<Li Wong>\nRiver Road 7\n<8000 Zürich>'],
  ['Item\t5\nItem\t6\n<Total\t11>', 'Item\t5\nOther\t6\nThing\t7\n<Total\t18>'],
  [
    '1\t<Anna Berg>\tGreens\n2\t<Ida Lee>\tLabour',
    '1\t<Eve>\tNone\n2\t<Jo van Ek>\tFree List\n3\t<Li>\tGreens',
  ],
  ['1\t2\t3\t4\t5\t6\t<7>\n8\t9\t10\t11\t12\t13\t<14>', '\t\t1\t2\t3\t4\t<5>\n6\t7\t8\t9\t10\t11\t<12>'],
])('%j looks like %j', (design, expected) => {
  // Many addresses are one paragraph.
  for (const lineEnd of ['\n', '\u2028']) {
    const [node, now] = [design, expected].map(words => words.replaceAll('\n', lineEnd));
    const filled = { ...marked(node), ...rewordText(marked(node), marked(now).text) };
    expect(marksOf(filled)).toBe(now);
  }
});

it('paragraphs look like those in their places', () => {
  const paras = [{ align: 'center' }, null, { align: 'right' }];
  const node = { ...createText('Team\nAnna\nBern', 0, 0), paras } as TextNode;
  expect(rewordText(node, 'Team\nBen\nIda\nZug').paras).toEqual([paras[0], null, null, paras[2]]);
});

it('a range looks like what it replaces, and the rest stays as it is', () => {
  const paras = [{ align: 'center' }, null, { align: 'right' }, null];
  const node = { ...marked('<Brot>\nOffen <ab sechs>\n<Jetzt> mit Roggen\nBern'), paras } as TextNode;
  const range = { start: 5, end: node.text.indexOf(' Roggen') };
  const now = { ...node, ...rewordText(node, 'Open from six\nNow with', range) };
  expect(marksOf(now)).toBe('<Brot>\nOpen <from six>\n<Now> with Roggen\nBern');
  expect(now.paras).toEqual(paras);
  const { paras: more } = rewordText(node, 'Open\nfrom six\nNow with', range);
  expect(more).toEqual([paras[0], null, paras[2], paras[2], null]);
});

it('a glyph that was chosen for a letter goes to no other one, and none is parted', () => {
  const runs = [{ len: 1, altGlyph: 'A.swash', fontSize: 60 }, { len: 3 }];
  const node = { ...createText('Anna', 0, 0), runs } as unknown as TextNode;
  expect(rewordText(node, 'Ada').runs).toEqual([runs[0], { len: 2 }]);
  expect(rewordText(node, '👩🏽‍🌾').runs).toEqual([{ len: 7, fontSize: 60 }]);
});

it('long paragraphs look like their design to the end', () => {
  const node = marked('sugar, <MILK>, salt. '.repeat(400));
  const expected = 'Zucker, <MILCH>, Salz. '.repeat(400);
  expect(marksOf({ ...node, ...rewordText(node, marked(expected).text) })).toBe(expected);
});
