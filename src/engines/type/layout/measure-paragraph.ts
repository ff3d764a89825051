/*
 * Turns one paragraph of styled text into arrays with one entry per UTF-16 unit: size, advance,
 * glyph width, kerning, ascent, descent and leading. Every pass writes into the same `CharMetrics`
 * record, so their order matters. Each style span is measured from left to right, because kerning
 * at its start reads the last unit of the span before. Passes over the whole paragraph then adjust
 * spacing, connected scripts and direction. Letters are either marked to be drawn separately or,
 * in horizontal lines, corrected to the widths they have in joined words.
 */
import type { ParaAttrs, ResolvedStyle } from '../../../core/document/text-types';
import { COMPOSITE, isFraction, spelledOut } from '../fonts/letter-sets';
import { servingFace } from '../fonts/load-fonts';
import { bidiLevels } from './bidi-levels';
import {
  applyEastAsianSpacing,
  applyKerningModes,
  applyTateChuYoko,
  hasDesiredSpacing,
} from './character-spacing';
import { isGlueSpace, isLetter, isSpaceChar, LINE_BREAK, SOFT_HYPHEN } from './characters';
import { joinedUnits } from './clusters';
import { isEastAsian } from './east-asian';
import { meterOf } from './font-meter';
import { TextEngineHooks } from './hooks';
import { measureJoinedWords } from './joined-words';
import type { CharMetrics, TypeMetrics } from './layout-types';
import { type StyleSpan, withLeaningLetters } from './leaning-letters';
import { isJoinedScript } from './letter-joining';
import { heightScale, leadingOf, widthInPoints, widthScale } from './measure-text';
import { applyVerticalForms } from './vertical-forms';
import { amongCapitals } from './words';

/**
 * The kind of layout. Only horizontal lines are drawn as strings; otherwise each character is drawn
 * separately.
 */
export type TextFlow = 'lines' | 'vertical' | 'path';

/** Measures a paragraph, including the line feed at its end. */
export function measureParagraph(
  text: string,
  spans: readonly StyleSpan[],
  attrs: ParaAttrs,
  flow: TextFlow,
  tm: TypeMetrics,
): CharMetrics {
  const vertical = flow === 'vertical';
  const chars = emptyMetrics(text, vertical, tm);
  // Depends only on the paragraph, so if it holds, every span is marked in `perGlyph` and
  // `joinLetters` never runs.
  const spaced = hasDesiredSpacing(attrs) || (attrs.mojikumi === 'basic' && /[\u2e80-\uffef]/.test(text));
  let start = 0;
  for (const { len, style } of withLeaningLetters(text, spans)) {
    const end = start + len;
    const shaped = measureSpan(chars, start, end, style);
    chars.lead.fill(leadingOf(style, attrs), start, end);
    if (shaped) chars.shaped = true;
    if (shaped || spaced || standsAlone(style)) {
      // Allocated at the first span that needs it. A null `perGlyph` therefore means that no span
      // asked for separate glyphs.
      chars.perGlyph ??= new Uint8Array(text.length);
      chars.perGlyph.fill(1, start, end);
    } else if (flow === 'lines' && !style.tracking && !style.kerning) joinLetters(chars, start, end, style);
    start = end;
  }
  if (vertical) applyTateChuYoko(chars);
  else applyKerningModes(chars, attrs);
  applyEastAsianSpacing(chars, attrs);
  if (isJoinedScript(text)) measureJoinedWords(chars);
  if (vertical && standFromRight(chars)) chars.levels = null;
  // Read only now, since the line above may have set `levels` to null, in which case all kerning
  // stays. Clearing comes after the spacing passes so that it also covers values they leave at a
  // change of direction.
  const { levels, kern } = chars;
  // There is no kerning between letters of different directions.
  if (levels) for (let i = 1; i < text.length; i++) if (levels[i] !== levels[i - 1]) kern[i] = 0;
  return chars;
}

