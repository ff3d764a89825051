import type { TextNode } from '../core/document/node';
import type { ResolvedStyle } from '../core/document/text-types';
import { multiplyMatrix, translateMatrix } from '../core/geometry/matrix';
import type { Matrix } from '../core/geometry/types';
import { hasOpenTypeFeatures } from '../engines/type/fonts/features';
import { leaningPlace } from '../engines/type/fonts/synthetic-italic';
import { coveredStretches } from '../engines/type/layout/bidi-levels';
import { type DecorationRect, glyphDecorations, lineDecorations } from '../engines/type/layout/decorations';
import { layoutText } from '../engines/type/layout/layout';
import {
  COVERED,
  type PlacedGlyph,
  type TextLayout,
  type TextLine,
} from '../engines/type/layout/layout-types';
import { isJoinedScript } from '../engines/type/layout/letter-joining';
import { standsAlone } from '../engines/type/layout/measure-paragraph';
import { baselineShiftOf, heightScale, widthScale } from '../engines/type/layout/measure-text';
import { pieceGlyphs, withExtras } from '../engines/type/layout/placed-glyphs';
import {
  pieceString,
  type TextPiece,
  textPieces,
  withoutOuterSpaces,
} from '../engines/type/layout/text-strings';
import { isRaised } from '../engines/type/layout/vertical-forms';
import { withWholeFractions } from './whole-fractions';

/** A string in one style that a file can hold as text, or a single character with its own place. */
export interface OutputTextRun {
  text: string;
  style: ResolvedStyle;
  size: number;
  /**
   * From the run's space, whose origin is the start of its baseline, to the space of the text. Includes the
   * slant of a synthetic italic, which is written in the upright face.
   */
  m: Matrix;
  /** The baseline shift of the run, upwards. */
  shift: number;
  /**
   * Space to add after each letter (`tracking`) and to each space (`widening`). In the run's space, like
   * `span`.
   */
  tracking: number;
  widening: number;
  /** There is white space between this run and the previous one. */
  isApart: boolean;
  /** The run starts exactly where the previous one ends, so any font places it correctly. */
  goesOn: boolean;
  /**
   * The width of the run in the layout, if kerning makes it differ from the sum of the letters; else 0. Also
   * 0 with tracking, since programs disagree on whether the gap after the last letter counts.
   */
  span: number;
  /** The character stands in a column and has the vertical form of its font, as brackets do. */
  isColumn?: boolean;
  /** The string runs from right to left. Its space still begins at its left end. */
  rtl?: boolean;
}

/** An underline or strikethrough. */
export interface OutputTextBar extends DecorationRect {
  style: ResolvedStyle;
  /** The space of the line, if it isn't that of the text. */
  m?: Matrix;
}

export interface OutputText {
  runs: OutputTextRun[];
  bars: OutputTextBar[];
}

/**
 * Splits a text into strings for a file, each as long as the layout allows. `byWord` places each word of a
 * justified line separately, for programs that can't widen spaces. `byColumn` marks characters that need the
 * vertical forms of their font, for programs that support them.
 */
