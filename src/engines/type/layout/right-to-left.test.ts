import { describe, expect, it } from 'vitest';
import { createText } from '../../../core/document/create-node';
import type { TextNode } from '../../../core/document/node';
import { CHAR_DEFAULTS, PARA_DEFAULTS } from '../../../core/document/node-defaults';
import type { ParaAttrs } from '../../../core/document/text-types';
import { caretGeometry, charIndexAtX, selectionRects } from './caret';
import { layoutText } from './layout';
import type { TextLine } from './layout-types';
import { leftEdge, pieceString, textPieces } from './text-strings';

/** 10-point text: letters are 5.5 wide, a space 2.7, stops and quotes 2.8. */
const set = (content: string, extra: Partial<TextNode> = {}) =>
  layoutText(createText(content, 0, 0, { char: { ...CHAR_DEFAULTS, fontSize: 10 }, ...extra }));
const round = (value: number) => Math.round(value * 10) / 10;

describe('lines with letters from right to left', () => {
  // As text fields of browsers have it.
  it.each([
    ['שלום.', [24.8, 19.3, 13.8, 8.3, 2.8, 0]],
    ['של ab', [24.7, 19.2, 13.7, 11, 5.5, 0]],
    ['ab של 12 e', [0, 5.5, 11, 13.7, 32.9, 27.4, 13.7, 19.2, 38.4, 41.1, 46.6]],
    ['ab של 12 גד', [0, 5.5, 11, 13.7, 46.6, 41.1, 27.4, 32.9, 38.4, 24.7, 19.2, 52.1]],
    ['שלום ', [22, 16.5, 11, 5.5, 0, -2.7]],
  ])('carets in %s', (text, places) => {
    const layout = set(text);
    expect(places.map((_, offset) => round(caretGeometry(layout, offset).u))).toEqual(places);
    // A click where a caret shows leads to one that shows there.
    for (const place of places)
      expect(round(caretGeometry(layout, charIndexAtX(layout, 0, place)).u)).toBe(place);
  });

  it('what is selected is highlighted, in pieces where it lies apart', () => {
    const layout = set('ab שלום cd');
    const ranges = (start: number, end: number) =>
      selectionRects(layout, start, end).map(([from, to]) => [round(from.x), round(to.x)]);
    expect(ranges(3, 5)).toEqual([[24.7, 35.7]]);
    expect(ranges(1, 5)).toEqual([
      [5.5, 13.7],
      [24.7, 35.7],
    ]);
  });

  it('an emoji is no letter of either direction', () => {
    const { levels } = set('ab של😀גד').chars;
    expect([...levels!]).toEqual([0, 0, 0, 1, 1, 1, 1, 1, 1]);
  });

  it('spaced Arabic stands where it did when some of it gets another color', () => {
    const text = 'مرحبا (بك). 34';
    const char = { ...CHAR_DEFAULTS, fontSize: 10, tracking: 100 };
    const fill = { type: 'solid', color: '#cc0000' } as const;
    const places = (len: number) =>
      set(text, { char, runs: [{ len }, { len: text.length - len, fill }] }).lines[0].xs.map(round);
    for (let len = 1; len < text.length; len++) expect(places(len)).toEqual(places(text.length));
  });

  it('a paragraph without any costs nothing, and one beside it keeps its own order', () => {
    expect(set('Zoë — 12 «o» 日本').chars.levels).toBeNull();
    const { lines } = set('של\nab\nab של');
    expect(lines.map(({ rtl, lefts }) => [rtl, !!lefts])).toEqual([
      [true, true],
      [undefined, false],
      [false, true],
    ]);
  });

  it('markers, first lines and what hangs stand at the right, hyphens behind the last letter', () => {
    const set60 = (text: string, para: Partial<ParaAttrs>) =>
      set(text, {
        kind: 'area',
        width: 60,
        height: 99,
        para: { ...PARA_DEFAULTS, align: 'right', ...para },
      }).lines;
    const places = (lines: TextLine[]) =>
      lines.map(({ x, width, extras = [] }) => [x + width, ...extras.map(({ u }) => u)].map(round));
    const list = { list: { kind: 'number' }, indentLeft: 20, indentFirst: -20 } as const;
    expect(places(set60('שלום עולם', list))).toEqual([[40, 51.7], [40]]);
    expect(places(set60('שלום עולם עולם', { indentFirst: 9 }))).toEqual([[51], [60]]);
    expect(places(set60('שלוםשלום\u00adעולם', {}))).toEqual([[60, 10.5], [60]]);
    // Words of the other direction end at their own side: “Ibu- שלום” and “ab -שלום”.
    expect(places(set60('שלום Ibu\u00adprofen', {}))).toEqual([[60, 29.8], [60]]);
    expect(places(set60('ab שלום\u00adעולםעולם', { align: 'left' }))[0][1]).toBe(13.7);
  });

  it('are drawn in pieces of one direction; a joined word that changes its color keeps its letters joined', () => {
    const fill = { type: 'solid', color: '#ff0000' } as const;
    const layout = set('بيت ab', { runs: [{ len: 1 }, { len: 1, fill }, { len: 4 }] });
    const [line] = layout.lines;
    expect(
      textPieces(layout, line, true).map(piece => [
        pieceString(layout, piece),
        piece.rtl,
        round(leftEdge(line, piece.start, piece.end)),
      ]),
    ).toEqual([
      ['ب\u200d', true, 24.7],
      ['\u200dي\u200d', true, 19.2],
      ['\u200dت ', true, 11],
      ['ab', false, 0],
    ]);
  });
});
