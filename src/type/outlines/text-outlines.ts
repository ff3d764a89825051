import { UserError } from '../../base/user-error';
import type { TextNode } from '../../core/document/node';
import { makeAnchor } from '../../core/geometry/curves';
import { applyMatrix, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix, Subpath } from '../../core/geometry/types';
import type { Paint } from '../../paint/model/paint-types';
import { type DecorationRect, lineDecorations } from '../engine/decorations';
import { layoutText } from '../engine/layout';
import { extraGlyphs, pieceGlyphs, placedGlyphs } from '../engine/placed-glyphs';
import { valuesEqual } from '../engine/styled-ranges';
import { textPieces } from '../engine/text-strings';
import type { PlacedGlyph, ResolvedStyle, TextLayout, TextLine } from '../engine/text-types';
import { loadedParsedFont, loadParsedFont } from '../fonts/load-fonts';
import type { ParsedFont } from '../fonts/parsed-font';
import { isSyntheticItalic, SYNTHETIC_SLANT } from '../fonts/shape-run';
import { glyphCommandsToSubpaths } from './glyph-contours';
import { glyphsOfString, type OutlinedGlyph } from './string-glyphs';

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
  const add = (glyph: OutlinedGlyph) => {
    const font = fonts.get(faceOf(glyph.style));
    const contours = font ? glyphContours(glyph, font, node.transform) : [];
    if (!contours.length) return;
    const { fill = null, stroke = null, strokeWidth = 0 } = glyph.style;
    items.push({ index: glyph.i, fill, stroke, strokeWidth, contours });
  };
  for (const line of layout.lines) {
    for (const piece of textPieces(layout, line)) {
      const font = piece.string && fonts.get(faceOf(layout.chars.sty[piece.start]));
      const glyphs = font ? glyphsOfString(layout, line, piece, font) : pieceGlyphs(layout, line, piece);
      glyphs.forEach(add);
    }
  }
  extraGlyphs(layout).forEach(add);
  if (layout.kind === 'path' || layout.vertical) return items;
  return [...items, ...layout.lines.flatMap(line => decorationItems(layout, line, node.transform))];
}

function glyphContours(
  { style, size, ch, m, glyph }: OutlinedGlyph,
  font: ParsedFont,
  transform: Matrix,
): Subpath[] {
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
function decorationItems(layout: TextLayout, line: TextLine, transform: Matrix): TextOutlineItem[] {
  return lineDecorations(layout, line).flatMap(({ start, style, rects }) => {
    const groups: { paint: Paint | null; rects: DecorationRect[] }[] = [];
    for (const rect of rects) {
      const group = groups.find(({ paint }) => valuesEqual(paint, rect.paint));
      if (group) group.rects.push(rect);
      else groups.push({ paint: rect.paint, rects: [rect] });
    }
    return groups.map(group => ({
      index: start,
      fill: group.paint ?? style.fill ?? null,
      stroke: null,
      strokeWidth: 0,
      contours: group.rects.map(rect => rectangleContour(transform, rect)),
    }));
  });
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
