import { UserError } from '../../base/user-error';
import { leaningPlace } from '../../engines/type/fonts/synthetic-italic';
import {
  type DecoratedStretch,
  type DecorationRect,
  glyphDecorations,
  lineDecorations,
} from '../../engines/type/layout/decorations';
import { layoutText } from '../../engines/type/layout/layout';
import type { TextLayout } from '../../engines/type/layout/layout-types';
import { placedGlyphs, withExtras } from '../../engines/type/layout/placed-glyphs';
import { valuesEqual } from '../../engines/type/layout/styled-ranges';
import { textPieces } from '../../engines/type/layout/text-strings';
import { rectCorners } from '../bounds/rects';
import type { TextNode } from '../document/node';
import type { Paint } from '../document/paint-types';
import type { ResolvedStyle } from '../document/text-types';
import { makeAnchor } from '../geometry/curves';
import { matrixScaleFactor, multiplyMatrix } from '../geometry/matrix';
import type { Matrix, Subpath } from '../geometry/types';
import { type FontsOfText, fontsOfTextIfReady, loadFontsOfText } from './fonts-of-text';
import { type PlacedShape, placedContours } from './glyph-shapes';
import { glyphsOfCharacter, type OutlinedGlyph, outlinedGlyphs } from './outline-glyphs';

/** A glyph, or the underlines and strikethroughs of a stretch of text. */
interface TextItem {
  /** Index of the character, or of the first one of the stretch. */
  index: number;
  fill: Paint | null;
  stroke: Paint | null;
  /** In document coordinates. */
  strokeWidth: number;
}

export interface TextOutlineItem extends TextItem {
  /** In document coordinates. */
  contours: Subpath[];
  /**
   * Maps the space in which the stroke has a constant width to the document, since strokes are distorted with
   * their letters. Absent if they aren't.
   */
  stretch?: Matrix;
}

/** An item with its glyph shape, for writers that store each shape only once. */
export interface TextShapeItem extends TextItem, PlacedShape {
  style: ResolvedStyle;
  /** The characters that the glyph shows; empty for underlines and strikethroughs. */
  text: string;
  /** The characters are written from right to left. */
  rtl: boolean;
  /** Width of the characters, in em. */
  advance: number;
  /** See `TextOutlineItem`. */
  stretch?: Matrix;
}

/**
 * Returns the outlines of a text: first the glyphs of each line from left to right, then underlines and
 * strikethroughs. Throws a `UserError` if a font has no outlines or lacks a letter.
 */
export async function textOutlineItems(node: TextNode): Promise<TextOutlineItem[]> {
  const fonts = await loadFontsOfText(() => layoutText(node));
  const shapes = assembleTextShapes(node, layoutText(node), fonts);
  const lacking = shapes.find(({ shape }) => !shape);
  if (!lacking) return outlinesOf(shapes);
  const { fontFamily } = lacking.style;
  const letters = lettersWithoutShape(shapes.filter(({ style }) => style.fontFamily === fontFamily));
  const named = letters.slice(0, MOST_NAMED).map(letter => `"${letter}"`);
  const more = letters.length > MOST_NAMED ? ` and ${letters.length - MOST_NAMED} more letters` : '';
  const [it, them] = letters.length > 1 ? ['outlines', 'them'] : ['outline', 'it'];
  throw new UserError(
    `The font "${fontFamily}" has no ${it} for ${named.join(', ')}${more}. Choose another font for ${them}.`,
  );
}

const MOST_NAMED = 8;

/** Returns all letters without an outline, each once. */
export function lettersWithoutShape(shapes: readonly TextShapeItem[]): string[] {
  const words = shapes.filter(({ shape }) => !shape).map(({ text }) => text.trim());
  const letters = words.flatMap(word =>
    Array.from(new Intl.Segmenter().segment(word), ({ segment }) => segment),
  );
  return [...new Set(letters)];
}

/**
 * Returns the shapes of a text in the same order. Includes characters without an outline. Null if a whole
 * font has no outlines.
 */
export async function textShapes(node: TextNode): Promise<TextShapeItem[] | null> {
  const fonts = await loadFontsOfText(() => layoutText(node), { letPlatformDraw: true }).catch(error => {
    if (error instanceof UserError) return null;
    throw error;
  });
  return fonts && assembleTextShapes(node, layoutText(node), fonts);
}

