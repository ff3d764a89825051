import type { TextNode } from '../../../core/document/node';
import type { CharAttrs, ParaAttrs, TabStop } from '../../../core/document/text-types';

/** How much a text was enlarged: along its lines, from line to line, and in the height of its letters. */
interface TextScales {
  line: number;
  block: number;
  height: number;
  /** How wide letters have become for their height. */
  stretch: number;
}

type Attrs = CharAttrs & ParaAttrs;

/** The attributes that grow with a text that was enlarged, and by which of its scales. */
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
} as const satisfies Partial<Record<keyof Attrs, keyof TextScales>>;

const SIZE_KEYS = Object.keys(SIZES) as (keyof typeof SIZES)[];

/**
 * Attributes of characters or paragraphs with their sizes as they are seen: letters of 12 points that were doubled
 * measure 24, also when a hand has doubled them nearly.
 */
export function seenSizes<S extends object>(text: TextNode, attrs: S): S {
  return scaledSizes(attrs, textScales(text), 6);
}

/** Attributes with sizes as the text itself counts them, so that they are seen as asked for. */
export function ownSizes<S extends object>(text: TextNode, seen: S): S {
  const { line, block, height, stretch } = textScales(text);
  return scaledSizes(seen, { line: 1 / line, block: 1 / block, height: 1 / height, stretch: 1 / stretch });
}

/** Attributes of one text as another one counts them, so that they look the same there. */
export function sizesFor<S extends object>(text: TextNode, from: TextNode, attrs: S): S {
  const [to, own] = [textScales(text), textScales(from)];
  const factor = (key: keyof TextScales) => oneIfNearly(own[key] / to[key]);
  const scales = { line: factor('line'), block: factor('block'), height: factor('height') };
  return scaledSizes(attrs, { ...scales, stretch: factor('stretch') });
}

/** Sizes that differ by less are the same to anybody who looks, as after enlarging by hand and back. */
const SAME_SIZE = 0.005;

/** What attributes stated as seen are in a text, keeping its sizes where they look the same. */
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

/** How many points of those that are seen a point along the lines of a text measures. */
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
  // Slanted letters have no width of their own, and those along a path are squeezed each in another direction.
  const isSlanted = kind === 'path' || Math.abs(a * c + b * d) > 1e-6 * width * height;
  const stretch = isSlanted ? 1 : oneIfNearly(width / height);
  return vertical
    ? { line: height, block: width, height, stretch }
    : { line: width, block: height, height, stretch };
}

function scaleOf(x: number, y: number): number {
  const scale = Math.hypot(x, y);
  return scale > 1e-9 ? oneIfNearly(scale) : 1;
}

const oneIfNearly = (factor: number): number => (Math.abs(factor - 1) > 1e-9 ? factor : 1);
