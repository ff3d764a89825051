/*
 * Checks line breaking, placement, frames and threads through `layoutText`, with letter widths
 * simple enough to work out each expected position by hand. `frame` builds the node, and the tests
 * read lines, extras and overflow from the result. Threads and text wrap come from
 * `TextEngineHooks`, which all tests share, so a test sets them before its first layout and they
 * are cleared after it.
 */
import { afterEach, describe, expect, it } from 'vitest';
import { createText } from '../../../core/document/create-node';
import type { TextNode } from '../../../core/document/node';
import { CHAR_DEFAULTS, PARA_DEFAULTS } from '../../../core/document/node-defaults';
import type { AreaOptions, CharAttrs, ParaAttrs } from '../../../core/document/text-types';
import { ellipseAnchors } from '../../../core/geometry/shapes';
import { charIndexAtPoint } from './caret';
import { resetTextCaches, TextEngineHooks } from './hooks';
import { subtractWrap } from './intervals';
import { layoutText, storyEditLayout } from './layout';
import { replaceText, styleCharRange } from './restyle-text';

/**
 * What a test changes from the defaults. `extra` is applied last and replaces whole fields, while
 * `char` and `para` are merged into theirs.
 */
interface Setting {
  char?: Partial<CharAttrs>;
  para?: Partial<ParaAttrs>;
  area?: AreaOptions;
  width?: number;
  height?: number;
  extra?: Partial<TextNode>;
}

/** A frame at (0, 0) in 10-point type: most letters are 5.5 wide, i and l 2.8, a space 2.7. */
function frame(text: string, { char, para, area, width = 100, height = 100, extra }: Setting = {}) {
  return createText(text, 0, 0, {
    kind: 'area',
    width,
    height,
    areaOptions: area,
    char: { ...CHAR_DEFAULTS, fontSize: 10, ...char },
    para: { ...PARA_DEFAULTS, ...para },
    ...extra,
  });
}

const linesOf = (node: TextNode) => layoutText(node).lines.map(line => line.text);

// Hooks and caches outlive a test, so a leftover story or wrap would change the layouts of the
// next one.
afterEach(() => {
  TextEngineHooks.story = null;
  TextEngineHooks.wraps = null;
  resetTextCaches();
});

