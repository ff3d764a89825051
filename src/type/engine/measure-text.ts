/*
 * Measures a paragraph into parallel arrays with one entry per UTF-16 unit, and answers smaller
 * questions about widths and line heights. Each style span is first measured with its font; then
 * tate-chu-yoko (vertical) or kerning modes and desired spacing (horizontal) rework the arrays in
 * place, and East Asian spacing comes last. Each pass builds on the advances and kerning left by
 * the one before, so their order matters. Font values are for a size of 100, which is why they are
 * multiplied by the size and divided by 100 throughout.
 */
import type { TextNode } from '../../core/document/node';
import { isControlChar, isSpaceChar, isWordSpace, LINE_BREAK, SOFT_HYPHEN } from './characters';
import { joinedUnits } from './clusters';
import { applyMojikumi, isEastAsian } from './east-asian';
import { meterOf } from './font-meter';
import { TextEngineHooks } from './hooks';
import { DEFAULT_TYPE_METRICS, justificationSettings } from './settings';
import { baseStyle } from './styled-ranges';
import type {
  CharMetrics,
  LineMetrics,
  ParaAttrs,
  ResolvedStyle,
  TateChuYoko,
  TypeMetrics,
} from './text-types';

/** `len` units in one style. */
export interface StyleSpan {
  len: number;
  style: ResolvedStyle;
}

/** Measures one paragraph, with the line feed that ends it when there is one. */
export function measureParagraph(
  text: string,
  spans: readonly StyleSpan[],
  attrs: ParaAttrs,
  vertical: boolean,
  tm: TypeMetrics,
): CharMetrics {
  const chars = emptyMetrics(text, vertical, tm);
  // The spans have to cover the whole text, since the later passes read a style at each unit
  // without checking that there is one.
  let start = 0;
  for (const { len, style } of spans) {
    measureSpan(chars, start, start + len, style);
    start += len;
  }
  // Vertical text skips the kerning modes, and with them the rounding of widths and the desired
  // spacing of justification.
  if (vertical) applyTateChuYoko(chars);
  else applyKerningModes(chars, attrs);
  applyEastAsianSpacing(chars, attrs);
  return chars;
}

/** How far above the line a style sets its characters, in points. */
export function baselineShiftOf(style: ResolvedStyle, tm: TypeMetrics = DEFAULT_TYPE_METRICS): number {
  const { baselineShift, fontSize, position } = style;
  // With 12 points, a shift of 1 and a superPos of 0.25, the result is 1 + 3 = 4; a subPos of 0.25
  // would give 1 - 3 = -2.
  if (position === 'super') return baselineShift + fontSize * tm.superPos;
  if (position === 'sub') return baselineShift - fontSize * tm.subPos;
  return baselineShift;
}

export function scaledFontMetrics(style: ResolvedStyle) {
  const { ascent, descent, capHeight, xHeight } = meterOf(style).metrics();
  // An ascent of 80 at 12 points becomes 9.6. Vertical scale is not part of this;
  // defaultLineMetrics applies it afterwards.
  const scale = style.fontSize / 100;
  return {
    ascent: ascent * scale,
    descent: descent * scale,
    capHeight: capHeight * scale,
    xHeight: xHeight * scale,
  };
}

/** The part of the em that a way of stating font sizes measures. */
export function fontHeightScale(style: ResolvedStyle, reference: string): number {
  const meter = meterOf(style);
  if (reference === 'cap') return meter.metrics().capHeight / 100;
  if (reference === 'x') return meter.metrics().xHeight / 100;
  return reference === 'icf' ? meter.ideographicFace() : 1;
}

/** The width of a string in one style: of list markers, tab leaders and hyphens. */
export function measureTextWidth(string: string, style: ResolvedStyle): number {
  const meter = meterOf(style);
  const text = style.caps === 'normal' ? string : string.toUpperCase();
  let width = 0;
  let previous = '';
  for (const c of text) {
    width += meter.advance(c) + (previous ? meter.kern(previous, c) : 0);
    previous = c;
  }
  const tracking = (style.tracking / 1000) * style.fontSize * text.length;
  // Tracking is added after horizontal scaling and isn't scaled by it: two letters of 50 together
  // at 12 points make 6, and a tracking of 100 adds 2.4, so 8.4.
  return (((width * style.fontSize) / 100) * horizontalScale(style)) / 100 + tracking;
}

/** The width of a space in a style set at `size`: the unit of letter spacing. */
export function spaceWidth(style: ResolvedStyle, size: number): number {
  // A space of 25 in an unscaled style measures 3 at a size of 12.
  return (((meterOf(style).advance(' ') * horizontalScale(style)) / 100) * size) / 100;
}

