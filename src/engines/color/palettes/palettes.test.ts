/*
 * Checks the palette functions from hex text to hex text: harmonies, variations, maps that recolor
 * a whole set of colors, and changes of single colors. The maps take colors with their counts,
 * since the counts influence which color leads. Most expected values are exact, so a change in
 * rounding or in letter case shows up here.
 */
import { describe, expect, it } from 'vitest';
import { wrap } from '../../../base/plug';
import { colorConverter } from '../../paint/color';
import {
  adjustColor,
  type ColorBalance,
  colorMapper,
  grayInk,
  isPreservedColor,
  saturateColor,
} from './color-changes';
import { harmonyColors } from './harmonies';
import { clusterColorsLab, harmonyRecolorMap, nearestColorMap, reduceColorsMap } from './recolor-maps';
import { colorVariations, warmCoolShift } from './variations';

/**
 * Gives the first color the highest count: three colors get 3, 2 and 1. The order of the arguments
 * is thus their order by frequency.
 */
const counts = (...colors: string[]) => colors.map((color, i) => ({ color, count: colors.length - i }));

// The base color isn't always first: `analogous` starts at -30 degrees. A gray has no saturation,
// so turning its hue leaves it alone, and an unknown rule falls back to the first one,
// `complementary`.
it.each([
  ['complementary', '#FF0000', ['#ff0000', '#00ffff']],
  ['analogous', '#ff0000', ['#ff0080', '#ff0000', '#ff8000']],
  ['accent', '#ff0000', ['#ff0080', '#ff0000', '#ff8000', '#00ffff']],
  ['shades', '#ff0000', ['#ff0000', '#cc0000', '#990000', '#660000', '#330000']],
  ['tints', '#ff0000', ['#ff0000', '#ff4040', '#ff8080', '#ffb3b3', '#ffe0e0']],
  ['contrast', '#ff0000', ['#ff0000', '#400000', '#00ffff']],
  ['triad', '#808080', ['#808080', '#808080', '#808080']],
  ['no such rule', '#00ff00', ['#00ff00', '#ff00ff']],
])('the rule %s finds colors for %s', (rule, base, colors) => {
  expect(harmonyColors(base, rule)).toEqual(colors);
});

it('variations lead from one end through the color to the other', () => {
  expect(colorVariations('#FF0000', 'tints', 2)).toEqual([
    '#000000',
    '#800000',
    '#ff0000',
    '#ff8080',
    '#ffffff',
  ]);
  // With a last argument of 0, all variations equal the color. The set checks this without
  // depending on how many there are.
  expect(new Set(colorVariations('#3366cc', 'vividMuted', 3, 0))).toEqual(new Set(['#3366cc']));
  // The muted end loses its saturation but keeps the brightness, which is the highest channel, cc.
  expect(colorVariations('#3366cc', 'vividMuted', 1)[0]).toBe('#cccccc');
  // The warmest hue doesn't change. From there, both directions to the coolest one are equally long.
  expect([warmCoolShift('#402000', 1), warmCoolShift('#402000', -1)]).toEqual(['#402000', '#400040']);
});

describe('reducing colors', () => {
  const reds = [
    { color: '#dd0000', count: 9 },
    { color: '#ee1111', count: 2 },
    { color: '#cc0505', count: 1 },
    { color: '#bb0000', count: 1 },
    { color: '#0000ff', count: 1 },
  ];

  it('keeps the heaviest of those that look alike, and the brightness of the others', () => {
    // The reds form one group and blue the other. `#ee1111` takes hue and saturation from
    // `#dd0000`, the most frequent red, but keeps its own brightness ee.
    const map = reduceColorsMap(reds, 2);
    expect(Object.fromEntries(map)).toEqual({
      '#dd0000': '#dd0000',
      '#ee1111': '#ee0000',
      '#cc0505': '#cc0000',
      '#bb0000': '#bb0000',
      '#0000ff': '#0000ff',
    });
  });

  it('gives colors that go with a black outline grays as bright as they look', () => {
    // The gray follows from the weighted brightness of red: 0.299 * 255 is about 76, or 4c.
    expect([...reduceColorsMap(counts('#000000', '#ff0000'), 1).values()]).toEqual(['#000000', '#4c4c4c']);
  });

  it('makes no more groups than there are colors', () => {
    expect(clusterColorsLab(reds, 99).centers).toHaveLength(5);
    expect(clusterColorsLab([], 3)).toEqual({ centers: [], assign: new Map() });
  });
});