export function outputTextRuns(node: TextNode, { byWord = false, byColumn = false } = {}): OutputText {
  const layout = layoutText(node);
  const runs: OutputTextRun[] = [];
  let end = 0;
  const bars: OutputTextBar[] = [];
  for (const line of layout.lines) {
    const parts: PlacedRun[] = [];
    for (const piece of (byWord && wholeLine(layout, line)) || textPieces(layout, line, true)) {
      if (piece.string && layout.text[piece.start] === '\t') continue;
      if (piece.string)
        for (const part of byWord ? wordsOf(layout, line, piece) : [piece])
          parts.push(stringRun(layout, line, part, byWord));
      else {
        const words = byWord ? plainWords(layout, line, piece) : [];
        const glyphs = pieceGlyphs(layout, line, piece);
        const single = glyphs.filter(({ i }) => !words.some(({ start, end }) => start <= i && i < end));
        const runOf = byColumn && layout.vertical ? columnGlyphRun : glyphRun;
        parts.push(...words.map(word => stringRun(layout, line, word, true)));
        parts.push(...(byWord ? withWholeFractions(single) : single).map(runOf));
        if (words.length) parts.sort((a, b) => a.i - b.i);
        for (const glyph of glyphs)
          bars.push(
            ...glyphDecorations(layout, glyph).map(rect => ({ ...rect, style: glyph.style, m: glyph.m })),
          );
      }
    }
    for (const { style, rects } of lineDecorations(layout, line))
      bars.push(...rects.map(rect => ({ ...rect, style })));
    let followsExtra = false;
    let isFirst = true;
    for (const { i, run, isExtra = false } of withExtras(layout, line, parts, glyphRun)) {
      if (!run.text.trim()) continue;
      const isApart = followsExtra || /\s/.test(layout.text.slice(end, i));
      const goesOn = !isFirst && !isExtra && !followsExtra && flowsOn(layout, line, end, i);
      runs.push({ ...run, isApart, goesOn });
      isFirst = false;
      end = isExtra ? i : i + run.text.length;
      followsExtra = isExtra;
    }
  }
  return { runs, bars };
}

/** A run with the index of its first character. */
export interface PlacedRun {
  i: number;
  run: Omit<OutputTextRun, 'isApart' | 'goesOn'>;
  isExtra?: boolean;
}

/**
 * Returns whether only the advances of the letters place the character at `i` after a run that ends at `end`.
 */
function flowsOn(
  { chars, kind, vertical, text }: TextLayout,
  line: TextLine,
  end: number,
  i: number,
): boolean {
  if (kind === 'path' || vertical || line.lefts || line.widening || line.spread) return false;
  return !/[^ ]/.test(text.slice(end, i)) && !chars.manual.subarray(end, i + 1).some(Boolean);
}

/**
 * Returns a line that mixes both directions as one piece if it has a single style. Other programs reorder it
 * themselves.
 */
function wholeLine(layout: TextLayout, line: TextLine): TextPiece[] | null {
  const { chars, text } = layout;
  const { start, contentEnd: end, lefts, rtl = false } = line;
  if (!lefts || line.widening || line.hyphen || text.slice(start, end).includes('\t')) return null;
  if (chars.sty[start].tracking) return null;
  const pieces = textPieces(layout, line, true);
  const isAlike = ({ start: i, string }: TextPiece) =>
    string && chars.sty[i] === chars.sty[start] && chars.size[i] === chars.size[start];
  return pieces.every(isAlike) ? [{ ...pieces[0], end, rtl }] : null;
}

/**
 * Splits a string whose spaces are widened or narrowed into words, each with the spaces after it. Browsers
 * treat digits after joined letters as joined and don't space them out, so each digit becomes its own piece.
 */
function wordsOf(layout: TextLayout, line: TextLine, piece: TextPiece): TextPiece[] {
  const { start, end } = piece;
  const text = layout.text.slice(start, end);
  const isWidened = line.widening && start >= line.stretched;
  const isTracked = movesWords(layout, line, start);
  if (!isWidened && !isTracked) return [piece];
  const words: TextPiece[] = [];
  for (const [word] of text.matchAll(isTracked && !/\p{L}/u.test(text) ? /\S\s*|\s+/gu : /\s*\S+\s*|\s+/g)) {
    const from = words.at(-1)?.end ?? start;
    const to = from + word.length;
    const [joinsBefore, joinsAfter] = [from === start && piece.joinsBefore, to === end && piece.joinsAfter];
    words.push({ ...piece, start: from, end: to, joinsBefore, joinsAfter });
  }
  return words;
}

/**
 * Returns the words of a piece that was split into characters only because of its OpenType features. Programs
 * that support the features set such words correctly; others at least leave no gaps.
 */
