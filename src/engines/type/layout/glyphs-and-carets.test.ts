/*
 * Builds small text nodes, lays them out and compares the glyph matrices, carets, selection boxes
 * and hits with numbers worked out by hand. Most cases pass a node from `text` through
 * `layoutText` and hand the layout to the function under test; the last ones check font strings,
 * decoration lines, list counters and frame transforms without a layout. A glyph matrix holds the
 * direction of the text in its first two numbers and the pen position in its last two. The y axis
 * points down, so a raised letter has a smaller y.
 */
import { describe, expect, it } from 'vitest';
import { createText } from '../../../core/document/create-node';
import type { TextNode } from '../../../core/document/node';
import { CHAR_DEFAULTS, PARA_DEFAULTS } from '../../../core/document/node-defaults';
import type { CharAttrs, ParaAttrs, PathOptions } from '../../../core/document/text-types';
import { makeAnchor } from '../../../core/geometry/curves';
import { ellipseAnchors, lineAnchors } from '../../../core/geometry/shapes';
import { caretGeometry, charIndexAtPoint, hitTestText, selectionRects } from './caret';
import { decorationRects } from './decorations';
import { cssFont } from './font-meter';
import { layoutText } from './layout';
import { formatListCounter } from './list-markers';
import { placedGlyphs } from './placed-glyphs';
import { baseStyle } from './styled-ranges';
import { textPieces } from './text-strings';
import { transformTextFrame } from './transform-frame';

/**
 * `char` and `para` are left out of the node's own fields because they would demand complete
 * records there. Here a test names just the attributes that differ from the defaults.
 */
type Parts = { char?: Partial<CharAttrs>; para?: Partial<ParaAttrs> } & Omit<
  Partial<TextNode>,
  'char' | 'para'
>;

/** 10-point text: letters are 5.5 wide, a space 2.7, ascent 8 and descent 2. */
const text = (content: string, { char, para, ...extra }: Parts = {}) =>
  createText(content, 0, 0, {
    char: { ...CHAR_DEFAULTS, fontSize: 10, ...char },
    para: { ...PARA_DEFAULTS, ...para },
    ...extra,
  });
/**
 * Adding 0 turns -0 into 0. `toEqual` tells the two apart, and rotated matrices easily produce -0.
 */
const round = (values: Iterable<number>) => Array.from(values, value => Math.round(value * 100) / 100 + 0);

describe('placed glyphs', () => {
  it('stand at their pens, without spaces, scaled and shifted', () => {
    const node = text('a b', { char: { horizontalScale: 200, baselineShift: 3 } });
    // The pen of "b" is at 2 × (5.5 + 2.7) = 16.4. The scale is in the matrix, so `w` stays at the
    // unscaled 5.5.
    expect(placedGlyphs(layoutText(node)).map(g => [g.ch, ...round(g.m), round([g.w])[0]])).toEqual([
      ['a', 2, 0, 0, 1, 0, -3, 5.5],
      ['b', 2, 0, 0, 1, 16.4, -3, 5.5],
    ]);
  });

  it('turn about the middle of their advance', () => {
    const [{ m }] = placedGlyphs(layoutText(text('a', { char: { rotation: 90 } })));
    // Applies the matrix to (2.75, -3.5), half the advance and 3.5 above the baseline. The point
    // must map to itself, since it is the center of the turn.
    expect(round([m[0] * 2.75 - m[2] * 3.5 + m[4], m[1] * 2.75 - m[3] * 3.5 + m[5]])).toEqual([2.75, -3.5]);
    expect(round(m.slice(0, 2))).toEqual([0, -1]);
  });

  it('an emoji of several units is one glyph, and no caret stands in it', () => {
    const layout = layoutText(text('a👩‍👧b'));
    expect(placedGlyphs(layout).map(g => [g.i, g.ch])).toEqual([
      [0, 'a'],
      [1, '👩‍👧'],
      [6, 'b'],
    ]);
    // The emoji takes five UTF-16 units, 1 to 5, so a click may only give its edges, 1 or 6.
    expect([charIndexAtPoint(layout, 7, 0), charIndexAtPoint(layout, 10, 0)]).toEqual([1, 6]);
  });

  it('vertical text stands upright, Latin letters lie, digits share an em', () => {
    const node = text('日a12', { vertical: true, char: { verticalRoman: true } });
    const runs = [{ len: 2 }, { len: 2, tcy: true }];
    const layout = layoutText({ ...node, runs });
    // The first digit carries the whole em of the pair and the second advances by 0, hence 25.5
    // twice.
    expect(round(layout.lines[0].xs)).toEqual([0, 10, 15.5, 25.5, 25.5]);
    const [upright, lying, one, two] = placedGlyphs(layout).map(g => round(g.m));
    expect(upright).toEqual([1, 0, 0, 1, -2.75, 8.2]);
    // The column is centered on x = 0. With ascent 8 and descent 2, a baseline at -3 makes the
    // lying letter reach from -5 to 5.
    expect(lying).toEqual([0, 1, -1, 0, -3, 10]);
    // 11 points of digits are squeezed into 10.
    expect([one[0], one[4], two[4]]).toEqual([0.91, -5, 0]);
  });
});

