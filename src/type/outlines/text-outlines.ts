import { UserError } from '../../base/user-error';
import type { TextNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { ResolvedStyle } from '../../core/document/text-types';
import { makeAnchor } from '../../core/geometry/curves';
import { matrixScaleFactor, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix, Subpath } from '../../core/geometry/types';
import {
  type DecoratedStretch,
  type DecorationRect,
  glyphDecorations,
  lineDecorations,
} from '../engine/decorations';
import { layoutText } from '../engine/layout';
import type { TextLayout } from '../engine/layout-types';
import { pieceGlyphs, placedGlyphs, withExtras } from '../engine/placed-glyphs';
import { valuesEqual } from '../engine/styled-ranges';
import { textPieces } from '../engine/text-strings';
import { isSyntheticItalic, SYNTHETIC_ITALIC_SHEAR } from '../fonts/synthetic-italic';
import {
  drawnCharacters,
  type FontsOfText,
  fontOfStyle,
  fontsOfTextIfReady,
  lacksOutline,
  loadFacesOfText,
  loadFontsOfText,
} from './fonts-of-text';
import { type GlyphShape, glyphShape, joinedShape, type PlacedShape, placedContours } from './glyph-shapes';
import { glyphsOfString, type OutlinedGlyph } from './string-glyphs';

/** One glyph, or the bars that one stretch is underlined or struck through with. */
interface TextItem {
  /** Offset of the glyph's character, or of the first one of the stretch. */
  index: number;
  fill: Paint | null;
  stroke: Paint | null;
  /** In document coordinates. */
  strokeWidth: number;
}

/** What an item looks like. */
export interface TextOutlineItem extends TextItem {
  /** In document coordinates. */
  contours: Subpath[];
}

/** The same for writers that use the shape of a glyph again wherever it stands. */
export interface TextShapeItem extends TextItem, PlacedShape {
  style: ResolvedStyle;
  /** The characters that a glyph shows; empty for bars. */
  text: string;
}

/**
 * The outlines of a text: first the glyphs in text order, then the bars line by line. Fails with a message for the
 * user when a font has none.
 */
export async function textOutlineItems(node: TextNode): Promise<TextOutlineItem[]> {
  const fonts = await loadFontsOfText(() => layoutText(node));
  return assembleTextOutlines(node, layoutText(node), fonts);
}

/**
 * The shapes that a text is made of, in the same order. Characters without an outline are among them; null when a whole
 * font has none.
 */
export async function textShapes(node: TextNode): Promise<TextShapeItem[] | null> {
  const fonts = await loadFacesOfText(() => layoutText(node)).catch(error => {
    if (error instanceof UserError) return null;
    throw error;
  });
  return fonts && assembleTextShapes(node, layoutText(node), fonts);
}

/** The outlines at once: undefined while a font is still to be loaded, null when one has none. */
export function textOutlineItemsIfReady(node: TextNode): TextOutlineItem[] | null | undefined {
  const layout = layoutText(node);
  const fonts = fontsOfTextIfReady(layout);
  return fonts && assembleTextOutlines(node, layout, fonts);
}

function assembleTextOutlines(node: TextNode, layout: TextLayout, fonts: FontsOfText): TextOutlineItem[] {
  return assembleTextShapes(node, layout, fonts).flatMap(item => {
    const { index, fill, stroke, strokeWidth } = item;
    const contours = placedContours(item);
    return contours.length ? [{ index, fill, stroke, strokeWidth, contours }] : [];
  });
}

function assembleTextShapes(node: TextNode, layout: TextLayout, fonts: FontsOfText): TextShapeItem[] {
  const { transform } = node;
  const items: TextShapeItem[] = [];
  const scale = matrixScaleFactor(transform);
  const add = (glyph: OutlinedGlyph) => {
    const { i, ch, style, size } = glyph;
    const shape = shapeOf(glyph, fonts);
    if (shape && !shape.contours.length) return;
    const { fill = null, stroke = null, strokeWidth = 0 } = style;
    const upright = multiplyMatrix(transform, glyph.m);
    const slanted = isSyntheticItalic(style) ? multiplyMatrix(upright, SYNTHETIC_ITALIC_SHEAR) : upright;
    const m = multiplyMatrix(slanted, [size, 0, 0, size, 0, 0]);
    items.push({ index: i, text: ch, fill, stroke, strokeWidth: strokeWidth * scale, shape, m, style });
  };
  for (const line of layout.lines) {
    const glyphs: OutlinedGlyph[] = [];
    for (const piece of textPieces(layout, line)) {
      const font = piece.string && fontOfStyle(fonts, layout.chars.sty[piece.start]);
      glyphs.push(...(font ? glyphsOfString(layout, line, piece, font) : pieceGlyphs(layout, line, piece)));
    }
    withExtras<OutlinedGlyph>(layout, line, glyphs, extra => extra).forEach(add);
  }
  for (const glyph of layout.kind === 'path' ? placedGlyphs(layout) : []) {
    const stretch = { start: glyph.i, style: glyph.style, rects: glyphDecorations(layout, glyph) };
    items.push(...decorationItems(stretch, multiplyMatrix(transform, glyph.m)));
  }
  const stretches = layout.lines.flatMap(line => lineDecorations(layout, line));
  return [...items, ...stretches.flatMap(stretch => decorationItems(stretch, transform))];
}

/** Null for characters that no font has. */
function shapeOf({ style, ch, glyph }: OutlinedGlyph, fonts: FontsOfText): GlyphShape | null {
  const chosen = glyph === null ? undefined : fontOfStyle(fonts, style)?.glyphs.get(glyph);
  if (chosen) return glyphShape(fontOfStyle(fonts, style)!, chosen);
  const text = drawnCharacters(fonts, style, ch);
  const font = fontOfStyle(fonts, style, text);
  if (!font || lacksOutline(fonts, style, text)) return null;
  return WRITTEN_TOGETHER.test(text) ? joinedShape(font, text, style) : glyphShape(font, text);
}

/** The letters of a ligature, the digits of a fraction. */
const WRITTEN_TOGETHER = /^\u200c?[a-z\d\u2044]{2,}\u200c?$/;

/** Underlines and strikethroughs of one stretch, those of one paint together. */
function decorationItems({ start, style, rects }: DecoratedStretch, m: Matrix): TextShapeItem[] {
  const groups: { paint: Paint | null; rects: DecorationRect[] }[] = [];
  for (const rect of rects) {
    const group = groups.find(({ paint }) => valuesEqual(paint, rect.paint));
    if (group) group.rects.push(rect);
    else groups.push({ paint: rect.paint, rects: [rect] });
  }
  return groups.map(group => ({
    ...{ index: start, text: '', style },
    ...{ fill: group.paint ?? style.fill ?? null, stroke: null, strokeWidth: 0 },
    shape: { contours: group.rects.map(rectangleContour), advance: 0 },
    m,
  }));
}

function rectangleContour({ x, y, w, h }: DecorationRect): Subpath {
  const corners = [
    [x, y],
    [x + w, y],
    [x + w, y + h],
    [x, y + h],
  ];
  return { anchors: corners.map(([cx, cy]) => makeAnchor(cx, cy)), closed: true };
}
