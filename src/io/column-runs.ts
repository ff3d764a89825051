import { multiplyMatrix, translateMatrix } from '../core/geometry/matrix';
import type { Matrix } from '../core/geometry/types';
import { isSyntheticItalic, leaningPlace } from '../engines/type/fonts/synthetic-italic';
import type { PlacedGlyph, TextLayout, TextLine } from '../engines/type/layout/layout-types';
import { baselineShiftOf } from '../engines/type/layout/measure-text';
import { pieceGlyphs, VERTICAL_BASELINE } from '../engines/type/layout/placed-glyphs';
import { isRaised } from '../engines/type/layout/vertical-forms';
import type { PlacedRun } from './text-runs';

/** Distance from the top of a character's em square to its baseline, in em, as in East Asian fonts. */
const BASELINE = 0.88;

/**
 * Splits a column of vertical text into strings that are as long as possible while vertical layout in other
 * programs still places each character correctly. Characters with a special position or orientation are
 * returned in `others`.
 */
export function columnRuns(layout: TextLayout, line: TextLine): { runs: PlacedRun[]; others: PlacedGlyph[] } {
  const { chars } = layout;
  const runs: PlacedRun[] = [];
  const others: PlacedGlyph[] = [];
  const glyphs = new Map(
    pieceGlyphs(layout, line, { start: line.start, end: line.contentEnd }).map(glyph => [glyph.i, glyph]),
  );
  /** Where the next character must start to join the last string. */
  let next = Number.NaN;
  for (let i = line.start; i < line.contentEnd; i++) {
    const text = chars.disp[i];
    const style = chars.sty[i];
    if (!text || text === '\n' || text === '\t') continue;
    const isUnscaled = (style.horizontalScale ?? 100) === 100 && (style.verticalScale ?? 100) === 100;
    // Browsers rotate gradients together with vertical lines, so only solid colors are safe.
    const isPlain = isUnscaled && [style.fill, style.stroke].every(paint => !paint || paint.type === 'solid');
    const stands = !style.verticalRoman && isRaised(text);
    const isApart = chars.tcy?.[i] || stands;
    if (isApart || style.rotation || !isPlain || isSyntheticItalic(style)) {
      const glyph = glyphs.get(i);
      // Only vertical text gets the vertical glyph forms of a font, such as those of brackets.
      if (!isApart && glyph && glyph.glyph !== null) runs.push(upright(glyph, chars.gw[i]));
      else if (glyph) others.push(glyph);
      next = Number.NaN;
      continue;
    }
    const place = (line.lefts ?? line.xs)[i - line.start];
    const size = chars.size[i];
    const tracking = (style.tracking / 1000) * style.fontSize;
    const length = (liesDown(text, chars.rot?.[i]) ? chars.gw[i] : size) + tracking;
    /** Right-to-left letters run up the column, word by word. */
    const isFromRight = !!chars.levels && chars.levels[i] % 2 === 1;
    const last = runs.at(-1)?.run;
    const goesOn = Math.abs((isFromRight ? place + length : place) - next) < 0.01 * size;
    const { x, y } = layout.toLocal(place, line.y);
    const rise = liesDown(text, chars.rot?.[i]) ? 0 : BASELINE * size - VERTICAL_BASELINE * style.fontSize;
    const m: Matrix = [1, 0, 0, 1, x + baselineShiftOf(style, chars.tm), y - rise];
    if (last && last.style === style && last.size === size && goesOn) {
      last.text += text;
      if (isFromRight) last.m = m;
    } else {
      runs.push(columnRun(i, { text, style, size, m, tracking, rtl: isFromRight }));
    }
    next = isFromRight ? (text.trim() ? place : Number.NaN) : place + length;
  }
  return { runs, others };
}

/** Returns a scaled, rotated or slanted character as a column of its own. */
function upright({ i, ch, style, size, m }: PlacedGlyph, width: number): PlacedRun {
  const middle = width / ((style.horizontalScale ?? 100) / 100) / 2;
  const top = translateMatrix(middle, -BASELINE * size);
  return columnRun(i, { text: ch, style, size, m: multiplyMatrix(leaningPlace(m, style), top), tracking: 0 });
}

type ColumnRun = Pick<PlacedRun['run'], 'text' | 'style' | 'size' | 'm' | 'tracking' | 'rtl'>;

function columnRun(i: number, run: ColumnRun): PlacedRun {
  return { i, run: { shift: 0, widening: 0, span: 0, isColumn: true, ...run } };
}

/**
 * Returns whether a character lies on its side. Spaces do, since their length in the column is their width.
 */
function liesDown(text: string, turned: number | undefined): boolean {
  return !!turned || text === ' ' || text === '\u00a0';
}
