import { describe, expect, it } from 'vitest';
import { createText } from '../../../core/document/create-node';
import type { TextNode } from '../../../core/document/node';
import type { Paint } from '../../../core/document/paint-types';
import type { TextRun } from '../../../core/document/text-types';
import {
  paraAttrsAt,
  paragraphIndexAt,
  paraStyleOverRange,
  replacedRange,
  styleParaRange,
  touchedParagraphs,
} from './paragraphs';
import { applyStyleToText, replaceText, restyleText, styleCharRange, type TextPatch } from './restyle-text';
import { styleAt, styledRanges, styleOverRange } from './styled-ranges';
import { convertCase, wordEndAfter, wordRangeAt, wordStartBefore } from './words';

const red: Paint = { type: 'solid', color: '#ff0000' };
const text = (content: string, extra: Partial<TextNode> = {}) => createText(content, 0, 0, extra);
const runsOf = (node: TextNode) => styledRanges(node).map(r => `${r.start}-${r.end} ${r.style.fontWeight}`);

describe('runs', () => {
  it('cover exactly the text, whatever is stored', () => {
    const bold = { fontWeight: 700 };
    expect(runsOf(text('abcd', { runs: [{ len: 2, ...bold }] }))).toEqual(['0-2 700', '2-4 400']);
    expect(runsOf(text('abcd', { runs: [{ len: 0 }, { len: -1 }, { len: 9, ...bold }] }))).toEqual([
      '0-4 700',
    ]);
    expect(runsOf(text('', { runs: [{ len: 3, ...bold }] }))).toEqual(['0-0 700']);
  });

  it('hold only what differs, and equal neighbors join', () => {
    const node = text('abcdef');
    const first = styleCharRange(node, 1, 3, { fontWeight: 700 });
    expect(first).toEqual([{ len: 1 }, { len: 2, fontWeight: 700 }, { len: 3 }]);
    const both = styleCharRange({ ...node, runs: first }, 3, 99, { fontWeight: 700 });
    expect(both).toEqual([{ len: 1 }, { len: 5, fontWeight: 700 }]);
    expect(styleCharRange({ ...node, runs: both }, 0, 6, { fontWeight: undefined })).toBeUndefined();
  });

  it('a style for the whole object wins over its runs', () => {
    const node = text('ab', { runs: [{ len: 1, fontWeight: 700, fill: red }, { len: 1 }] });
    const patch = applyStyleToText(node, { fontWeight: 500 });
    expect([patch.char?.fontWeight, patch.runs]).toEqual([500, [{ len: 1, fill: red }, { len: 1 }]]);
  });

  it('show where a range differs; an empty range is the caret before it', () => {
    const node = text('abc', { runs: [{ len: 1, fontWeight: 700 }, { len: 2 }] });
    expect([styleOverRange(node, 0, 3).fontWeight, styleOverRange(node, 1, 1).fontWeight]).toEqual([
      'mixed',
      700,
    ]);
    expect(styleAt(node, 99).fontWeight).toBe(400);
    const heading = text('ab\nc', { runs: [{ len: 2, fontWeight: 700 }, { len: 2 }] });
    const marked = [3, 4].map(end => styleOverRange(heading, 0, end).fontWeight);
    expect(marked).toEqual([700, 'mixed']);
  });
});

describe('typing and deleting', () => {
  const runs: TextRun[] = [{ len: 2, fontWeight: 700, altGlyph: 9 }, { len: 2 }];

  it('new letters after a space that fills a line are as close as those of the word before it', () => {
    const node = text('in to', { runs: [{ len: 2 }, { len: 1, tracking: 500 }, { len: 2 }] });
    expect(replaceText(node, 3, 3, 'on').runs).toEqual([{ len: 2 }, { len: 1, tracking: 500 }, { len: 4 }]);
    expect(styleOverRange(node, 3, 3).tracking).toBe(0);
    const indented = text(' a', { runs: [{ len: 1, tracking: 500 }, { len: 1 }] });
    expect(replaceText(indented, 1, 1, 'b').runs).toEqual([{ len: 1, tracking: 500 }, { len: 2 }]);
  });

  it('new characters look like the one before them, without its alternate glyph', () => {
    expect(replaceText(text('abcd', { runs }), 2, 2, 'xy').runs).toEqual([
      { len: 2, fontWeight: 700, altGlyph: 9 },
      { len: 2, fontWeight: 700 },
      { len: 2 },
    ]);
    expect(replaceText(text('abcd', { runs }), 2, 4, 'x', { fill: red }).runs?.[1]).toEqual({
      len: 1,
      fill: red,
    });
  });

  it('an emptied object keeps the look of what was deleted', () => {
    const patch = replaceText(text('abcd', { runs: [{ len: 4, fill: red }] }), 0, 4);
    expect(patch).toMatchObject({ text: '', fill: red, runs: undefined, paras: undefined });
  });

  it('joined paragraphs take after the first, new ones after the one they began in', () => {
    const node = text('ab\ncd\nef', { paras: [{ align: 'center' }, { align: 'right' }, null] });
    expect(replaceText(node, 2, 3).paras).toEqual([{ align: 'center' }, null]);
    expect(replaceText(node, 0, 3, 'x\n').paras).toEqual(node.paras);
    expect(replaceText(node, 1, 4, 'x\ny').paras).toEqual(node.paras);
    expect(replaceText(node, 1, 1, '\n\n').paras?.map(p => p?.align)).toEqual([
      'center',
      'center',
      'center',
      'right',
      undefined,
    ]);
  });
});