describe('breaking lines', () => {
  // Each case must give the same lines with the default composer and with `every`. In the first,
  // two words and their space take 46.7 of 50, and a third word would make 71.4.
  it.each([
    ['fills lines word by word', 'aaaa bbbb cccc', {}, 50, ['aaaa bbbb ', 'cccc']],
    ['keeps spaces on the line they end', 'aaaa    bbbb', {}, 24, ['aaaa    ', 'bbbb']],
    ['parts a word wider than the frame', 'aaaaaaa', {}, 24, ['aaaa', 'aaa']],
    ['breaks after slashes', 'a//bb/ccc', {}, 42, ['a//bb/', 'ccc']],
    ['ends a line at a forced break', 'a\u2028b', {}, 50, ['a\u2028', 'b']],
    ['breaks after hyphens', 'aaaa-bbbb', {}, 30, ['aaaa-', 'bbbb']],
    ['breaks at em spaces', 'aaaa\u2003bbbb', {}, 35, ['aaaa\u2003', 'bbbb']],
    ['keeps numbers with their units', 'ab 3\u00a0mm', {}, 40, ['ab ', '3\u00a0mm']],
    ['keeps a minus with its number', 'aaa -9', {}, 27, ['aaa ', '-9']],
    ['starts no line with the space after a dash', 'aaa — bbb', {}, 26.5, ['aaa — ', 'bbb']],
    [
      'breaks between a full stop and a quote',
      '\u6587\u3002\u300c\u6587',
      {},
      12,
      ['\u6587\u3002', '\u300c\u6587'],
    ],
    ['breaks between ideographs', '日本語文', {}, 12, ['日本', '語文']],
    ['never parts an emoji of several units', 'a👩‍👧👍🏽', {}, 12, ['a👩‍👧', '👍🏽']],
    ['shows a soft hyphen only where it fits', 'bb aaaa\u00adcccc', {}, 38, ['bb ', 'aaaa\u00ad', 'cccc']],
  ] as const)('%s', (_, text, para, width, lines) => {
    expect(linesOf(frame(text, { para, width }))).toEqual(lines);
    const every = linesOf(frame(text, { para: { ...para, composer: 'every' }, width }));
    expect(every).toEqual(lines);
  });

  it('keeps together what may not break', () => {
    // Without `noBreak`, `bbbb` would stay on the first line. The run covers the last nine letters
    // and spaces, which take 46.7 and so fit the second line whole.
    const node = frame('aaaa bbbb cccc', { width: 50 });
    expect(linesOf({ ...node, runs: [{ len: 5 }, { len: 9, noBreak: true }] })).toEqual([
      'aaaa ',
      'bbbb cccc',
    ]);
  });

  it('kinsoku keeps stops off line starts and brackets off line ends', () => {
    const para = { kinsoku: 'soft' } as const;
    // Two characters fit a line. Filling the first would leave the stop to start the next, so the
    // character before it moves down as well.
    expect(linesOf(frame('日本。語', { para, width: 12 }))).toEqual(['日', '本。', '語']);
    expect(linesOf(frame('日「本語', { para, width: 12 }))).toEqual(['日', '「本', '語']);
  });

  it('lets a stop hang beyond the margin', () => {
    const para = { burasagari: 'standard' } as const;
    // The line holds three characters where only two fit, since the stop doesn't count towards the
    // width.
    expect(linesOf(frame('日本。語', { para, width: 12 }))).toEqual(['日本。', '語']);
  });

  it('weighs the lines of a paragraph together', () => {
    // Filled line by line, the second line would hold the short word alone.
    const uneven = 'aaaaaa bb cc ddddddddd e';
    // `aaaaaa bb` takes 46.7 of 58, and `cc` would make it 60.4. `cc` can't share a line with the
    // long word either, at 63.2.
    expect(linesOf(frame(uneven, { width: 58 }))).toEqual(['aaaaaa bb ', 'cc ', 'ddddddddd e']);
    // Moving `bb` down costs no extra line and gives widths of 33, 24.7 and 57.7.
    expect(linesOf(frame(uneven, { width: 58, para: { composer: 'every' } }))).toEqual([
      'aaaaaa ',
      'bb cc ',
      'ddddddddd e',
    ]);
  });
});