/** Whether right-to-left letters are upright in vertical text, where each one is below the previous one. */
function standFromRight({ text, levels, rot }: CharMetrics): boolean {
  // Odd levels run from right to left. A single upright letter of this kind is enough to drop the
  // levels of the whole paragraph.
  return !!levels?.some((level, i) => level % 2 === 1 && !rot?.[i] && isLetter(text[i]));
}

/** Creates a record without measurements. Its numeric arrays share one buffer. */
function emptyMetrics(text: string, vertical: boolean, tm: TypeMetrics): CharMetrics {
  const n = text.length;
  const joined = joinedUnits(text);
  const { buffer } = new Float64Array(8 * n);
  // The offset is in bytes, 8 per number. With 10 units, `gw` (k = 2) begins at byte 160 of 640.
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
    levels: bidiLevels(text, joined),
    joined,
    rot: null,
    tcy: null,
    kin: null,
    ligature: null,
    shaped: false,
    perGlyph: null,
  };
}

/** Measures a range with one style. Returns whether OpenType features were applied. */
function measureSpan(chars: CharMetrics, start: number, end: number, style: ResolvedStyle): boolean {
  if (start === end) return false;
  const { text, vertical } = chars;
  const { fontSize } = style;
  const meter = meterOf(style);
  const { ascent, descent } = meter.metrics();
  // Font metrics are for an em of 100. An ascent of 75 at 12 points and normal height gives 9
  // points.
  const scale = (fontSize / 100) * heightScale(style);
  const halfWidth = (fontSize * widthScale(style)) / 2;
  chars.sty.fill(style, start, end);
  // A vertical line extends sideways from its center, so both sides get half the em width: 6
  // points each at 12 points.
  chars.asc.fill(vertical ? halfWidth : ascent * scale, start, end);
  chars.desc.fill(vertical ? halfWidth : descent * scale, start, end);
  // Must precede the shaping hook and the vertical forms, which receive `chars` with the plain
  // widths already filled in.
  measureWidths(chars, start, end, style);
  const shaped = !!TextEngineHooks.shape?.(style, text, start, end, chars, meter.font);
  if (vertical) applyVerticalForms(chars, start, end, style);
  return shaped;
}

/** Measures the displayed characters of a range with one style, and the kerning between them. */
function measureWidths(chars: CharMetrics, start: number, end: number, style: ResolvedStyle): void {
  const { text, vertical, tm, joined } = chars;
  const { fontSize, caps, position } = style;
  const meter = meterOf(style);
  const h = widthScale(style);
  /** The advance of every character in a vertical line. */
  const column = fontSize * heightScale(style);
  const tracking = (style.tracking / 1000) * fontSize;
  const manual = (style.kerning / 1000) * fontSize;
  const positionFactor = position === 'super' ? tm.superSize : position === 'sub' ? tm.subSize : 1;
  const bundled = !!servingFace(style)?.face.url;
  // Kerning continues across ranges that have the same font, such as those with different colors.
  const goesOn = start > 0 && meterOf(chars.sty[start - 1]) === meter;
  let previous = goesOn ? chars.disp[start - 1] : '';
  let previousSize = goesOn ? chars.size[start - 1] : 0;
  for (let i = start; i < end; i++) {
    // The first unit of a cluster carries its text and whole width. The others keep an advance of
    // 0 and an empty `disp`, and only take over the size.
    if (joined?.[i]) {
      chars.size[i] = chars.size[i - 1];
      continue;
    }
    const typed = joined?.[i + 1] ? text.slice(i, clusterEnd(joined, i)) : text[i];
    const isSpelledOut = bundled && COMPOSITE.test(typed) && (!isFraction(typed) || meter.drawsFractions());
    const character = isSpelledOut ? spelledOut(typed) : typed;
    const shown = caps === 'normal' ? character : amongCapitals(character);
    // Small capitals shrink only characters that the conversion changed. Digits and typed capitals
    // keep the full size.
    const size = fontSize * positionFactor * (caps === 'small' && shown !== character ? tm.smallCaps : 1);
    chars.size[i] = size;
    chars.manual[i] = manual;
    // These units keep a width of 0. A soft hyphen leaves `previous` alone, so the letters on
    // either side of it are still kerned with each other; after a line break, kerning starts
    // afresh.
    if (typed === '\n' || typed === LINE_BREAK || typed === SOFT_HYPHEN) {
      if (typed === '\n') chars.disp[i] = typed;
      if (typed !== SOFT_HYPHEN) previous = '';
      continue;
    }
    chars.disp[i] = shown;
    const width = (meter.glyphAdvance(shown) * size) / 100;
    chars.gw[i] = width * h;
    // A spelled-out character gets tracking for each of its letters. Tracking of 50 at 12 points
    // is 0.6 points, so three letters add 1.8. `gw` stays without tracking.
    chars.adv[i] = (vertical ? column : width * h) + tracking * (isSpelledOut ? character.length : 1);
    // Kerning is stored at the second character of a pair. Pairs of different sizes, such as a
    // capital beside a small capital, get none.
    if (!vertical && previous && previousSize === size)
      chars.kern[i] = ((meter.pairKerning(previous, shown) * size) / 100) * h;
    previous = shown;
    previousSize = size;
  }
}