/** The width of a hyphen that continues the unit at an index. */
export function hyphenWidth(chars: CharMetrics, index: number): number {
  const style = chars.sty[index];
  // The hyphen shrinks with its unit: a small capital of 8.4 in a 12 point style takes 0.7 of the
  // full width. A ratio of zero or NaN counts as 1, and an index without a style gives 0.
  return style ? measureTextWidth('-', style) * (chars.size[index] / style.fontSize || 1) : 0;
}

export function leadingOf(style: ResolvedStyle): number {
  // Automatic leading is 1.2 times the size, 14.4 for 12 points; applyDesiredSpacing replaces it
  // in paragraphs with their own justification.
  return style.leading ?? 1.2 * style.fontSize;
}

/** The tallest of the units [start, end); an empty stretch takes those of the unit there, if any. */
export function lineMetrics(chars: CharMetrics, start: number, end: number): LineMetrics | null {
  const { length } = chars.text;
  if (!length) return null;
  // A start at the very end of the text falls back on the last unit, so an empty stretch there
  // still has a height. Only a text without units gives null, and the caller then has to find a
  // height elsewhere.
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

/** The metrics of a line without characters. */
export function defaultLineMetrics(node: TextNode): LineMetrics {
  const style = baseStyle(node);
  const { ascent, descent } = scaledFontMetrics(style);
  const scale = (style.verticalScale ?? 100) / 100;
  return {
    asc: ascent * scale,
    desc: descent * scale,
    lead: leadingOf(style),
    cap: 0.85 * ascent,
    xh: 0.6 * ascent,
  };
}

/** A record in which nothing is measured yet; its lengths share one block of memory. */
function emptyMetrics(text: string, vertical: boolean, tm: TypeMetrics): CharMetrics {
  const n = text.length;
  // With 10 units the block holds 80 numbers, and array k starts at byte 80 * k. It begins as
  // zeros, which later passes rely on: an advance of 0 marks a unit that takes no room of its own.
  const { buffer } = new Float64Array(8 * n);
  const lengths = (k: number) => new Float64Array(buffer, 8 * k * n, n);
  return {
    tm,
    text,
    vertical,
    disp: new Array<string>(n).fill(''),
    sty: new Array<ResolvedStyle>(n),
    size: lengths(0),
    adv: lengths(1),
    gw: lengths(2),
    kern: lengths(3),
    manual: lengths(4),
    asc: lengths(5),
    desc: lengths(6),
    lead: lengths(7),
    glyph: null,
    gs: null,
    joined: joinedUnits(text),
    rot: null,
    tcy: null,
    kin: null,
    shaped: false,
    perGlyph: false,
  };
}

/**
 * Sets style and heights for the whole span at once, then size, advance and kerning unit by unit.
 * The kerning pair starts empty in each span, so the font's kerning is not looked up across a
 * change of style.
 */
function measureSpan(chars: CharMetrics, start: number, end: number, style: ResolvedStyle): void {
  if (start === end) return;
  const { text, vertical, tm, joined } = chars;
  const { fontSize } = style;
  const meter = meterOf(style);
  const heights = meter.metrics();
  const h = horizontalScale(style) / 100;
  const v = (style.verticalScale ?? 100) / 100;
  const tracking = (style.tracking / 1000) * fontSize;
  const manual = (style.kerning / 1000) * fontSize;
  // A vertical line is centred on its characters: 12 points unscaled reach 6 to either side.
  // Heights use the full font size, so superiors, inferiors and small capitals don't make a line
  // lower.
  const asc = vertical ? (fontSize * h) / 2 : ((heights.ascent * fontSize) / 100) * v;
  const desc = vertical ? asc : ((heights.descent * fontSize) / 100) * v;
  chars.sty.fill(style, start, end);
  chars.asc.fill(asc, start, end);
  chars.desc.fill(desc, start, end);
  chars.lead.fill(leadingOf(style), start, end);
  const sideways = vertical && style.verticalRoman;
  const positionFactor =
    style.position === 'super' ? tm.superSize : style.position === 'sub' ? tm.subSize : 1;
  let previous = '';
  let previousFactor = 0;
  for (let i = start; i < end; i++) {
    let character = text[i];
    if (joined) {
      // The first unit of a cluster carries its advance and kerning. The others get only a size,
      // and their zeros keep the cluster from being counted twice.
      if (joined[i]) {
        chars.size[i] = fontSize * positionFactor;
        continue;
      }
      if (joined[i + 1]) character = text.slice(i, clusterEnd(joined, i));
    }
    const small = style.caps === 'small' ? smallCap(character) : '';
    // Only letters that change are reduced: with a smallCaps of 0.7 at 12 points, "a" is set as
    // "A" at 8.4, while a typed "A" or a digit stays at 12.
    const factor = positionFactor * (small ? tm.smallCaps : 1);
    const size = fontSize * factor;
    chars.size[i] = size;
    chars.manual[i] = manual;
    if (character === '\n' || character === LINE_BREAK || character === SOFT_HYPHEN) {
      if (character === '\n') chars.disp[i] = character;
      // A soft hyphen keeps the previous character, so the letters around it are kerned as if it
      // weren't there; a line break ends the pair.
      if (character !== SOFT_HYPHEN) previous = '';
      continue;
    }
    const shown = small || (style.caps === 'all' ? capital(character) : character);
    chars.disp[i] = shown;
    const width = (meter.advance(shown) * size) / 100;
    chars.gw[i] = width * h;
    const turned = sideways && !isSpaceChar(character) && !isEastAsian(shown);
    if (turned) {
      chars.rot ??= new Uint8Array(text.length);
      chars.rot[i] = 1;
    }
    // Upright characters move the pen down by the scaled em, whatever their width; sideways ones
    // move it by their glyph width.
    chars.adv[i] = (vertical && !turned ? fontSize * v : width * h) + tracking;
    const kerns = !vertical || (turned && chars.rot?.[i - 1] === 1);
    // A pair is kerned only when both are equally large, since the font's value is scaled by one
    // size. In vertical text both also have to lie sideways.
    if (kerns && previous && previousFactor === factor) {
      chars.kern[i] = ((meter.kern(previous, shown) * size) / 100) * h;
    }
    previous = shown;
    previousFactor = factor;
  }
  // Shaping comes after the loop because it replaces glyphs, widths and kerning that the loop has
  // written.
  if (TextEngineHooks.shape?.(style, text, start, end, chars, meter.font)) chars.shaped = true;
}

const horizontalScale = (style: ResolvedStyle) => style.horizontalScale ?? 100;

function clusterEnd(joined: Uint8Array, start: number): number {
  // Reading past the end of the array gives undefined, which ends the loop at the end of the text.
  let end = start + 1;
  while (joined[end]) end++;
  return end;
}

/** The capital, unless it takes another number of units (as that of the sharp s does). */
function capital(character: string): string {
  const upper = character.toUpperCase();
  return upper.length === character.length ? upper : character;
}

/** The capital that stands for a small letter, or nothing for a character that stays as it is. */
function smallCap(character: string): string {
  // A letter whose capital has another length counts as unchanged, so it keeps its form and full
  // size.
  const upper = capital(character);
  return upper === character ? '' : upper;
}

/** Sets each run of such characters across one em of the column. */
function applyTateChuYoko(chars: CharMetrics): void {
  const { text, sty, adv } = chars;
  // The test for a zero advance leaves out the later units of a cluster; the loop below lets them
  // in once a group has begun.
  const belongs = (i: number) =>
    i < text.length && sty[i]?.tcy && adv[i] !== 0 && !isSpaceChar(text[i]) && !isControlChar(text[i]);
  for (let i = 0; i < text.length; i++) {
    if (!belongs(i)) continue;
    const start = i;
    let width = 0;
    const offsets: number[] = [];
    for (; belongs(i) || (i > start && chars.joined?.[i]); i++) {
      // Each unit's place is the width so far: three digits of 6 stand at 0, 6 and 12 in a group
      // of 18.
      offsets.push(width);
      width += chars.gw[i];
    }
    chars.tcy ??= new Array<TateChuYoko | null>(text.length).fill(null);
    for (let k = start; k < i; k++) {
      chars.tcy[k] = { s: start, w: width, off: offsets[k - start] };
      if (chars.rot) chars.rot[k] = 0;
      chars.kern[k] = 0;
      if (k === start) continue;
      chars.adv[k] = 0;
      chars.manual[k] = 0;
    }
    const style = sty[start];
    // The first unit advances for the whole group and the others by nothing: 12 points with a
    // tracking of 50 make 12.6, however many characters share the em.
    adv[start] = style.fontSize * ((style.verticalScale ?? 100) / 100 + style.tracking / 1000);
  }
}

function applyKerningModes(chars: CharMetrics, attrs: ParaAttrs): void {
  const { text, sty, adv, kern } = chars;
  for (let i = 0; i < text.length; i++) {
    const style = sty[i];
    // Nothing is left to do here, because measureSpan has already entered the font's own kerning
    // and unrounded widths.
    if (style.kernMode === 'metrics' && style.fractionalWidths !== false) continue;
    if (i > 0 && style.kernMode !== 'metrics') {
      chars.perGlyph = true;
      if (style.kernMode === 'none') kern[i] = 0;
      else kern[i] = opticalKern(chars, i) ?? kern[i];
    }
    // Rounding follows the choice of kerning, so optical values are rounded too: an advance of 6.6
    // becomes 7 and a kern of -0.6 becomes -1.
    if (style.fractionalWidths === false && adv[i]) {
      adv[i] = Math.round(adv[i]);
      kern[i] = Math.round(kern[i]);
      chars.perGlyph = true;
    }
  }
  // Coming after the rounding, desired spacing can make whole advances fractional again.
  if (attrs.justification) applyDesiredSpacing(chars, attrs);
}

function opticalKern(chars: CharMetrics, i: number): number | null {
  const { text, sty, adv, disp } = chars;
  const style = sty[i];
  // Both neighbours need the same style record and an advance above 0, which rules out units
  // inside clusters and pairs with a soft hyphen between them.
  if (sty[i - 1] !== style || !(adv[i] > 0) || !(adv[i - 1] > 0)) return null;
  if (isControlChar(text[i]) || isControlChar(text[i - 1])) return null;
  const kern = TextEngineHooks.opticalKern?.(style, disp[i - 1], disp[i]);
  // The hook answers in hundredths of an em: -5 at a size of 12 is -0.6 points.
  return kern == null ? null : (((kern * chars.size[i]) / 100) * horizontalScale(style)) / 100;
}

/** The desired spacing and the auto leading of a paragraph that sets its own justification. */
function applyDesiredSpacing(chars: CharMetrics, attrs: ParaAttrs): void {
  const settings = justificationSettings(attrs);
  const word = settings.wordDesired / 100;
  const letter = settings.letterDesired / 100;
  const glyph = settings.glyphDesired / 100;
  if (word !== 1 || letter !== 0 || glyph !== 1) chars.perGlyph = true;
  const { text, sty, adv, gw } = chars;
  for (let i = 0; i < text.length; i++) {
    const style = sty[i];
    // This stands before the test for an advance, so line feeds and other units without width get
    // the paragraph's leading as well.
    if (style.leading == null) chars.lead[i] = (style.fontSize * settings.autoLeading) / 100;
    if (!adv[i] || isControlChar(text[i])) continue;
    if (isWordSpace(text[i])) {
      // The whole advance of a word space is scaled, tracking included; glyph scaling and letter
      // spacing pass it by.
      adv[i] *= word;
      continue;
    }
    if (glyph !== 1) {
      chars.gs ??= new Float64Array(text.length).fill(1);
      chars.gs[i] = glyph;
      // The advance grows by the difference before gw is overwritten: a glyph of 6 at 110 percent
      // adds 0.6 and then measures 6.6. Tracking stays unscaled.
      adv[i] += gw[i] * (glyph - 1);
      gw[i] *= glyph;
    }
    // Letter spacing is a share of the word space: 10 percent of a space of 3 adds 0.3.
    if (letter !== 0) adv[i] += spaceWidth(style, chars.size[i]) * letter;
  }
}

function applyEastAsianSpacing(chars: CharMetrics, attrs: ParaAttrs): void {
  const { text, sty, adv, kern, size, vertical } = chars;
  for (let i = 0; i < text.length; i++) {
    const { tsume, akiBefore, akiAfter } = sty[i];
    if ((!tsume && !akiBefore && !akiAfter) || !adv[i] || isControlChar(text[i])) continue;
    if (tsume > 0 && !vertical) {
      const [left, right] = meterOf(sty[i]).sideBearings(chars.disp[i]);
      const share = (((Math.min(100, tsume) / 100) * size[i]) / 100) * (horizontalScale(sty[i]) / 100);
      kern[i] -= left * share;
      adv[i] -= (left + right) * share;
      chars.perGlyph = true;
    }
    // Space before goes into the kerning and space after into the advance; 0.25 em at a size of 12
    // is 3 points.
    if (akiBefore) kern[i] += akiBefore * size[i];
    if (akiAfter) adv[i] += akiAfter * size[i];
    if (akiBefore || akiAfter) chars.perGlyph = true;
  }
  const end = text.endsWith('\n') ? text.length - 1 : text.length;
  if (attrs.kinsoku === 'soft' || attrs.kinsoku === 'hard') {
    // There is one entry more than units, as breaks can stand at both ends. For "ab" and a line
    // feed, positions 0 to 2 are marked and 3 stays 0, since it belongs to the next paragraph.
    chars.kin = new Uint8Array(text.length + 1).fill(attrs.kinsoku === 'soft' ? 1 : 2, 0, end + 1);
  }
  if (attrs.mojikumi === 'basic' && applyMojikumi(text, 0, end, adv, kern, size)) chars.perGlyph = true;
}