describe('placing lines', () => {
  // The first line is 46.7 wide and has to be stretched to 60, while the last holds one word of
  // 22.
  const justified = (para: Partial<ParaAttrs>) =>
    layoutText(frame('aaaa bbbb cccc', { width: 60, para: { align: 'justify', ...para } })).lines;

  it('stretches all lines of a justified paragraph but the last', () => {
    const [first, last] = justified({});
    expect(first.x + first.width).toBeCloseTo(60, 9);
    expect([first.justified, first.spread, last.justified]).toEqual([true, false, false]);
    expect(last.width).toBeCloseTo(22, 9);
    // The last line keeps its width of 22 and moves to the right: 60 - 22 = 38.
    expect(justified({ align: 'justify-right' })[1].x).toBeCloseTo(38, 9);
    expect(justified({ align: 'justify-all' })[1].width).toBeCloseTo(60, 9);
  });

  it('squeezes word spaces by up to a fifth', () => {
    // The line is 46.7 wide and has to lose 0.2. Its one space of 2.7 may give up 0.54, so the
    // second word can stay.
    const node = frame('aaaa bbbb cc dd', { width: 46.5, para: { align: 'justify' } });
    const [first] = layoutText(node).lines;
    expect([first.text, first.x + first.width]).toEqual(['aaaa bbbb ', expect.closeTo(46.5, 9)]);
  });

  it('hangs punctuation beyond the margin', () => {
    const para = { hangingPunctuation: true };
    expect(layoutText(frame('“aa', { para })).lines[0].x).toBeCloseTo(-5.5, 9);
  });

  it('optical margins hang the hyphen of a parted word like a typed one', () => {
    const para = { align: 'right', opticalMargin: true } as const;
    // A hyphen shown at a soft hyphen is no character of its own and is found in `extras`. The
    // typed one is the fifth character, so its right edge is `xs[5]`.
    const ends = ['aaaa\u00adaaaa', 'aaaa-aaaa'].map(text => {
      const [line] = layoutText(frame(text, { width: 35, para })).lines;
      const hyphen = line.extras?.[0];
      return hyphen ? hyphen.u + hyphen.w : line.xs[5];
    });
    // Both hyphens reach 39.125, three quarters of 5.5 beyond the margin.
    expect(ends).toEqual([expect.closeTo(35 + 0.75 * 5.5, 9), expect.closeTo(35 + 0.75 * 5.5, 9)]);
  });

  it('keeps clear of a list marker and numbers paragraphs', () => {
    const node = frame('a\nb', { para: { list: { kind: 'number', format: 'I' } } });
    const extras = layoutText(node).lines.map(line => line.extras?.[0]);
    expect(extras.map(extra => extra?.str)).toEqual(['I.', 'II.']);
    const [first] = layoutText(node).lines;
    // The text starts after the marker `I.`, 6.6 for the numeral and 2.8 for the stop, and a gap
    // of 5.
    expect(first.x).toBeCloseTo(6.6 + 2.8 + 5, 9);
  });

  it('sets tabs from the cell edge, aligned at their stops', () => {
    const tabs = [
      { pos: 50, align: 'decimal', leader: '.' },
      { pos: 90, align: 'right' },
    ] as const;
    const [line] = layoutText(frame('a\t12.5\tbb', { para: { tabs: [...tabs] } })).lines;
    // `xs[4]` is the left edge of the decimal point, which sits at the stop, and `xs[9]` is the
    // end of the line, where `bb` ends.
    expect([line.xs[4], line.xs[9]]).toEqual([expect.closeTo(50, 9), expect.closeTo(90, 9)]);
    // Leader dots stand at multiples of their width, 2.8. The first lies past `a`, which ends at
    // 5.5, and the last ends at 36.4, before the number begins at 39. A thirteenth would end at
    // 39.2.
    expect(line.extras?.map(extra => extra.u / 2.8)).toEqual(
      [2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12].map(x => expect.closeTo(x, 6)),
    );
  });

  it('keeps justified text at its tabs, and leaders within the column', () => {
    const lines = (text: string, pos: number) => {
      const tabs = [{ pos, leader: '.' }];
      return layoutText(frame(text, { width: 60, para: { align: 'justify', tabs } })).lines;
    };
    const [filled] = lines('a b\tcc dd eeee', 24);
    // Only what follows the tab is stretched: `b` stays at 8.2 and the tab ends at 24. The words
    // after it would end at 48.7, so the space between them takes up the other 11.3.
    expect([filled.xs[2], filled.xs[4], filled.x + filled.width]).toEqual(
      [8.2, 24, 60].map(x => expect.closeTo(x, 1)),
    );
    const [beyond] = lines('a b\tcc', 80);
    // The stop at 80 lies outside the column of 60. Such a line isn't justified, and its last dot
    // starts early enough to end within the column.
    expect([beyond.justified, beyond.extras!.at(-1)!.u < 60 - 2.8]).toEqual([false, true]);
  });
});

