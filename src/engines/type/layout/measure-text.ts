import type { TextNode } from '../../../core/document/node';
import type { ParaAttrs, ResolvedStyle } from '../../../core/document/text-types';
import { meterOf } from './font-meter';
import { TextEngineHooks } from './hooks';
import type { CharMetrics, LineMetrics, TypeMetrics } from './layout-types';
import { isJoinedScript } from './letter-joining';
import { paraAttrsAt } from './paragraphs';
import { automaticLeading, DEFAULT_TYPE_METRICS } from './settings';
import { baseStyle } from './styled-ranges';
import { convertCase } from './words';

/** Returns the width of letters relative to that in the font. */
export const widthScale = (style: ResolvedStyle): number => (style.horizontalScale ?? 100) / 100;

/** Returns the height of letters relative to that in the font. */
export const heightScale = (style: ResolvedStyle): number => (style.verticalScale ?? 100) / 100;

/** Converts a width that a `FontMeter` has measured to points. */
export function widthInPoints(measured: number, style: ResolvedStyle, size = style.fontSize): number {
  return ((measured * size) / 100) * widthScale(style);
}

/** Returns how far a style moves its characters above the baseline, in points. */
export function baselineShiftOf(style: ResolvedStyle, tm: TypeMetrics = DEFAULT_TYPE_METRICS): number {
  const { baselineShift, fontSize, position } = style;
  if (position === 'super') return baselineShift + fontSize * tm.superPos;
  if (position === 'sub') return baselineShift - fontSize * tm.subPos;
  return baselineShift;
}

export function scaledFontMetrics(style: ResolvedStyle) {
  const { ascent, descent } = meterOf(style).metrics();
  const scale = style.fontSize / 100;
  return {
    ascent: ascent * scale,
    descent: descent * scale,
    capHeight: heightOf('capHeight', style) * scale,
    xHeight: heightOf('xHeight', style) * scale,
  };
}

/**
 * Returns the height of letters for an em of 100. Uses the font's own value once it is loaded, else the
 * measured height of H or x.
 */
function heightOf(letters: 'capHeight' | 'xHeight', style: ResolvedStyle): number {
  return TextEngineHooks.letterHeights?.(style)[letters] || meterOf(style).metrics()[letters];
}

/** Returns the fraction of the em that a way of stating font sizes refers to. */
export function fontHeightScale(style: ResolvedStyle, reference: string): number {
  if (reference === 'cap') return heightOf('capHeight', style) / 100;
  if (reference === 'x') return heightOf('xHeight', style) / 100;
  return reference === 'icf' ? meterOf(style).ideographicFace() : 1;
}

/** Returns the tracking after a unit. There is none within connected scripts. */
export function trackingBehind({ sty, text }: CharMetrics, i: number): number {
  const { tracking, fontSize } = sty[i];
  return tracking && !isJoinedScript(text[i]) ? (tracking / 1000) * fontSize : 0;
}

/** Scripts from Hebrew to Khmer, in which the width of a letter depends on its neighbors. */
const SHAPED = /[\u0590-\u18af]/;

/** Returns the width of a text drawn as one string, including ligatures. */
export function measureJoinedWidth(string: string, style: ResolvedStyle): number {
  const width = meterOf(style).stringWidth(string);
  if (width === null) return measureTextWidth(string, style);
  return widthInPoints(width, style);
}

/**
 * Returns the width of a text in one style. Used for list markers, tab leaders, hyphens, and words in other
 * files.
 */
export function measureTextWidth(string: string, style: ResolvedStyle): number {
  const meter = meterOf(style);
  const text = style.caps === 'normal' ? string : convertCase(string, 'upper');
  let width = 0;
  let previous = '';
  for (const c of text) {
    width += meter.glyphAdvance(c) + (previous ? meter.pairKerning(previous, c) : 0);
    previous = c;
  }
  if (SHAPED.test(text)) width = meter.stringWidth(text) ?? width;
  const tracking = (style.tracking / 1000) * style.fontSize * text.length;
  return widthInPoints(width, style) + tracking;
}

/** Returns the width of a space at a font size. Letter spacing is measured in this unit. */
export function spaceWidth(style: ResolvedStyle, size: number): number {
  return widthInPoints(meterOf(style).glyphAdvance(' '), style, size);
}

/** Returns the width of a hyphen after a unit. */
export function hyphenWidth(chars: CharMetrics, index: number): number {
  const style = chars.sty[index];
  return style ? measureTextWidth('-', style) * (chars.size[index] / style.fontSize || 1) : 0;
}

/** Returns the distance between the baselines of lines in a style. */
export function leadingOf(style: ResolvedStyle, attrs: ParaAttrs): number {
  return style.leading ?? automaticLeading(attrs, style.fontSize);
}

/** Returns the maximum metrics of the units [start, end). If the range is empty, uses the unit at `start`. */
export function lineMetrics(chars: CharMetrics, start: number, end: number): LineMetrics | null {
  const { length } = chars.text;
  if (!length) return null;
  const from = Math.min(start, length - 1);
  let asc = chars.asc[from];
  let desc = chars.desc[from];
  let lead = chars.lead[from];
  for (let i = from + 1; i < end; i++) {
    if (chars.asc[i] > asc) asc = chars.asc[i];
    if (chars.desc[i] > desc) desc = chars.desc[i];
    if (chars.lead[i] > lead) lead = chars.lead[i];
  }
  return { asc, desc, lead, cap: 0.85 * asc, xh: 0.6 * asc };
}

/** Returns the metrics of a line without characters. */
export function defaultLineMetrics(node: TextNode): LineMetrics {
  const style = baseStyle(node);
  const { ascent, descent } = scaledFontMetrics(style);
  const scale = heightScale(style);
  return {
    asc: ascent * scale,
    desc: descent * scale,
    lead: leadingOf(style, paraAttrsAt(node, 0)),
    cap: 0.85 * ascent,
    xh: 0.6 * ascent,
  };
}
