import { UserError } from '../../base/user-error';
import type { TextNode } from '../../core/document/node';
import { makeAnchor } from '../../core/geometry/curves';
import { applyMatrix, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix, Subpath } from '../../core/geometry/types';
import type { Paint } from '../../paint/model/paint-types';
import { type DecorationRect, decorationRects } from '../engine/decorations';
import { layoutText } from '../engine/layout';
import { baselineShiftOf } from '../engine/measure-text';
import { placedGlyphs } from '../engine/placed-glyphs';
import { valuesEqual } from '../engine/styled-ranges';
import {
  COVERED,
  type PlacedGlyph,
  type ResolvedStyle,
  type TextLayout,
  type TextLine,
} from '../engine/text-types';
import { loadedParsedFont, loadParsedFont } from '../fonts/load-fonts';
import type { ParsedFont } from '../fonts/parsed-font';
import { isSyntheticItalic, SYNTHETIC_SLANT } from '../fonts/shape-run';
import { glyphCommandsToSubpaths } from './glyph-contours';
import { substitutesInStrings } from './string-glyphs';

/** The outline of one glyph, or the bars that one stretch is underlined or struck through with. */
export interface TextOutlineItem {
  /** Offset of the glyph's character, or of the first one of the stretch. */
  index: number;
  fill: Paint | null;
  stroke: Paint | null;
  strokeWidth: number;
  /** In document coordinates. */
  contours: Subpath[];
}

/** The slant of letters whose family has no italic, as the canvas draws them. */
export const SYNTHETIC_ITALIC_SHEAR: Readonly<Matrix> = [1, 0, -SYNTHETIC_SLANT, 1, 0, 0];

/** Parsed fonts by the family, weight and style that the text names. */
export type FontsOfText = ReadonlyMap<string, ParsedFont>;

const faceOf = ({ fontFamily, fontWeight, fontStyle }: ResolvedStyle) =>
  `${fontFamily}|${fontWeight}|${fontStyle}`;

/** One style for each face that a text uses. */
function distinctFaceStyles({ chars }: TextLayout): ResolvedStyle[] {
  return [...new Map(chars.sty.filter(Boolean).map(style => [faceOf(style), style])).values()];
}

/**
 * The outlines of a text: first the glyphs in text order, then the bars line by line. Fails with a message for the
 * user when a font has none.
 */
export async function textOutlineItems(node: TextNode): Promise<TextOutlineItem[]> {
  const fonts = new Map<string, ParsedFont>();
  for (const style of distinctFaceStyles(layoutText(node))) {
    const font = await loadParsedFont(style);
    if (!font) {
      throw new UserError(
        `The font "${style.fontFamily}" has no outlines available. Choose a bundled or local font.`,
      );
    }
    fonts.set(faceOf(style), font);
  }
  // Set again, since the text may have been measured before its fonts were there.
  const layout = layoutText(node);
  const missing = missingCharacter(layout, fonts);
  if (missing) {
    const { ch, style } = missing;
    throw new UserError(
      `The font "${style.fontFamily}" has no outline for "${ch}". Choose another font for it.`,
    );
  }
  return assembleTextOutlines(node, layout, fonts);
}

/** The outlines at once: undefined while a font is still to be loaded, null when one has none. */
export function textOutlineItemsIfReady(node: TextNode): TextOutlineItem[] | null | undefined {
  const layout = layoutText(node);
  const fonts = new Map<string, ParsedFont>();
  for (const style of distinctFaceStyles(layout)) {
    const font = loadedParsedFont(style);
    if (!font) return font;
    fonts.set(faceOf(style), font);
  }
  return missingCharacter(layout, fonts) ? null : assembleTextOutlines(node, layout, fonts);
}

