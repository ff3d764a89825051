import type { Paint } from '../../../core/document/paint-types';
import type { ResolvedStyle } from '../../../core/document/text-types';
import { coveredStretches } from './bidi-levels';
import type { PlacedGlyph, TextLayout, TextLine } from './layout-types';
import { baselineShiftOf, trackingBehind } from './measure-text';

/** A rectangle of an underline or strikethrough. Without a paint, it has the fill of the text. */
export interface DecorationRect {
  x: number;
  y: number;
  w: number;
  h: number;
  paint: Paint | null;
}

/** Maximum rectangles per section, since files may contain dashes of any length. */
const MOST_DASHES = 10_000;

/** Returns the position and appearance of a line. The offset is from the baseline down to its top edge. */
export function decorationStyle(style: ResolvedStyle, size: number, kind: string) {
  const own = kind === 'underline' ? style.underlineStyle : style.strikeStyle;
  const weight = own?.weight ?? 0;
  const thickness = weight > 0 ? weight : Math.max(style.fontSize / 18, 0.25);
  const offset = typeof own?.offset === 'number' ? own.offset : null;
  const length = own?.dash?.[0] ?? 0;
  const gap = own?.dash?.[1] ?? 0;
  return {
    offset:
      kind === 'underline'
        ? (offset ?? 0.12 * style.fontSize)
        : offset === null
          ? -0.3 * size
          : -(offset + thickness),
    thickness,
    paint: own?.color ?? null,
    dash: length > 0 ? { length, gap: gap > 0 ? gap : length } : null,
  };
}

/** Returns the rectangles of a style's underline and strikethrough over [x0, x1). */
export function decorationRects(
  style: ResolvedStyle,
  size: number,
  x0: number,
  x1: number,
  baseline: number,
): DecorationRect[] {
  if (!(x1 > x0)) return [];
  const rects: DecorationRect[] = [];
  for (const kind of ['underline', 'strike'] as const) {
    if (!style[kind]) continue;
    const { offset, thickness, paint, dash } = decorationStyle(style, size, kind);
    const bar = { y: baseline + offset, h: thickness, paint };
    const step = dash ? dash.length + dash.gap : 0;
    if (!dash || (x1 - x0) / step > MOST_DASHES) rects.push({ x: x0, w: x1 - x0, ...bar });
    else {
      for (let x = x0; x < x1 - 1e-6; x += step) rects.push({ x, w: Math.min(dash.length, x1 - x), ...bar });
    }
  }
  return rects;
}

/** The rectangles of a section with one style. */
export interface DecoratedStretch {
  start: number;
  style: ResolvedStyle;
  rects: DecorationRect[];
}

/**
 * Returns all underlines and strikethroughs of a line, without gaps between words. For type on a path, use
 * `glyphDecorations`.
 */
export function lineDecorations(layout: TextLayout, line: TextLine): DecoratedStretch[] {
  if (layout.kind === 'path') return [];
  const { chars, vertical } = layout;
  const { sty, size, tm } = chars;
  const stretches: DecoratedStretch[] = [];
  for (let start = line.start, end = start; start < line.contentEnd; start = end) {
    const style = sty[start];
    while (end < line.contentEnd && sty[end] === style) end++;
    if (!style.underline && !style.strike) continue;
    // Doesn't include the tracking after the last letter.
    const tracking = end === line.contentEnd && !line.lefts ? trackingBehind(chars, end - 1) : 0;
    const rects = coveredStretches(line, start, end).flatMap(([x0, x1]) =>
      vertical
        ? decorationRects(style, size[start], x0, x1 - tracking, 0).map(bar =>
            barBeside(layout, line, style, bar),
          )
        : decorationRects(style, size[start], x0, x1 - tracking, line.y - baselineShiftOf(style, tm)),
    );
    stretches.push({ start, style, rects });
  }
  return stretches;
}

/** Rotates a rectangle for vertical text, where underlines are on the left of the line. */
function barBeside(
  { toLocal }: TextLayout,
  line: TextLine,
  { fontSize }: ResolvedStyle,
  { x, y, w, h, paint }: DecorationRect,
): DecorationRect {
  const start = toLocal(x, line.y);
  const left = y < 0 ? -h / 2 : -fontSize / 2 - y - h;
  return { x: start.x + left, y: start.y, w: h, h: w, paint };
}

/** Returns the rectangles for a glyph on a path, in the glyph's own coordinates. */
export function glyphDecorations(
  layout: TextLayout,
  { style, size, w, extra }: Pick<PlacedGlyph, 'style' | 'size' | 'w' | 'extra'>,
): DecorationRect[] {
  return layout.kind === 'path' && !layout.vertical && !extra ? decorationRects(style, size, 0, w, 0) : [];
}
