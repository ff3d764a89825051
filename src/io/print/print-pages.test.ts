import { describe, expect, test } from 'vitest';
import { printPages } from './print-pages';
import {
  ALL_PRINTER_MARKS,
  DEFAULT_PRINT_SETTINGS,
  NO_PRINTER_MARKS,
  normalizePrintSettings,
} from './print-settings';
import { marksMargin, printerMarks } from './printer-marks';

const letter = { x: 0, y: 0, w: 612, h: 792 };
const trimOnly = { ...NO_PRINTER_MARKS, trim: true };

test('settings of any origin can be printed', () => {
  const { which, range, ...stored } = DEFAULT_PRINT_SETTINGS;
  expect(normalizePrintSettings()).toEqual(stored);
  const odd = { copies: 0, bitmapPpi: 20, orientation: 'up', mediaW: 0, scale: 1e9, skipPlates: 'c' };
  expect(normalizePrintSettings(odd)).toMatchObject({
    copies: 1,
    bitmapPpi: 36,
    orientation: 'auto',
    mediaW: 36,
    scale: 1000,
    skipPlates: [],
  });
});

describe('sheets', () => {
  test('fit the artwork on paper, in its middle', () => {
    const [page] = printPages(letter, { media: 'letter', scaling: 'fit' });
    const s = Math.min(576 / 612, 756 / 792);
    expect(page.tiles[0]).toMatchObject({ s, x: (612 - 612 * s) / 2, y: (792 - 792 * s) / 2 });
  });

  test('carry plans that are drawn as large as the house, at the scale of the plan', () => {
    // 50 by 40 metres.
    const house = { x: 0, y: 0, w: 141_732, h: 113_386 };
    const { scale } = normalizePrintSettings({ scale: 0.2 });
    const [page] = printPages(house, { media: 'a3', scaling: 'custom', scale });
    expect(page.tiles[0].s).toBeCloseTo(1 / 500, 6);
    const [{ w, h, tiles }] = printPages(house, { media: 'a4', scaling: 'fit' });
    expect([house.w * tiles[0].s < w, house.h * tiles[0].s < h]).toEqual([true, true]);
  });

  test('of the size of the artboard keep room for marks around the bleed', () => {
    const settings = { bleed: { top: 9, right: 9, bottom: 9, left: 9 }, marks: trimOnly };
    for (const scaling of ['none', 'fit', 'tile'] as const) {
      const pages = printPages(letter, { ...settings, scaling });
      expect(pages).toHaveLength(1);
      expect(pages[0]).toMatchObject({ w: 612 + 18 + 2 * 28, h: 792 + 18 + 2 * 28 });
    }
  });

  test.each([595.276, 595.28, 595.5])('of its own size are enough for an artboard of %d points', w => {
    const setup = { media: 'a4', scaling: 'tile' } as const;
    expect(printPages({ x: 0, y: 0, w, h: 841.89 }, setup)).toHaveLength(1);
    expect(
      printPages({ x: 0, y: 0, w: 2 * w, h: 841.89 }, { ...setup, orientation: 'portrait' }),
    ).toHaveLength(2);
  });

  test('make up a large page together, row by row', () => {
    const large = { x: 0, y: 0, w: 2000, h: 1000 };
    const setup = { media: 'letter', scaling: 'tile', overlap: 18 } as const;
    const pages = printPages(large, setup);
    expect(pages.map(({ tile }) => [tile!.row, tile!.col])).toEqual([
      ...[0, 1, 2].map(col => [0, col]),
      ...[0, 1, 2].map(col => [1, col]),
    ]);
    expect(pages[4]).toMatchObject({ w: 792, h: 612, tiles: [{ x: -774, y: -594 }] });
    const texts = printPages(large, { ...setup, marks: { ...NO_PRINTER_MARKS, pageInfo: true } }, 'A')
      .flatMap(({ marks }) => marks)
      .map(mark => mark.kind === 'text' && mark.text);
    expect(texts).toEqual([1, 2, 3, 4, 5, 6].map(number => `A  Tile ${number}/6`));
  });

  test('are refused by the thousands', () => {
    const endless = { media: 'custom', mediaW: 0, mediaH: 0, scaling: 'tile' } as const;
    expect(() => printPages(letter, endless)).toThrow('thousands of sheets');
    expect(() => printPages(letter, { media: 'letter', scaling: 'tile', scale: 1e6 })).toThrow('thousands');
  });
});

describe("printer's marks", () => {
  const settings = { marks: trimOnly, markType: 'roman', markWeight: 0.25, markOffset: 6 } as const;
  const trim = { x: 50, y: 50, w: 300, h: 200 };
  const bleed = { x: 41, y: 41, w: 318, h: 218 };

  test('take their room', () => {
    expect(marksMargin({ ...settings, marks: NO_PRINTER_MARKS })).toBe(0);
    expect(marksMargin(settings)).toBe(28);
    expect(marksMargin({ ...settings, marks: ALL_PRINTER_MARKS })).toBe(38);
  });

  test('of the trim begin beyond the bleed', () => {
    const marks = printerMarks(settings, trim, bleed, '');
    expect(marks).toHaveLength(8);
    expect(marks[0]).toEqual({ kind: 'line', x1: 41, y1: 50, x2: 23, y2: 50, w: 0.25 });
    expect(printerMarks({ ...settings, markType: 'japanese' }, trim, bleed, '')).toHaveLength(24);
  });

  test.each(['roman', 'japanese'] as const)('of type %s leave the page information legible', markType => {
    const marks = printerMarks(
      { ...settings, markType, marks: ALL_PRINTER_MARKS },
      trim,
      bleed,
      'Page  Cyan',
    );
    const text = marks.find(mark => mark.kind === 'text')!;
    const ends = marks.flatMap(mark => {
      if (mark.kind === 'line') return [mark.y1, mark.y2];
      return mark.kind === 'registration' ? mark.y + 1.5 * mark.r : [];
    });
    expect(text.y - 0.75 * text.size).toBeGreaterThan(Math.max(...ends));
    expect(text.y).toBeLessThan(bleed.y + bleed.h + marksMargin({ ...settings, marks: ALL_PRINTER_MARKS }));
  });

  test('leave out what has no room or no text', () => {
    const kinds = (width: number, label: string) =>
      printerMarks({ ...settings, marks: ALL_PRINTER_MARKS }, { ...trim, w: width }, bleed, label).map(
        ({ kind }) => kind,
      );
    const count = (list: string[], kind: string) => list.filter(each => each === kind).length;
    expect(count(kinds(300, 'Page'), 'swatch')).toBe(10);
    expect(count(kinds(100, 'Page'), 'swatch')).toBe(3);
    expect([count(kinds(300, 'Page'), 'text'), count(kinds(300, ''), 'text')]).toEqual([1, 0]);
  });
});