export function assembleTextOutlines(
  node: TextNode,
  layout: TextLayout,
  fonts: FontsOfText,
): TextOutlineItem[] {
  const items: TextOutlineItem[] = [];
  const substitutes = substitutesInStrings(layout, style => fonts.get(faceOf(style)));
  for (const placed of placedGlyphs(layout)) {
    const { i: index, style, extra } = placed;
    const font = fonts.get(faceOf(style));
    const glyph = (extra ? undefined : substitutes.get(index)) ?? placed.glyph;
    const contours =
      font && glyph !== COVERED ? glyphContours({ ...placed, glyph }, font, node.transform) : [];
    if (!contours.length) continue;
    const { fill = null, stroke = null, strokeWidth = 0 } = style;
    items.push({ index, fill, stroke, strokeWidth, contours });
  }
  if (layout.kind !== 'path' && !layout.vertical)
    for (const line of layout.lines) items.push(...lineDecorations(layout, line, node.transform));
  return items;
}

function glyphContours(placed: PlacedGlyph, font: ParsedFont, transform: Matrix): Subpath[] {
  const { style, size, ch, m, glyph } = placed;
  const upright = multiplyMatrix(transform, m);
  const matrix = isSyntheticItalic(style) ? multiplyMatrix(upright, SYNTHETIC_ITALIC_SHEAR) : upright;
  const chosen = glyph === null ? undefined : font.glyphs.get(glyph);
  const plain = { kerning: false, features: [], hinting: false };
  const { commands } = chosen?.getPath(0, 0, size) ?? font.getPath(ch, 0, 0, size, plain);
  return glyphCommandsToSubpaths(commands, matrix);
}

/**
 * The first glyph for which the canvas had to take another font. Its own font would only give the empty box that
 * stands for missing characters.
 */
function missingCharacter(layout: TextLayout, fonts: FontsOfText): PlacedGlyph | undefined {
  return placedGlyphs(layout).find(({ ch, glyph, style }) => {
    const font = glyph === null && fonts.get(faceOf(style));
    return font && Array.from(ch).some(c => !UNSEEN.test(c) && !font.charToGlyphIndex(c));
  });
}
const UNSEEN = /[\s\p{Default_Ignorable_Code_Point}]/u;

/** Underlines and strikethroughs of one line, for each stretch of one style those of one paint together. */
function lineDecorations(layout: TextLayout, line: TextLine, transform: Matrix): TextOutlineItem[] {
  const { sty, size, tm } = layout.chars;
  const items: TextOutlineItem[] = [];
  for (let start = line.start, end = start; start < line.contentEnd; start = end) {
    const style = sty[start];
    while (end < line.contentEnd && sty[end] === style) end++;
    if (!style.underline && !style.strike) continue;
    // The tracking behind the last letter belongs to the margin.
    const tracking = end === line.contentEnd ? ((style.tracking || 0) / 1000) * style.fontSize : 0;
    const [x0, x1] = [line.xs[start - line.start], line.xs[end - line.start] - tracking];
    const groups: { paint: Paint | null; rects: DecorationRect[] }[] = [];
    for (const rect of decorationRects(style, size[start], x0, x1, line.y - baselineShiftOf(style, tm))) {
      const group = groups.find(({ paint }) => valuesEqual(paint, rect.paint));
      if (group) group.rects.push(rect);
      else groups.push({ paint: rect.paint, rects: [rect] });
    }
    for (const { paint, rects } of groups) {
      const contours = rects.map(rect => rectangleContour(transform, rect));
      items.push({ index: start, fill: paint ?? style.fill ?? null, stroke: null, strokeWidth: 0, contours });
    }
  }
  return items;
}

function rectangleContour(transform: Matrix, { x, y, w, h }: DecorationRect): Subpath {
  const corners = [
    [x, y],
    [x + w, y],
    [x + w, y + h],
    [x, y + h],
  ];
  const anchors = corners.map(([cx, cy]) => {
    const at = applyMatrix(transform, cx, cy);
    return makeAnchor(at.x, at.y);
  });
  return { anchors, closed: true };
}