/** Whether characters of a style are drawn separately, because they are rotated or have special spacing. */
export function standsAlone(style: ResolvedStyle): boolean {
  // `fractionalWidths` must be exactly false; an undefined value doesn't separate the characters.
  const { rotation, kernMode, fractionalWidths, tsume, akiBefore, akiAfter } = style;
  return (
    !!rotation || kernMode !== 'metrics' || fractionalWidths === false || !!(tsume || akiBefore || akiAfter)
  );
}

/** Adjusts the positions of letters to those in words that are drawn as one string. */
function joinLetters(chars: CharMetrics, start: number, end: number, style: ResolvedStyle): void {
  const { text, disp, size, adv, levels } = chars;
  const meter = meterOf(style);
  // If nothing in the paragraph is displayed differently from what was typed, a slice of `text`
  // equals the joined `disp` entries and saves building the string.
  const verbatim = style.caps === 'normal' && !text.includes(SOFT_HYPHEN) && !COMPOSITE.test(text);
  // If `from` is itself a space or other word end, `to` doesn't move. The step of at least 1 keeps
  // the loop from standing still.
  for (let from = start, to = from; from < end; from = Math.max(to, from + 1)) {
    // A run of 150 letters is measured in parts of 64, 64 and 22.
    const longest = Math.min(end, from + LONGEST_WORD);
    const goesOn = (i: number) =>
      size[i] === size[from] && levels?.[i] === levels?.[from] && !endsWord(text[i]);
    for (to = from; to < longest && goesOn(to); ) to++;
    if (to - from < 2) continue;
    const characters = disp.slice(from, to);
    const changes = meter.joining(verbatim ? text.slice(from, to) : characters.join(''), characters);
    if (!changes) continue;
    chars.ligature ??= new Float64Array(text.length);
    for (let k = 0; k < changes.length; k++) {
      const change = widthInPoints(changes[k], style, size[from]);
      // A change of -5 at 10 points and normal width is -0.5 points. It is added to the advance
      // and also kept in `ligature`, so the share that comes from joining stays known.
      chars.ligature[from + k] = change;
      adv[from + k] += change;
    }
  }
}

/** Maximum length of a measured part, for text without spaces. */
const LONGEST_WORD = 64;

/**
 * Every East Asian character ends a word, so such text never forms a run of two or more.
 */
export const endsWord = (c: string) =>
  isSpaceChar(c) || isGlueSpace(c) || c === '\n' || c === LINE_BREAK || isEastAsian(c);

function clusterEnd(joined: Uint8Array, start: number): number {
  // Reading past the end of the array gives undefined, which ends the loop. For [0, 1, 1, 0] and a
  // start of 0, the result is 3.
  let end = start + 1;
  while (joined[end]) end++;
  return end;
}