describe('type on a path', () => {
  const onPath = (content: string, pathOptions: PathOptions = {}, para: Partial<ParaAttrs> = {}) =>
    text(content, { kind: 'path', pathAnchors: lineAnchors(0, 50, 100, 50), pathOptions, para });
  const matrices = (node: TextNode) => placedGlyphs(layoutText(node)).map(g => round(g.m));

  it('starts, ends or is centered on the path', () => {
    const starts = (['left', 'center', 'right'] as const).map(
      align => layoutText(onPath('aa', { start: 10 }, { align })).lines[0].x,
    );
    // "aa" is 11 wide and the room runs from 10 to 100: centered it starts at 55 - 5.5 = 49.5, at
    // the right at 100 - 11 = 89.
    expect(round(starts)).toEqual([10, 49.5, 89]);
  });

  it('hides what runs off its end', () => {
    const { visibleEnd, overflow } = layoutText(onPath('a'.repeat(20)));
    // 18 letters take 99 of the 100 points; a 19th would end at 104.5.
    expect([visibleEnd, overflow]).toEqual([18, true]);
  });

  it.each(['rainbow', 'skew', 'ribbon', 'stair'] as const)('%s stands upright on a level path', effect => {
    expect(matrices(onPath('ab', { effect }))).toEqual([
      [1, 0, 0, 1, 0, 50],
      [1, 0, 0, 1, 5.5, 50],
    ]);
  });

  it('hangs below a flipped path and off the chosen line of the type', () => {
    expect(matrices(onPath('a', { flip: true }))).toEqual([[-1, 0, 0, -1, 100, 50]]);
    // The middle of the type lies (8 - 2) / 2 = 3 above the baseline, so the baseline moves from
    // 50 down to 53.
    expect(matrices(onPath('a', { align: 'center' }))).toEqual([[1, 0, 0, 1, 0, 53]]);
  });

  it('tilts each letter as the circle does, however small that is', () => {
    const radius = 8;
    const pathAnchors = ellipseAnchors(-radius, -radius, 2 * radius, 2 * radius);
    const small = text('a'.repeat(15), {
      kind: 'path',
      pathAnchors,
      pathClosed: true,
      char: { fontSize: 5 },
    });
    const tilts = placedGlyphs(layoutText(small)).map(({ m }) => Math.atan2(m[1], m[0]));
    // `atan2` jumps from π to -π along the circle. The remainder removes that jump, and a turn in
    // the wrong direction would show as a step close to 2π.
    const steps = tilts.slice(1).map((tilt, i) => (tilt - tilts[i] + 2 * Math.PI) % (2 * Math.PI));
    for (const step of steps) expect(step).toBeCloseTo(2.75 / radius, 1);
  });

  it('stacks letters of a column along the path, or lays them on their side one behind the other', () => {
    const column = (verticalRoman: boolean) =>
      matrices(
        text('ab', {
          kind: 'path',
          pathAnchors: lineAnchors(50, 0, 50, 100),
          vertical: true,
          char: { verticalRoman },
        }),
      );
    // Upright letters are centered on the path, 50 - 2.75 = 47.25, and advance by an em. Lying
    // ones advance by their own width, 5.5.
    expect(column(false)).toEqual([
      [1, 0, 0, 1, 47.25, 8.2],
      [1, 0, 0, 1, 47.25, 18.2],
    ]);
    expect(column(true)).toEqual([
      [0, 1, -1, 0, 47, 0],
      [0, 1, -1, 0, 47, 5.5],
    ]);
  });

  it('is touched near the path and on its glyphs', () => {
    const layout = layoutText(onPath('a', { align: 'ascender' }));
    expect([
      hitTestText(layout, 50, 53, 2),
      hitTestText(layout, 3, 57, 0),
      hitTestText(layout, 50, 57, 0),
    ]).toEqual([true, true, false]);
    const corner = [
      [50, 50],
      [0, 50],
      [0, 100],
      [100, 100],
    ].map(([x, y]) => makeAnchor(x, y));
    const bent = layoutText(text('a', { kind: 'path', pathAnchors: corner }));
    // The path first runs left from (50, 50), so the letter hangs upside down over x 44.5 to 50.
    // The second point is inside the bounds of the path but near neither its line nor the letter.
    expect([hitTestText(bent, 47, 55, 0), hitTestText(bent, 80, 55, 0)]).toEqual([true, false]);
  });

  it('without a path it is point text', () => {
    expect(layoutText(text('a', { kind: 'path', pathAnchors: [] })).kind).toBe('point');
  });
});

