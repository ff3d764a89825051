import type { StyleFields, Swatch } from './node';
import type { SolidPaint } from './paint-types';
import type { CharAttrs, ParaAttrs } from './text-types';

const solid = (color: string): SolidPaint => Object.freeze({ type: 'solid', color });

/** The style of new artwork until the user changes it: white fill, thin black stroke. */
export const DEFAULT_STYLE: Readonly<StyleFields> = Object.freeze({
  fill: solid('#ffffff'),
  stroke: solid('#000000'),
  strokeWidth: 1,
  strokeCap: 'butt',
  strokeJoin: 'miter',
  miterLimit: 10,
  strokeAlign: 'center',
  dash: Object.freeze([]) as unknown as number[],
  dashOffset: 0,
  arrowStart: null,
  arrowEnd: null,
  opacity: 1,
  blendMode: 'normal',
  effects: Object.freeze([]) as unknown as [],
});

export const STYLE_KEYS = Object.freeze(Object.keys(DEFAULT_STYLE)) as readonly (keyof StyleFields)[];

/** The highlight colors of layers, taken in turn. */
export const LAYER_COLORS: readonly string[] = Object.freeze([
  '#4f80ff',
  '#ff4f4f',
  '#4fc24f',
  '#4fb8ff',
  '#ff4fd8',
  '#ffc34f',
  '#9b6bff',
  '#ff8a3d',
  '#3dd1b8',
]);

export const CHAR_DEFAULTS: Readonly<CharAttrs> = Object.freeze({
  fontFamily: 'Inter',
  fontWeight: 400,
  fontStyle: 'normal',
  fontSize: 12,
  leading: null,
  tracking: 0,
  baselineShift: 0,
  horizontalScale: 100,
  verticalScale: 100,
  underline: false,
  strike: false,
  underlineStyle: null,
  strikeStyle: null,
  caps: 'normal',
  kerning: 0,
  kernMode: 'metrics',
  fractionalWidths: true,
  noBreak: false,
  rotation: 0,
  position: 'normal',
  ligatures: true,
  contextual: true,
  discretionary: false,
  swash: false,
  stylistic: false,
  stylisticSets: null,
  titling: false,
  ordinals: false,
  fractions: false,
  figures: 'default',
  otPosition: 'default',
  altGlyph: null,
  language: 'en-US',
  verticalRoman: false,
  tcy: false,
  tsume: 0,
  akiBefore: 0,
  akiAfter: 0,
  charStyle: null,
});

export const PARA_DEFAULTS: Readonly<ParaAttrs> = Object.freeze({
  align: 'left',
  indentLeft: 0,
  indentRight: 0,
  indentFirst: 0,
  spaceBefore: 0,
  spaceAfter: 0,
  tabs: null,
  list: null,
  opticalMargin: false,
  hangingPunctuation: false,
  hyphenate: false,
  hyphenation: null,
  justification: null,
  composer: 'single',
  kinsoku: 'none',
  mojikumi: 'none',
  burasagari: 'none',
  paraStyle: null,
});

/** Paragraph attributes of new text, which breaks all lines of a paragraph together. */
export const TEXT_PARA_DEFAULTS: Readonly<ParaAttrs> = Object.freeze({ ...PARA_DEFAULTS, composer: 'every' });

const GRAYS = [
  ['White', '#ffffff'],
  ['Gray 10%', '#e6e6e6'],
  ['Gray 20%', '#cccccc'],
  ['Gray 30%', '#b3b3b3'],
  ['Gray 40%', '#999999'],
  ['Gray 50%', '#808080'],
  ['Gray 60%', '#666666'],
  ['Gray 70%', '#4d4d4d'],
  ['Gray 80%', '#333333'],
  ['Gray 90%', '#1a1a1a'],
  ['Black', '#000000'],
];

const COLORS = [
  ['Red', '#ed1c24'],
  ['Vermilion', '#f15a24'],
  ['Orange', '#f7931e'],
  ['Amber', '#fbb03b'],
  ['Yellow', '#fcee21'],
  ['Lime', '#d9e021'],
  ['Leaf', '#8cc63f'],
  ['Green', '#39b54a'],
  ['Emerald', '#009245'],
  ['Teal', '#006837'],
  ['Aqua', '#22b573'],
  ['Cyan', '#00a99d'],
  ['Sky', '#29abe2'],
  ['Blue', '#0071bc'],
  ['Navy', '#2e3192'],
  ['Indigo', '#1b1464'],
  ['Violet', '#662d91'],
  ['Purple', '#93278f'],
  ['Magenta', '#9e005d'],
  ['Rose', '#d4145a'],
  ['Pink', '#ed1e79'],
  ['Salmon', '#f7a194'],
  ['Peach', '#fbc6a4'],
  ['Sand', '#c69c6d'],
  ['Brown', '#8c6239'],
  ['Chocolate', '#603813'],
  ['Olive', '#736357'],
  ['Slate', '#534741'],
];

const solidSwatches = (prefix: string, list: string[][]): Swatch[] =>
  list.map(([name, color], i) => ({ id: `${prefix}${i}`, name, paint: { type: 'solid', color } }));

const gradientSwatch = (
  id: string,
  name: string,
  type: 'linear' | 'radial',
  angle: number,
  stops: [number, string][],
): Swatch => ({
  id,
  name,
  paint: { type, angle, stops: stops.map(([offset, color]) => ({ offset, color, opacity: 1 })) },
});

/** The swatches of every new document. Copy them for each one. */
export const DEFAULT_SWATCHES: readonly Swatch[] = Object.freeze([
  ...solidSwatches('sw-g', GRAYS),
  ...solidSwatches('sw-c', COLORS),
  gradientSwatch('sw-grad-bw', 'White, Black', 'linear', 0, [
    [0, '#ffffff'],
    [1, '#000000'],
  ]),
  gradientSwatch('sw-grad-radial', 'Radial Fade', 'radial', 0, [
    [0, '#ffffff'],
    [1, '#000000'],
  ]),
  gradientSwatch('sw-grad-sunset', 'Sunset', 'linear', 90, [
    [0, '#fbb03b'],
    [0.5, '#ed1e79'],
    [1, '#662d91'],
  ]),
  gradientSwatch('sw-grad-ocean', 'Ocean', 'linear', 0, [
    [0, '#29abe2'],
    [1, '#2e3192'],
  ]),
]);