it('a harmony is handed out by hue, and dark colors stay dark', () => {
  // Red is the most frequent color and stays. Both blues move to its complement, cyan, where
  // `#000080` keeps its brightness of 80.
  const map = harmonyRecolorMap(counts('#ff0000', '#0000ff', '#000080'), 'complementary');
  expect([...map.values()]).toEqual(['#ff0000', '#00ffff', '#008080']);
  expect(harmonyRecolorMap([], 'triad').size).toBe(0);
  // Black outlines are the most frequent color.
  const drawing = harmonyRecolorMap(counts('#000000', '#ff0000', '#00ff00'), 'complementary');
  // Black stays black although it has the highest count, and red serves as the base of the harmony
  // instead.
  expect([...drawing.values()]).toEqual(['#000000', '#ff0000', '#00ffff']);
});

it('a library gives each color its nearest one; an empty one leaves them', () => {
  // The results are in lowercase, even if the library is not. The same holds for the keys below.
  expect([...nearestColorMap(counts('#f00000'), ['#00FF00', '#FF0000']).values()]).toEqual(['#ff0000']);
  expect([...nearestColorMap(counts('#F00000'), [])]).toEqual([['#f00000', '#f00000']]);
});

describe('changing single colors', () => {
  // Changes nothing by itself. Each case overrides only the fields it is about.
  const balance: ColorBalance = {
    mode: 'rgb',
    r: 0,
    g: 0,
    b: 0,
    c: 0,
    m: 0,
    y: 0,
    k: 0,
    gray: 0,
    convert: false,
  };

  // In the first case, red would be 16 + 255 and blue 48 - 255, so both end at their limits.
  // Without `convert`, grayscale mode leaves red alone, but it darkens `#808080` by 10 points of
  // black: 128 - 25.5 gives 67 in hex.
  it.each<[string, Partial<ColorBalance>, string]>([
    ['#102030', { r: 100, b: -100 }, '#ff2000'],
    ['#ff0000', { mode: 'cmyk', m: -50 }, '#ff8000'],
    ['#ff0000', { mode: 'grayscale', gray: 50 }, '#ff0000'],
    ['#ff0000', { mode: 'grayscale', convert: true }, '#4c4c4c'],
    ['#808080', { mode: 'grayscale', gray: 10 }, '#676767'],
    // Colors aren't converted to inks and back without a change.
    ['#ff0000', { mode: 'cmyk' }, '#ff0000'],
  ])('balances %s by %j', (color, change, expected) => {
    expect(adjustColor(color, { ...balance, ...change }).color).toBe(expected);
  });

  it('keeps to the inks that a color was mixed of, and makes grays for a press of black ink', () => {
    const inks = { c: 10, m: 60, y: 0, k: 0 };
    const more = adjustColor('#e060f0', { ...balance, mode: 'cmyk', m: 20 }, inks);
    // The change is added to the given inks, 60 + 20, rather than to inks derived from the hex
    // color.
    expect(more.cmyk).toEqual({ ...inks, m: 80 });
    const end = wrap(colorConverter, 'isForPress', () => () => true);
    // Red has about 30 percent of the brightness of white, which leaves 70 percent black ink.
    expect(grayInk('#ff0000').cmyk).toEqual({ c: 0, m: 0, y: 0, k: 70 });
    expect([grayInk('#000000').color, grayInk('#ffffff')]).toEqual(['#000000', { color: '#ffffff' }]);
    const black = { c: 0, m: 0, y: 0, k: 40 };
    // A color that is already pure black ink is kept, so the very same object comes back.
    expect(grayInk('#999999', black).cmyk).toBe(black);
    end();
  });

  it('saturates, shifts and preserves', () => {
    // The second color has a brightness of about 137.6. Doubling the distances from it moves a0
    // (160) to about 182 and 80 (128) to about 118.
    expect([saturateColor('#ff0000', -100), saturateColor('#a08080', 100)]).toEqual(['#4c4c4c', '#b67676']);
    const map = new Map([['#ff0000', '#00ff00']]);
    expect(colorMapper(map)('#FF0000')).toBe('#00ff00');
    // The map applies before the shift: red becomes green at 120 degrees, then magenta at 300.
    expect(colorMapper(map, { h: 180, s: 0, b: 0 })('#ff0000')).toBe('#ff00ff');
    const preserved = (hex: string, kind: string) =>
      isPreservedColor(hex, { white: false, black: false, grays: false, [kind]: true });
    // Channels may differ by up to 2 in a gray. White and black don't count as grays, since they
    // have their own options.
    expect(['#7f8081', '#ffffff', '#000000', '#808480'].map(hex => preserved(hex, 'grays'))).toEqual([
      true,
      false,
      false,
      false,
    ]);
    expect([preserved('#010101', 'black'), preserved('#050505', 'black')]).toEqual([true, false]);
    // The lowest channel decides: fc (252) is above the limit of 251, while fb is exactly on it.
    expect([preserved('#fcfcfc', 'white'), preserved('#fbffff', 'white')]).toEqual([true, false]);
  });
});
