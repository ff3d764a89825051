import type { TextNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { makeAnchor } from '../../core/geometry/curves';
import { applyMatrix, matrixScaleFactor, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix, Subpath } from '../../core/geometry/types';
import { type DecorationRect, lineDecorations } from '../engine/decorations';
import { layoutText } from '../engine/layout';
import type { TextLayout, TextLine } from '../engine/layout-types';
import { extraGlyphs, pieceGlyphs } from '../engine/placed-glyphs';
import { valuesEqual } from '../engine/styled-ranges';
import { textPieces } from '../engine/text-strings';
import { isSyntheticItalic, SYNTHETIC_ITALIC_SHEAR } from '../fonts/synthetic-italic';
import {
  composed,
  type FontsOfText,
  fontOfStyle,
  fontsOfTextIfReady,
  loadFontsOfText,
} from './fonts-of-text';
import { glyphCommandsToSubpaths } from './glyph-contours';
import { glyphsOfString, type OutlinedGlyph } from './string-glyphs';

/** The outline of one glyph, or the bars that one stretch is underlined or struck through with. */
export interface TextOutlineItem {
  /** Offset of the glyph's character, or of the first one of the stretch. */
  index: number;
  fill: Paint | null;
  stroke: Paint | null;
  strokeWidth: number;
  /** In document coordinates, and so is the width of the stroke. */
  contours: Subpath[];
}

/**
 * The outlines of a text: first the glyphs in text order, then the bars line by line. Fails with a message for the
 * user when a font has none.
 */
export async function textOutlineItems(node: TextNode): Promise<TextOutlineItem[]> {
  const fonts = await loadFontsOfText(() => layoutText(node));
  return assembleTextOutlines(node, layoutText(node), fonts);
}

/** The outlines at once: undefined while a font is still to be loaded, null when one has none. */
export function textOutlineItemsIfReady(node: TextNode): TextOutlineItem[] | null | undefined {
  const layout = layoutText(node);
  const fonts = fontsOfTextIfReady(layout);
  return fonts && assembleTextOutlines(node, layout, fonts);
}

function assembleTextOutlines(node: TextNode, layout: TextLayout, fonts: FontsOfText): TextOutlineItem[] {
  const items: TextOutlineItem[] = [];
  const scale = matrixScaleFactor(node.transform);
  const add = (glyph: OutlinedGlyph) => {
    const contours = glyphContours(glyph, fonts, node.transform);
    if (!contours.length) return;
    const { fill = null, stroke = null, strokeWidth = 0 } = glyph.style;
    items.push({ index: glyph.i, fill, stroke, strokeWidth: strokeWidth * scale, contours });
  };
  for (const line of layout.lines) {
    for (const piece of textPieces(layout, line)) {
      const font = piece.string && fontOfStyle(fonts, layout.chars.sty[piece.start]);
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
  fonts: FontsOfText,
  transform: Matrix,
): Subpath[] {
  const upright = multiplyMatrix(transform, m);
  const matrix = isSyntheticItalic(style) ? multiplyMatrix(upright, SYNTHETIC_ITALIC_SHEAR) : upright;
  const chosen = glyph === null ? undefined : fontOfStyle(fonts, style)?.glyphs.get(glyph);
  const text = composed(ch);
  const plain = { kerning: false, features: [], hinting: false };
  const outline =
    chosen?.getPath(0, 0, size) ?? fontOfStyle(fonts, style, text)?.getPath(text, 0, 0, size, plain);
  return outline ? glyphCommandsToSubpaths(outline.commands, matrix) : [];
}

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