function plainWords(layout: TextLayout, line: TextLine, piece: TextPiece): TextPiece[] {
  const { chars, kind, vertical, text } = layout;
  if (kind === 'path' || vertical || chars.levels || line.spread) return [];
  const isPlain = (from: number, to: number) => {
    const style = chars.sty[from];
    if (!hasOpenTypeFeatures(style) || standsAlone(style) || style.altGlyph != null) return false;
    if (style.fractions && text.slice(from, to).includes('/')) return false;
    for (let i = from; i < to; i++) {
      if (chars.sty[i] !== style || chars.size[i] !== chars.size[from]) return false;
      // Browsers don't form ligatures in text with letter spacing.
      if (style.tracking && chars.glyph?.[i] === COVERED) return false;
      const step = line.xs[i + 1 - line.start] - line.xs[i - line.start];
      if (i < to - 1 && Math.abs(step - chars.adv[i] - chars.kern[i + 1]) > 0.01 * chars.size[i])
        return false;
    }
    return true;
  };
  return Array.from(text.slice(piece.start, piece.end).matchAll(/\S+/g), ({ index, 0: word }) => {
    const start = piece.start + index;
    return { ...piece, start, end: start + word.length, string: true };
  }).filter(({ start, end }) => end - start > 1 && isPlain(start, end));
}

/**
 * Returns whether tracking only moves words apart because the script joins its letters. Few programs support
 * that.
 */
function movesWords({ chars }: TextLayout, { text }: TextLine, start: number): boolean {
  return !!chars.sty[start]?.tracking && isJoinedScript(text);
}

function stringRun(layout: TextLayout, line: TextLine, whole: TextPiece, byWord: boolean): PlacedRun {
  const { chars } = layout;
  const piece = line.lefts ? withoutOuterSpaces(layout, whole) : whole;
  const { start, end, rtl } = piece;
  const { sty, size, kern, manual, tm } = chars;
  const style = sty[start];
  const h = widthScale(style);
  const v = heightScale(style);
  const shift = baselineShiftOf(style, tm);
  const [x0, x1] = [line.xs[start - line.start], line.xs[end - line.start]];
  const tracking = ((style.tracking || 0) / 1000) * (style.fontSize / h);
  const isPlain = start < line.stretched || !line.widening;
  const isKerned = kern.subarray(start + 1, end).some(Boolean);
  const gap = end < line.end ? kern[end] + manual[end] : 0;
  return {
    i: start,
    run: {
      text: pieceString(layout, piece),
      style,
      size: size[start],
      m: leaningPlace([h, 0, 0, v, coveredStretches(line, start, end)[0][0], line.y - shift], style),
      shift,
      ...(rtl && { rtl }),
      tracking,
      widening: byWord || isPlain ? 0 : line.widening / h,
      span:
        end - start > 1 && !tracking && isKerned && (isPlain || !byWord)
          ? Math.max(0, (x1 - gap - x0) / h)
          : 0,
    },
  };
}

/** Distance from the top of a character's em square to its baseline, in em, as in East Asian fonts. */
const COLUMN_BASELINE = 0.88;

function columnGlyphRun(glyph: PlacedGlyph): PlacedRun {
  const { i, run } = glyphRun(glyph);
  if (glyph.glyph === null || isRaised(glyph.ch)) return { i, run };
  const top = translateMatrix(glyph.w / 2, -COLUMN_BASELINE * glyph.size);
  return { i, run: { ...run, m: multiplyMatrix(run.m, top), isColumn: true } };
}

function glyphRun({ i, ch, style, size, m, extra, rtl }: PlacedGlyph): PlacedRun {
  // Joiners only work in a string with the direction of its letters, and mirrored brackets need their
  // direction stated.
  const isAsked = rtl && (extra || /\p{Bidi_Mirrored}/u.test(ch));
  const direction = isAsked || isJoinedScript(ch) ? { rtl: true } : null;
  return {
    i,
    run: {
      text: ch,
      style,
      size,
      m: leaningPlace(m, style),
      shift: 0,
      tracking: 0,
      widening: 0,
      span: 0,
      ...direction,
    },
    isExtra: extra,
  };
}
