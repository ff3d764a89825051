import type { TextNode } from '../core/document/node';
import type { ResolvedStyle } from '../core/document/text-types';
import type { Matrix } from '../core/geometry/types';
import { type DecorationRect, glyphDecorations, lineDecorations } from '../type/engine/decorations';
import { layoutText } from '../type/engine/layout';
import type { PlacedGlyph, TextLayout, TextLine } from '../type/engine/layout-types';
import { baselineShiftOf } from '../type/engine/measure-text';
import { extraGlyphs, pieceGlyphs } from '../type/engine/placed-glyphs';
import { type TextPiece, textPieces } from '../type/engine/text-strings';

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
  /** How wide the layout has set the run, where that isn't just the sum of its letters; else 0. */
  span: number;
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
}

/** A text as files hold it: in strings as long as the layout allows, each at its place. */
export function outputTextRuns(node: TextNode): OutputText {
  const layout = layoutText(node);
  const runs: OutputTextRun[] = [];
  const bars: OutputTextBar[] = [];
  for (const line of layout.lines) {
    for (const piece of textPieces(layout, line, true)) {
      if (piece.string) runs.push(...stringRun(layout, line, piece));
      else {
        for (const glyph of pieceGlyphs(layout, line, piece)) {
          runs.push(glyphRun(glyph));
          bars.push(
            ...glyphDecorations(layout, glyph).map(rect => ({ ...rect, style: glyph.style, m: glyph.m })),
          );
        }
      }
    }
    for (const { style, rects } of lineDecorations(layout, line))
      bars.push(...rects.map(rect => ({ ...rect, style })));
  }
  runs.push(...extraGlyphs(layout).map(glyphRun));
  return { runs: runs.filter(({ text }) => text.trim()), bars };
}

function stringRun({ chars, text }: TextLayout, line: TextLine, { start, end }: TextPiece): OutputTextRun[] {
  if (text[start] === '\t') return [];
  const { disp, sty, size, kern, manual, tm } = chars;
  const style = sty[start];
  const h = (style.horizontalScale ?? 100) / 100;
  const v = (style.verticalScale ?? 100) / 100;
  const shift = baselineShiftOf(style, tm);
  const [x0, x1] = [line.xs[start - line.start], line.xs[end - line.start]];
  const tracking = ((style.tracking || 0) / 1000) * (style.fontSize / h);
  const isKerned = kern.subarray(start + 1, end).some(Boolean);
  const gap = end < line.end ? kern[end] + manual[end] : 0;
  return [
    {
      text: disp.slice(start, end).join(''),
      style,
      size: size[start],
      m: [h, 0, 0, v, x0, line.y - shift],
      shift,
      tracking,
      widening: start < line.stretched ? 0 : line.widening / h,
      span: end - start > 1 && (tracking || isKerned) ? Math.max(0, (x1 - gap - x0) / h) : 0,
    },
  ];
}

function glyphRun({ ch, style, size, m }: PlacedGlyph): OutputTextRun {
  return { text: ch, style, size, m, shift: 0, tracking: 0, widening: 0, span: 0 };
}