/**
 * Like `textOutlineItems`, but synchronous. Undefined while a font is still loading, null if an outline is
 * missing.
 */
export function textOutlineItemsIfReady(node: TextNode): TextOutlineItem[] | null | undefined {
  const layout = layoutText(node);
  const fonts = fontsOfTextIfReady(layout);
  const shapes = fonts && assembleTextShapes(node, layout, fonts);
  return shapes && (shapes.every(({ shape }) => shape) ? outlinesOf(shapes) : null);
}

function outlinesOf(shapes: readonly TextShapeItem[]): TextOutlineItem[] {
  return shapes.map(item => {
    const { index, fill, stroke, strokeWidth, stretch } = item;
    return { index, fill, stroke, strokeWidth, stretch, contours: placedContours(item) };
  });
}

function stretchOf([a, b, c, d]: Matrix, size: number): { stretch: Matrix } | null {
  const stretch: Matrix = [a / size, b / size, c / size, d / size, 0, 0];
  const [p, q, r, s] = stretch;
  const isEven = [p * p + q * q - 1, r * r + s * s - 1, p * r + q * s].every(each => Math.abs(each) < 1e-3);
  // Flattened letters have no visible stroke.
  return isEven || !(Math.abs(p * s - q * r) > 1e-3) ? null : { stretch };
}

function assembleTextShapes(node: TextNode, layout: TextLayout, fonts: FontsOfText): TextShapeItem[] {
  const { transform } = node;
  const items: TextShapeItem[] = [];
  const scale = matrixScaleFactor(transform);
  const add = ({ i, ch, rtl, style, shape, advance, m, size }: OutlinedGlyph) => {
    if (shape && !shape.contours.length) return;
    const { fill = null, stroke = null, strokeWidth = 0 } = style;
    const upright = multiplyMatrix(transform, m);
    items.push({
      index: i,
      text: ch,
      rtl,
      style,
      shape,
      advance,
      m: leaningPlace(upright, style),
      fill,
      stroke,
      strokeWidth: strokeWidth * scale,
      ...(stroke && strokeWidth > 0 && stretchOf(upright, size * scale)),
    });
  };
  for (const line of layout.lines) {
    const glyphs = textPieces(layout, line).flatMap(piece => outlinedGlyphs(layout, line, piece, fonts));
    const parts = withExtras(
      layout,
      line,
      glyphs.map(glyph => ({ i: glyph.i, glyphs: [glyph] })),
      extra => ({ i: extra.i, glyphs: glyphsOfCharacter(extra, fonts) }),
    );
    for (const part of parts) part.glyphs.forEach(add);
  }
  return [...items, ...textBars(layout, transform)];
}

/** Returns the underlines and strikethroughs, which need no font. */
function textBars(layout: TextLayout, transform: Matrix): TextShapeItem[] {
  const stretches = layout.lines.flatMap(line => lineDecorations(layout, line));
  const glyphs = layout.kind === 'path' ? placedGlyphs(layout) : [];
  return [
    ...glyphs.flatMap(glyph => {
      const stretch = { start: glyph.i, style: glyph.style, rects: glyphDecorations(layout, glyph) };
      return decorationItems(stretch, multiplyMatrix(transform, glyph.m));
    }),
    ...stretches.flatMap(stretch => decorationItems(stretch, transform)),
  ];
}

/** Returns the underlines and strikethroughs of one stretch, grouped by paint. */
function decorationItems({ start, style, rects }: DecoratedStretch, m: Matrix): TextShapeItem[] {
  const groups: { paint: Paint | null; rects: DecorationRect[] }[] = [];
  for (const rect of rects) {
    const group = groups.find(({ paint }) => valuesEqual(paint, rect.paint));
    if (group) group.rects.push(rect);
    else groups.push({ paint: rect.paint, rects: [rect] });
  }
  return groups.map(group => ({
    index: start,
    text: '',
    rtl: false,
    advance: 0,
    style,
    fill: group.paint ?? style.fill ?? null,
    stroke: null,
    strokeWidth: 0,
    shape: { contours: group.rects.map(rectangleContour), advance: 0 },
    m,
  }));
}

function rectangleContour(rect: DecorationRect): Subpath {
  return { anchors: rectCorners(rect).map(({ x, y }) => makeAnchor(x, y)), closed: true };
}
