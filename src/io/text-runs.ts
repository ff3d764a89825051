import type { TextNode } from '../core/document/node';
import type { ResolvedStyle } from '../core/document/text-types';
import type { Matrix } from '../core/geometry/types';
import {
  type DecorationRect,
  decorationRects,
  glyphDecorations,
  lineDecorations,
} from '../type/engine/decorations';
import { layoutText } from '../type/engine/layout';
import type { PlacedGlyph, TextLayout, TextLine } from '../type/engine/layout-types';
import { baselineShiftOf } from '../type/engine/measure-text';
import { pieceGlyphs, withExtras } from '../type/engine/placed-glyphs';
import { type TextPiece, textPieces } from '../type/engine/text-strings';
import { columnRuns } from './column-runs';

/** A string in one style that a file can hold as text, or a character that stands by itself. */
export interface OutputTextRun {
  text: string;
  style: ResolvedStyle;
  size: number;
  /** From the run's space, in which it starts at 0, 0 on its baseline, to the text's own. */
  m: Matrix;
  /** How far the run is raised above the baseline of its line. */
  shift: number;
  /** Added after each letter, and to each space; in the run's space, as is the span. */
  tracking: number;
  widening: number;
  /** White space of the text lies between it and the run before. */
  isApart: boolean;
  /** How wide the layout has set the run, where that isn't just the sum of its letters; else 0. */
  span: number;
  /** The string runs down from its place, in the middle of a column. */
  isColumn?: boolean;
}

/** An underline or strikethrough. */
export interface OutputTextBar extends DecorationRect {
  style: ResolvedStyle;
  /** The space of the bar where that isn't the text's own. */
  m?: Matrix;
}

export interface OutputText {
  runs: OutputTextRun[];
  bars: OutputTextBar[];
  /** The parts of the bars that belong to tabs, for readers that draw the others with the words. */
  tabBars: OutputTextBar[];
}

/**
 * A text as files hold it: in strings as long as the layout allows, each at its place. `byWord` gives each word of a
 * justified line its own, for readers that can't widen spaces. `byColumn` gives vertical text as strings, too, to those that
 * can set it.
 */
export function outputTextRuns(node: TextNode, { byWord = false, byColumn = false } = {}): OutputText {
  const layout = layoutText(node);
  const runs: OutputTextRun[] = [];
  let end = 0;
  const bars: OutputTextBar[] = [];
  const tabBars: OutputTextBar[] = [];
  for (const line of layout.lines) {
    const parts: PlacedRun[] = [];
    if (byColumn && layout.vertical && layout.kind !== 'path') {
      const column = columnRuns(layout, line);
      parts.push(...column.runs, ...column.others.map(glyphRun));
      parts.sort((a, b) => a.i - b.i);
    } else
      for (const piece of textPieces(layout, line, true)) {
        if (piece.string && layout.text[piece.start] === '\t') tabBars.push(...barsOf(layout, line, piece));
        else if (piece.string)
          for (const part of byWord ? wordsOf(layout, line, piece) : [piece])
            parts.push(stringRun(layout, line, part, byWord));
        else {
          for (const glyph of pieceGlyphs(layout, line, piece)) {
            parts.push(glyphRun(glyph));
            bars.push(
              ...glyphDecorations(layout, glyph).map(rect => ({ ...rect, style: glyph.style, m: glyph.m })),
            );
          }
        }
      }
    for (const { style, rects } of lineDecorations(layout, line))
      bars.push(...rects.map(rect => ({ ...rect, style })));
    let followsExtra = false;
    for (const { i, run, isExtra = false } of withExtras(layout, line, parts, glyphRun)) {
      if (!run.text.trim()) continue;
      runs.push({ ...run, isApart: followsExtra || /\s/.test(layout.text.slice(end, i)) });
      end = isExtra ? i : i + run.text.length;
      followsExtra = isExtra;
    }
  }
  return { runs, bars, tabBars };
}

/** A run with the offset of its first character. */
export interface PlacedRun {
  i: number;
  run: Omit<OutputTextRun, 'isApart'>;
  isExtra?: boolean;
}

type Stretch = Pick<TextPiece, 'start' | 'end'>;

function barsOf({ chars }: TextLayout, line: TextLine, { start, end }: Stretch): OutputTextBar[] {
  const style = chars.sty[start];
  const [x0, x1] = [line.xs[start - line.start], line.xs[end - line.start]];
  const baseline = line.y - baselineShiftOf(style, chars.tm);
  return decorationRects(style, chars.size[start], x0, x1, baseline).map(rect => ({ ...rect, style }));
}

/** The words of a string whose spaces are wider or narrower than those of the font, each with the spaces behind it. */
function wordsOf({ text }: TextLayout, line: TextLine, { start, end }: TextPiece): Stretch[] {
  if (!line.widening || start < line.stretched) return [{ start, end }];
  const words: Stretch[] = [];
  for (const [word] of text.slice(start, end).matchAll(/\s*\S+\s*|\s+/g)) {
    const from = words.at(-1)?.end ?? start;
    words.push({ start: from, end: from + word.length });
  }
  return words;
}

function stringRun(
  { chars }: TextLayout,
  line: TextLine,
  { start, end }: Stretch,
  byWord: boolean,
): PlacedRun {
  const { disp, sty, size, kern, manual, tm } = chars;
  const style = sty[start];
  const h = (style.horizontalScale ?? 100) / 100;
  const v = (style.verticalScale ?? 100) / 100;
  const shift = baselineShiftOf(style, tm);
  const [x0, x1] = [line.xs[start - line.start], line.xs[end - line.start]];
  const tracking = ((style.tracking || 0) / 1000) * (style.fontSize / h);
  const isPlain = start < line.stretched || !line.widening;
  const isKerned = kern.subarray(start + 1, end).some(Boolean);
  const gap = end < line.end ? kern[end] + manual[end] : 0;
  return {
    i: start,
    run: {
      text: disp.slice(start, end).join(''),
      style,
      size: size[start],
      m: [h, 0, 0, v, x0, line.y - shift],
      shift,
      tracking,
      widening: byWord || isPlain ? 0 : line.widening / h,
      span:
        end - start > 1 && (tracking || isKerned) && (isPlain || !byWord)
          ? Math.max(0, (x1 - gap - x0) / h)
          : 0,
    },
  };
}

function glyphRun({ i, ch, style, size, m, extra }: PlacedGlyph): PlacedRun {
  return {
    i,
    run: { text: ch, style, size, m, shift: 0, tracking: 0, widening: 0, span: 0 },
    isExtra: extra,
  };
}
