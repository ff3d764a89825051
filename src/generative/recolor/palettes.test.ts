/*
 * Checks that loosely formed answers become clean palettes within fixed limits, and that
 * recoloring keeps different colors different and in their order of lightness.
 */
import { describe, expect, it } from 'vitest';
import { hexToLab } from '../../engines/paint/color';
import { normalizePalettes, paletteColorMap } from './palettes';

describe('palettes of an answer', () => {
  it('are taken as far as they are sound', () => {
    // The first entry has two valid spellings of white, enough for the minimum of two, which then
    // merge into one color. The last entry is dropped because only `#123` is valid. The third
    // exceeds the limits of 40 characters and 12 colors.
    const answer = [
      ['#fff', '#FFFFFF', 'white'],
      'nonsense',
      { name: 'x'.repeat(60), colors: Array.from({ length: 20 }, (_, i) => `#0000${10 + i}`) },
      { name: '<img src=x onerror=alert(1)>', colors: ['red', 'url(http://a)', '#123'] },
    ];
    const palettes = normalizePalettes(answer);
    expect(palettes).toHaveLength(2);
    expect(palettes[0]).toEqual({ name: 'Palette 1', colors: ['#ffffff'] });
    expect([palettes[1].name.length, palettes[1].colors.length]).toEqual([40, 12]);
    expect(normalizePalettes(Array(10).fill(['#000', '#fff']))).toHaveLength(8);
    expect(normalizePalettes({ a: 1 })).toEqual([]);
  });
});

const PALETTES = [
  ['#264653', '#2a9d8f', '#e9c46a', '#f4a261', '#e76f51'],
  ['#0b132b', '#1c2541', '#3a506b', '#5bc0be', '#ffffff'],
  ['#2b2d42', '#8d99ae', '#edf2f4', '#ef233c', '#d90429'],
];

/**
 * Gives falling counts, so three colors get 3, 2 and 1.
 */
const counted = (colors: string[]) => colors.map((color, i) => ({ color, count: colors.length - i }));

describe('recoloring with a palette', () => {
  const tints = ['#ff0000', '#ff4040', '#ff8080', '#ffbfbf', '#0000ff', '#4040ff', '#8080ff', '#bfbfff'];
  const flat = [
    '#7a1f1f',
    '#c0392b',
    '#e57368',
    '#1f4e7a',
    '#2980b9',
    '#7fb3d5',
    '#145a32',
    '#27ae60',
    '#a9dfbf',
    '#7d6608',
    '#f1c40f',
    '#fdf5c9',
  ];

  it.each([['tints', [...tints, '#000000', '#ffffff']] as const, ['flat colors', flat] as const])(
    'keeps shades and highlights apart: %s',
    (_, colors) => {
      // There are more colors than the five of each palette, so some must share a palette color
      // and differ only in shade.
      for (const palette of PALETTES)
        expect(new Set(paletteColorMap(counted([...colors]), palette).values()).size).toBe(colors.length);
    },
  );

  it('gives dark colors for dark ones, and the first ones of a palette that has more', () => {
    // Two artwork colors use two palette colors. The palette is cut before it is sorted, so
    // `#ff0000` drops out although it is darker than `#c0ffee`.
    const map = paletteColorMap(counted(['#eeeeee', '#222222']), ['#c0ffee', '#101040', '#ff0000']);
    expect([...map]).toEqual([
      ['#222222', '#101040'],
      ['#eeeeee', '#c0ffee'],
    ]);
    // With two palette colors for eight tints, at least four share one. The reds must still get
    // lighter in the same order.
    const shades = paletteColorMap(counted(tints), ['#c04020', '#2040c0']);
    const light = (color: string) => hexToLab(shades.get(color)!).l;
    expect(light('#ff0000')).toBeLessThan(light('#ff8080'));
    expect(light('#ff8080')).toBeLessThan(light('#ffbfbf'));
  });
});
