import type { TextNode } from '../../../core/document/node';
import type { AreaOptions, CharAttrs, ParaAttrs, TabStop } from '../../../core/document/text-types';

/** The scale of a text: along its lines, across them, and of its own width and height. */
interface TextScales {
  line: number;
  block: number;
  width: number;
  height: number;
  /** Ratio of letter width to height. */
  stretch: number;
}

type Attrs = CharAttrs & ParaAttrs & AreaOptions & Pick<TextNode, 'width' | 'height'>;

/** Attributes that are scaled with the text, and the scale that applies to each. */
const SIZES = {
  fontSize: 'height',
  leading: 'height',
  baselineShift: 'height',
  horizontalScale: 'stretch',
  indentLeft: 'line',
  indentRight: 'line',
  indentFirst: 'line',
  tabs: 'line',
  spaceBefore: 'block',
  spaceAfter: 'block',
  width: 'width',
  height: 'height',
  columnGutter: 'width',
  rowGutter: 'height',
  inset: 'height',
  minBaseline: 'height',
} as const satisfies Partial<Record<keyof Attrs, keyof TextScales>>;

const SIZE_KEYS = Object.keys(SIZES) as (keyof typeof SIZES)[];

/**
 * Returns attributes with their visible sizes. For example, 12 pt letters in a text scaled to 200% are 24 pt.
 * Also rounds scales that are almost exact.
 */
export function seenSizes<S extends object>(text: TextNode, attrs: S): S {
  return scaledSizes(attrs, textScales(text), 6);
}

/** Converts visible sizes to those that the text needs for them. */
export function ownSizes<S extends object>(text: TextNode, seen: S): S {
  return scaledSizes(seen, scalesBetween(UNSCALED, textScales(text)));
}

/** Converts attributes of one text for another, so that they look the same there. */
export function sizesFor<S extends object>(text: TextNode, from: TextNode, attrs: S): S {
  return scaledSizes(attrs, scalesBetween(textScales(from), textScales(text)));
}

const UNSCALED: TextScales = { line: 1, block: 1, width: 1, height: 1, stretch: 1 };

function scalesBetween(from: TextScales, to: TextScales): TextScales {
  const factor = (key: keyof TextScales) => oneIfNearly(from[key] / to[key]);
  return {
    line: factor('line'),
    block: factor('block'),
    width: factor('width'),
    height: factor('height'),
    stretch: factor('stretch'),
  };
}

/** Differences below this aren't visible, such as after scaling by hand and back. */
const SAME_SIZE = 0.005;

/** Converts visible sizes for a text. Keeps its own value if that looks the same. */
export function statedSizes<S extends object>(text: TextNode, own: Partial<Attrs>, stated: S): S {
  const sizes = ownSizes(text, stated) as S & Partial<Attrs>;
  if (sizes === stated) return stated;
  const scales = textScales(text);
  const kept: Record<string, unknown> = {};
  for (const key of SIZE_KEYS) {
    const isSame = (a: number, b: number) => Math.abs(a - b) * scales[SIZES[key]] < SAME_SIZE;
    const [mine, asked] = [own[key], sizes[key]];
    if (typeof mine === 'number' && typeof asked === 'number' && isSame(mine, asked)) kept[key] = mine;
    if (Array.isArray(mine) && Array.isArray(asked))
      kept[key] = asked.map(stop => {
        const known = mine.find(({ pos }) => isSame(pos, stop.pos));
        return known ? { ...stop, pos: known.pos } : stop;
      });
  }
  return { ...sizes, ...kept };
}

/** Returns the visible length of one point along the lines of a text. */
export const lineScale = (text: TextNode): number => textScales(text).line;

function scaledSizes<S extends object>(attrs: S, scales: TextScales, digits = 12): S {
  const changed: Record<string, unknown> = {};
  for (const key of SIZE_KEYS) {
    const factor = scales[SIZES[key]];
    if (factor === 1) continue;
    const scaled = (size: number) => Number((size * factor).toPrecision(digits));
    const value = (attrs as Record<string, unknown>)[key];
    if (typeof value === 'number') changed[key] = scaled(value);
    else if (Array.isArray(value))
      changed[key] = value.map((stop: TabStop) => ({ ...stop, pos: scaled(stop.pos) }));
  }
  return Object.keys(changed).length ? { ...attrs, ...changed } : attrs;
}

function textScales({ transform: [a, b, c, d], vertical, kind }: TextNode): TextScales {
  const width = scaleOf(a, b);
  const height = scaleOf(c, d);
  // Slanted letters have no separate width, and on a path each letter is distorted differently.
  const isSlanted = kind === 'path' || Math.abs(a * c + b * d) > 1e-6 * width * height;
  const stretch = isSlanted ? 1 : oneIfNearly(width / height);
  return vertical
    ? { line: height, block: width, width, height, stretch }
    : { line: width, block: height, width, height, stretch };
}

function scaleOf(x: number, y: number): number {
  const scale = Math.hypot(x, y);
  return scale > 1e-9 ? oneIfNearly(scale) : 1;
}

const oneIfNearly = (factor: number): number => (Math.abs(factor - 1) > 1e-9 ? factor : 1);