describe('paragraphs', () => {
  it('a line feed belongs to the paragraph that it ends', () => {
    expect([0, 1, 2, 3].map(offset => paragraphIndexAt('a\nb\n', offset))).toEqual([0, 0, 1, 1]);
    expect(paragraphIndexAt('a\nb\n', 4)).toBe(2);
  });

  it('restyling all of them changes the object, restyling some only those', () => {
    const node = text('a\nb', { paras: [null, { align: 'right', indentLeft: 5 }] });
    const all = styleParaRange(node, 0, 1, { align: 'center' });
    expect([all.para?.align, all.paras]).toEqual(['center', [null, { indentLeft: 5 }]]);
    expect(styleParaRange(node, 0, 0, { align: 'right' })).toEqual({
      paras: [{ align: 'right' }, { align: 'right', indentLeft: 5 }],
    });
    expect([paraAttrsAt(node, 1).align, paraStyleOverRange(node, 0, 1).align]).toEqual(['right', 'mixed']);
  });
});

describe('words', () => {
  it.each([
    ['upper', 'straße', 'STRAßE'],
    ['upper', 'Μουσείο, ταΐζω', 'ΜΟΥΣΕΙΟ, ΤΑΪΖΩ'],
    ['title', "don't STOP 2nd", "Don't Stop 2nd"],
    ['sentence', 'one. tWO', 'One. Two'],
    ['title', 'άνω', 'Άνω'],
    ['other', 'aB', 'aB'],
  ])('%s case of %s', (mode, from, to) => expect(convertCase(from, mode)).toBe(to));

  it('double clicks take words, compounds and gaps', () => {
    const at = (content: string, offset: number) => {
      const { start, end } = wordRangeAt(content, offset);
      return content.slice(start, end);
    };
    expect([at('a well-known b', 5), at('ab  cd', 3), at('ab', 2), at('a  \n b', 2), at('(a)', 0)]).toEqual([
      'well-known',
      '  ',
      'ab',
      '  ',
      '(',
    ]);
  });

  it('word-wise steps never stop inside an emoji', () => {
    const content = 'ab 👩‍👧 cd';
    expect([wordStartBefore(content, 8), wordEndAfter(content, 2), wordStartBefore(content, 2)]).toEqual([
      3, 8, 0,
    ]);
  });
});

it('a headline goes on on the next line, though only its letters were enlarged', () => {
  const node = text('Head\nBody', { runs: [{ len: 4, fontSize: 42 }, { len: 5 }] });
  const broken = { ...node, ...replaceText(node, 4, 4, '\n') };
  expect(replaceText(broken, 5, 5, 'X')).toMatchObject({
    text: 'Head\nX\nBody',
    runs: [{ len: 7 }, { len: 4 }],
  });
});

it('an emptied headline goes on as it was, though only its letters were enlarged', () => {
  const node = text('Head\nBody', { runs: [{ len: 4, fontSize: 42 }, { len: 5 }] });
  const emptied = { ...node, ...replaceText(node, 0, 4) };
  expect(replaceText(emptied, 0, 0, 'New')).toMatchObject({
    text: 'New\nBody',
    runs: [{ len: 4, fontSize: 42 }, { len: 4 }],
  });
  expect(replaceText(emptied, 0, 1)).toMatchObject({ text: 'Body', runs: undefined });
});

it('what is typed or left at the beginning of a paragraph looks like that paragraph', () => {
  const heading = {
    runs: [{ len: 5, fontSize: 42 }, { len: 4 }],
    paras: [{ align: 'center' as const }, null],
  };
  const node = createText('Head\nBody', 0, 0, heading);
  const after = (patch: TextPatch) => {
    const now = { ...node, ...patch } as TextNode;
    return [styledRanges(now).map(({ end, style }) => `${end} ${style.fontSize}`), paraAttrsAt(now, 0).align];
  };
  expect(after(replaceText(node, 5, 5, 'X'))).toEqual([['5 42', '10 12'], 'center']);
  expect(after(replaceText(node, 0, 4, 'A'))).toEqual([['2 42', '6 12'], 'center']);
  expect(after(replaceText(node, 0, 5))).toEqual([['4 12'], 'left']);
  expect(after(restyleText(node, ({ fontSize }) => ({ fontSize: fontSize + 1 })))[0]).toEqual([
    '5 43',
    '9 13',
  ]);
  expect([
    touchedParagraphs(node, { start: 0, end: 5 }),
    replacedRange(node.text, { start: 0, end: 5 }, 'A'),
  ]).toEqual([[0, 0], { start: 0, end: 4 }]);
});