describe('carets and selections', () => {
  const wrapped = text('aaaa bbbb\ncc', { kind: 'area', width: 25, height: 100 });

  it('a caret between two lines stands on the later one, a click stays on its line', () => {
    const layout = layoutText(wrapped);
    // Index 5 is both the end of "aaaa " and the start of "bbbb"; the caret takes the second.
    expect(caretGeometry(layout, 5)).toMatchObject({
      x: 0,
      y: 20,
      line: 1,
      top: { y: 12 },
      bottom: { y: 22 },
    });
    // Clicks to the right stop before the trailing space (4) and before the line feed (9), as the
    // index after either belongs to the next line. A click far below uses the last line, which
    // starts at 10.
    expect([
      charIndexAtPoint(layout, 99, 8),
      charIndexAtPoint(layout, 99, 20),
      charIndexAtPoint(layout, 0, 999),
    ]).toEqual([4, 9, 10]);
  });

  it('a selection shows the line feed it includes', () => {
    const rects = selectionRects(layoutText(wrapped), 8, 11);
    // The last "b" starts at 3 × 5.5 = 16.5. Its box extends to the frame's edge at 25 to show the
    // line feed.
    expect(rects.map(polygon => round([polygon[0].x, polygon[1].x]))).toEqual([
      [16.5, 25],
      [0, 5.5],
    ]);
    expect(selectionRects(layoutText(wrapped), 3, 3)).toEqual([]);
  });

  it('an empty frame too low for a line shows its caret inside', () => {
    const low = text('', { kind: 'area', x: 40, y: 30, width: 50, height: 5 });
    // The baseline is one ascent below the top, 30 + 8, even though the frame ends at 35.
    expect(caretGeometry(layoutText(low), 0)).toMatchObject({ x: 40, y: 38 });
  });
});

it('a family name cannot break out of the font string', () => {
  const style = baseStyle(
    text('', { char: { fontFamily: 'Ev"il\\\n 2', fontStyle: 'italic', fontWeight: 0 } }),
  );
  // A quote, backslash or line feed left in the name could end or corrupt the quoted CSS string. A
  // weight of 0 becomes 400.
  expect(cssFont(style)).toBe('italic 400 10px "Evil 2", "Bundled Symbols", sans-serif');
});

it('plain drawing serves only plain spacing', () => {
  const simple = (char: Partial<CharAttrs>) => {
    const layout = layoutText(text('ab', { char }));
    return textPieces(layout, layout.lines[0]).every(({ string }) => string);
  };
  // Each of the three attributes alone is enough to leave a piece without a string.
  expect([simple({}), simple({ rotation: 5 }), simple({ kernMode: 'none' }), simple({ tsume: 10 })]).toEqual([
    true,
    false,
    false,
    false,
  ]);
});

it('rules follow the size of their text and end their dashes with it', () => {
  const style = baseStyle(
    text('', { char: { underline: true, strike: true, underlineStyle: { dash: [2, 0] } } }),
  );
  const rects = decorationRects(style, 5, 0, 7, 100);
  // A gap of 0 counts as long as the dash, so dashes start at 0 and 4; the next, at 8, would be
  // past the width of 7.
  expect(rects.map(r => round([r.x, r.w, r.y, r.h]))).toEqual([
    [0, 2, 101.2, 0.56],
    [4, 2, 101.2, 0.56],
    [0, 7, 98.5, 0.56],
  ]);
  // Dashes this short would need billions of rectangles, so a single one is expected.
  const dust = { ...style, underlineStyle: { dash: [1e-9] }, strike: false };
  expect(decorationRects(dust, 5, 0, 7, 100)).toHaveLength(1);
});

it('counts in letters and numerals', () => {
  const counters = (
    [
      ['a', 27],
      ['A', 0],
      ['I', 1994],
      ['i', 4000],
      ['01', 7],
    ] as const
  ).map(([format, n]) => formatListCounter(n, format));
  // Letters double after "z", and 0 counts as 1. Roman numerals end at 3999, so 4000 stays
  // decimal.
  expect(counters).toEqual(['aa', 'A', 'MCMXCIV', '4000', '07']);
});

it('a transform changes a frame where it can, else the letters', () => {
  const frame = text('a', { kind: 'area', width: 10, height: 10, areaOptions: { autoSize: true } });
  // `autoSize` is dropped along with the new height.
  expect(transformTextFrame(frame, [1, 0, 0, 2, 5, 0])).toEqual({
    x: 5,
    y: 0,
    width: 10,
    height: 20,
    areaOptions: {},
  });
  // A quarter turn can't be expressed as position and size, so the result is null.
  expect(transformTextFrame(frame, [0, 1, -1, 0, 0, 0])).toBeNull();
  // The frame's own quarter turn lays its height along the outer x axis, so doubling x doubles the
  // height.
  expect(transformTextFrame({ ...frame, transform: [0, 1, -1, 0, 0, 0] }, [2, 0, 0, 1, 0, 0])).toMatchObject({
    width: 10,
    height: 20,
  });
  expect(transformTextFrame({ ...frame, transform: [2, 0, 0, 2, 0, 0] }, [2, 0, 0, 1, 0, 0])).toMatchObject({
    width: 20,
    height: 10,
  });
  // Point text has no frame to change, so even a plain shift returns null.
  expect(transformTextFrame(text('a'), [1, 0, 0, 1, 5, 5])).toBeNull();
});