describe('frames', () => {
  it('visits rows and columns in the chosen order', () => {
    // Each cell holds one line. The default column gutter of 18 leaves columns 50 wide, so the
    // second starts at 68, and rows are 12 high, with baselines at 8 and 20.
    const area = { rows: 2, columns: 2, rowGutter: 0 };
    const places = (flow: 'rows' | 'columns') =>
      layoutText(frame('a\nb\nc\nd', { width: 118, height: 24, area: { ...area, flow } })).lines.map(l => [
        l.x,
        l.y,
      ]);
    expect(places('rows')).toEqual([
      [0, 8],
      [68, 8],
      [0, 20],
      [68, 20],
    ]);
    expect(places('columns')).toEqual([
      [0, 8],
      [0, 20],
      [68, 8],
      [68, 20],
    ]);
  });

  it('columns of texts that run from the right begin there', () => {
    const area = { columns: 2, columnGutter: 18 };
    const columns = (text: string) =>
      layoutText(frame(text, { width: 118, height: 12, area })).lines.map(({ xs }) =>
        xs[0] > 59 ? 'right' : 'left',
      );
    // A digit has no direction, so the first letter decides, and here it is Hebrew. In the next
    // text the first letter is Latin, and the later Hebrew paragraph doesn't turn the columns
    // around.
    expect(columns('1 שלום\nעולם')).toEqual(['right', 'left']);
    expect(columns('a\nעולם')).toEqual(['left', 'right']);
  });

  it('a received frame cannot ask for endless cells', () => {
    // The columns alone use up the limit, which leaves one row. Without it the layout would try to
    // build a list of 1e18 cells.
    expect(layoutText(frame('a', { area: { rows: 1e9, columns: 1e9 } })).cells).toHaveLength(10_000);
  });

  it('text that does not fit overflows, unless the frame grows', () => {
    const low = layoutText(frame('a\nb', { height: 15 }));
    // The first line fits and the second, with its baseline at 20, doesn't, so the visible text
    // ends after `a`.
    expect([low.overflow, low.visibleEnd]).toEqual([true, 1]);
    expect(layoutText(frame('a\nb', { height: 5 })).visibleEnd).toBe(0);
    expect(layoutText(frame('a\nb', { height: 5, area: { autoSize: true } })).overflow).toBe(false);
  });

  it('aligns lines vertically', () => {
    const baselines = (verticalAlign: AreaOptions['verticalAlign']) =>
      layoutText(frame('a\nb', { height: 50, area: { verticalAlign } })).lines.map(line => line.y);
    // The two lines take 22 from the top of the first to the bottom of the last. The 28 left over
    // go above them, half above them, or between their baselines.
    expect([baselines('top'), baselines('center'), baselines('bottom'), baselines('justify')]).toEqual([
      [8, 20],
      [22, 34],
      [36, 48],
      [8, 48],
    ]);
  });

  it('a taller character lowers its whole line', () => {
    const node = frame('aab');
    const { lines } = layoutText({ ...node, runs: [{ len: 2 }, { len: 1, fontSize: 30 }] });
    // The ascent is 0.8 of the font size, so the one character at 30 points sets the baseline at
    // 24 for all three.
    expect(lines.map(line => [line.y, line.asc])).toEqual([[24, 24]]);
  });

  it('follows the outline of a shaped frame', () => {
    const areaPath = ellipseAnchors(0, 0, 100, 100);
    const { lines } = layoutText(frame('a '.repeat(60), { extra: { areaPath } }));
    const widths = lines.map(line => line.end - line.start);
    expect(widths[0]).toBeLessThan(widths[2]);
    for (const { x, width, y } of lines) {
      // The outline is a circle of radius 50 around (50, 50), and both ends of each line have to
      // lie in it, give or take half a unit.
      for (const at of [x, x + width]) expect(Math.hypot(at - 50, y - 50)).toBeLessThan(50.5);
    }
  });

  it('flows around an object in two pieces a line', () => {
    const square = [
      { x: 40, y: 0 },
      { x: 60, y: 0 },
      { x: 60, y: 4 },
      { x: 40, y: 4 },
    ];
    // With its offset the square blocks 35 to 65 across and reaches down to 9. That cuts the first
    // line, which runs from 0 to 12, into two pieces, and leaves the second line whole.
    TextEngineHooks.wraps = () => ({ deps: [square], list: [{ polys: [square], offset: 5 }] });
    const node = frame('aaaa bbbb cccc dddd');
    expect(layoutText(node).lines.map(l => [l.text, l.x, l.y])).toEqual([
      ['aaaa ', 0, 8],
      ['bbbb ', 65, 8],
      ['cccc dddd', 0, 20],
    ]);
    // The same node gives the very same layout object, although the hook builds new arrays around
    // the square on each call.
    expect(layoutText(node)).toBe(layoutText(node));
  });

  it('lowers text beside an object only as far as the same text fits', () => {
    // A band across the whole frame from 60 to 70. Two lines at the bottom begin at 78 and a
    // single one at 90, so both clear it.
    const low = [0, 1, 2, 3].map(i => ({ x: i % 3 ? 100 : 0, y: i < 2 ? 60 : 70 }));
    TextEngineHooks.wraps = () => ({ deps: [low], list: [{ polys: [low], offset: 0 }] });
    const bottom = (text: string) =>
      layoutText(frame(text, { area: { verticalAlign: 'bottom' } })).lines.map(line => Math.round(line.y));
    expect(bottom('a\nb')).toEqual([86, 98]);
    expect(bottom('a')).toEqual([98]);
  });

  it('an offset that shrinks an object to nothing clears nothing', () => {
    const column = [0, 1, 2, 3].map(i => ({ x: i % 3 ? 60 : 40, y: i < 2 ? 0 : 200 }));
    const free = [{ x0: 0, x1: 100 }];
    // The column runs from 40 to 60. An offset of -5 leaves 45 to 55 of it, while -15 is more than
    // half its width and would make the sides cross.
    expect(subtractWrap(free, { polys: [column], offset: -5 }, 0, 100)).toEqual([
      { x0: 0, x1: 45 },
      { x0: 55, x1: 100 },
    ]);
    expect(subtractWrap(free, { polys: [column], offset: -15 }, 0, 100)).toEqual(free);
  });

  it('vertical frames fill from the right', () => {
    const node = frame('日本語', { width: 40, height: 20, extra: { vertical: true } });
    const { lines, toLocal } = layoutText(node);
    // Lines are stacked leftwards, 12 apart, and `toLocal` turns their coordinates into those of
    // the frame.
    expect(lines.map(line => [line.text, toLocal(line.x, line.y)])).toEqual([
      ['日本', { x: 35, y: 0 }],
      ['語', { x: 23, y: 0 }],
    ]);
  });
});

