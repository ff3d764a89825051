import type { ResolvedStyle } from '../../../core/document/text-types';
import type { Point } from '../../../core/geometry/types';
import type { TextLayout, TextLine } from '../../../engines/type/layout/layout-types';
import { baselineShiftOf } from '../../../engines/type/layout/measure-text';
import { placedCharacters } from '../../../engines/type/layout/placed-glyphs';

/** A part of a line with a single style. */
export interface TextPiece {
  text: string;
  /** The start and the direction of its baseline, in the text's own space. */
  place: Point;
  direction: Point;
  style: ResolvedStyle;
  /** The font size as drawn, which is smaller for small capitals, superscripts and subscripts. */
  size: number;
}

/**
 * Splits a text into pieces of one line and one style, which start with a letter, since other programs ignore
 * leading spaces. Tabs separate pieces. On a path, and upright in a column, each letter is a piece of its
 * own.
 */
export function textPieces(layout: TextLayout): TextPiece[] {
  if (layout.kind === 'path' || (layout.vertical && !liesDown(layout)))
    return placedCharacters(layout).map(({ ch: text, style, size, m: [a, b, , , x, y] }) => {
      return { text, style, size, place: { x, y }, direction: { x: a, y: b } };
    });
  return layout.lines.flatMap(line => {
    const toLocal = line.toLocal ?? layout.toLocal;
    const extras = (line.extras ?? []).map(({ str, ...extra }) => ({ ...extra, text: str }));
    return [...stretches(layout, line), ...extras]
      .filter(({ text }) => text.trim())
      .map(({ u, text, style, size }): TextPiece => {
        const y = line.y - (layout.vertical ? 0 : baselineShiftOf(style, layout.chars.tm));
        const [place, next] = [toLocal(u, y), toLocal(u + 1, y)];
        return { text, place, direction: { x: next.x - place.x, y: next.y - place.y }, style, size };
      });
  });
}

/**
 * Returns the pieces of a line. Right-to-left letters keep their logical order, since other programs reorder
 * them. All pieces start at their left edge.
 */
function stretches({ chars, text }: TextLayout, line: TextLine) {
  const { start, xs, lefts = xs } = line;
  const found: { u: number; text: string; style: ResolvedStyle; size: number }[] = [];
  let open = false;
  for (let i = start; i < line.contentEnd; i++) {
    const u = lefts[i - start];
    const isTab = text[i] === '\t';
    const last = found.at(-1);
    if (isTab) open = false;
    else if (open && last?.style === chars.sty[i] && last.size === chars.size[i]) {
      last.text += chars.disp[i];
      last.u = Math.min(last.u, u);
    } else {
      open = !!chars.disp[i].trim();
      if (open) found.push({ u, text: chars.disp[i], style: chars.sty[i], size: chars.size[i] });
    }
  }
  return found;
}

/**
 * Returns whether all letters of a vertical text lie on their side, so that it can be written as a rotated
 * line.
 */
function liesDown({ chars: { disp, rot } }: TextLayout): boolean {
  return disp.every((letter, i) => !letter?.trim() || rot?.[i]);
}