describe('threads', () => {
  // Two linked frames with room for one line each. The second is turned by a quarter, which sends
  // its point (x, y) to (200 - y, x), so a mix-up of coordinate spaces shows.
  const thread = (text: string) => {
    const first = frame(text, { height: 12, extra: { id: 'a', threadNext: 'b' } });
    const second = frame('', {
      height: 12,
      extra: { id: 'b', threadPrev: 'a', transform: [0, 1, -1, 0, 200, 0] },
    });
    const frames = [first, second];
    TextEngineHooks.story = () => frames;
    return frames;
  };

  it('one story flows through all frames', () => {
    const [a, b] = thread('aa\nbb\ncc').map(layoutText);
    expect([a.lines[0].text, b.lines[0].text, b.story?.start]).toEqual(['aa', 'bb', 3]);
    // Only the last frame reports the overflow as its own, while the story reports it to the first
    // frame as well.
    expect([a.overflow, b.overflow, a.story?.overflow, a.visibleEnd]).toEqual([false, true, true, 2]);
  });

  it('a story that ends early leaves the other frames empty', () => {
    const [, b] = thread('aa').map(layoutText);
    // An empty frame starts and ends where the story does, at 2.
    expect([b.lines.length, b.story?.start, b.visibleEnd, b.overflow]).toEqual([0, 2, 2, false]);
  });

  it('editing sees all lines in the space of the head frame', () => {
    const [first, second] = thread('aa\nbb');
    const edit = storyEditLayout(second);
    expect(edit).toBe(storyEditLayout(first));
    // The end of `bb` is at (11, 8) in the second frame, which its transform takes to (200 - 8,
    // 11).
    expect(edit.lines[1].toLocal?.(11, 8)).toEqual({ x: 192, y: 11 });
    expect(charIndexAtPoint(edit, 192, 10.5)).toBe(5);
  });

  it('an edited long story is set as it would be from the start', () => {
    const words = 'set letter after letter into the stick until a line is full';
    const paragraphs = Array.from({ length: 40 }, (_, i) => `${i}\t${words.slice(i % 20)} ${words}`);
    const para = { ...PARA_DEFAULTS, align: 'justify', composer: 'every', spaceAfter: 3 } as const;
    const area = { columns: 2, columnGutter: 10 };
    const links = [{ threadNext: 'b' }, { threadPrev: 'a', threadNext: 'c' }, { threadPrev: 'b' }];
    let frames = links.map((link, i) => {
      const text = i ? '' : paragraphs.join('\n');
      return frame(text, { para, area, width: 210, height: 300 + 40 * i, extra: { id: 'abc'[i], ...link } });
    });
    TextEngineHooks.story = () => frames;
    // Copies the lines and their `xs` into plain arrays, so that a result can be compared after
    // later layouts.
    const set = () =>
      frames.map(each => layoutText(each).lines.map(({ xs, ...line }) => ({ ...line, xs: [...xs] })));
    const [head] = frames;
    // Found once, in the original text. After the first edits it is just a place well inside the
    // story, where later ones land.
    const at = head.text.indexOf('20\t');
    // Edits are functions, so that each reads `frames` when it runs and builds on those before it.
    const type = (start: number, end: number, text: string) => () =>
      frames.splice(0, 1, { ...frames[0], ...replaceText(frames[0], start, end, text) });
    const resize = (index: number, patch: Partial<TextNode>) => () =>
      frames.splice(index, 1, { ...frames[index], ...patch });
    set();
    const [line] = layoutText(head).lines;
    type(at, at, 'x')();
    // Typing in paragraph 20 must reuse the very line object of the first paragraph, not merely an
    // equal one.
    expect(layoutText(frames[0]).lines[0]).toBe(line);
    // The edits insert, delete across paragraphs, restyle, and resize or realign later frames. The
    // last one undoes the change of options, so that lines set under the old ones can't linger.
    for (const edit of [
      type(at, at, 'another paragraph\n'),
      type(at - 200, at + 90, ''),
      type(0, 0, '\n'),
      () =>
        frames.splice(0, 1, { ...frames[0], runs: styleCharRange(frames[0], 900, 950, { fontSize: 14 }) }),
      resize(1, { height: 200 }),
      resize(2, { areaOptions: { ...area, firstBaseline: 'leading' } }),
      resize(2, { areaOptions: { ...area, verticalAlign: 'bottom' } }),
      type(at, at, 'y'),
      resize(2, { areaOptions: area }),
    ]) {
      // A new array, because the edit changes it in place and earlier layouts were given the old
      // one.
      frames = [...frames];
      edit();
      const now = set();
      resetTextCaches();
      // New nodes and empty caches force a layout from scratch, which the reused one has to equal.
      // It also fills the caches for the next edit.
      frames = frames.map(each => ({ ...each }));
      expect(now).toEqual(set());
    }
  });

  it('words in front of a tab keep their spaces in every paragraph of justified text', () => {
    const text = 'a\na b\tcc cc cc cc cc';
    const [, line] = layoutText(frame(text, { para: { align: 'justify' }, width: 80 })).lines;
    // Text up to `stretched` keeps its natural spaces. The short first paragraph makes the line
    // start at 2, which shows that the offset counts from the start of the text and not of the
    // paragraph.
    expect([line.justified, text.slice(line.start, line.stretched)]).toEqual([true, 'a b\t']);
  });
});
