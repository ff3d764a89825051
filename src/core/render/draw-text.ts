import { getOrMake } from '../../base/get-or-make';
import { servingFace } from '../../engines/type/fonts/load-fonts';
import { leaningPlace } from '../../engines/type/fonts/synthetic-italic';
import { hasAreaShape } from '../../engines/type/layout/area-shape';
import {
  type DecorationRect,
  glyphDecorations,
  lineDecorations,
} from '../../engines/type/layout/decorations';
import { cssFont } from '../../engines/type/layout/font-meter';
import { TextEngineHooks } from '../../engines/type/layout/hooks';
import { layoutText } from '../../engines/type/layout/layout';
import type { PlacedGlyph, TextLayout, TextLine } from '../../engines/type/layout/layout-types';
import { isJoinedScript } from '../../engines/type/layout/letter-joining';
import { baselineShiftOf, heightScale, widthScale } from '../../engines/type/layout/measure-text';
import { extraGlyphs, pieceGlyphs } from '../../engines/type/layout/placed-glyphs';
import {
  leftEdge,
  pieceString,
  SPACES_TEXT,
  type TextPiece,
  textPieces,
  withoutOuterSpaces,
} from '../../engines/type/layout/text-strings';
import { sharedBounds } from '../bounds/node-bounds';
import type { DocumentView } from '../document/document-view';
import type { TextNode } from '../document/node';
import type { Paint } from '../document/paint-types';
import type { ResolvedStyle } from '../document/text-types';
import { multiplyMatrix } from '../geometry/matrix';
import type { Matrix } from '../geometry/types';
import { contextMatrix } from './device-rect';
import { drawApart } from './draw-apart';
import type { DrawOptions } from './draw-options';
import { strokeHairline } from './draw-path';
import { type CanvasStyle, resolvePaint } from './paint-style';
import { applyStrokeStyle } from './stroke-path';
import { tracedPath } from './trace-path';

declare module '../document/text-types' {
  interface TextNodeFields {
    /** How the edges of letters are drawn in pixel output; absent means smooth. */
    antialias?: 'crisp' | 'strong' | 'none';
  }
}

/** Width of the extra stroke that makes glyphs bolder in pixel output, for a font size of 1. */
const TEXT_HINT_WEIGHTS: Readonly<Record<string, number>> = { crisp: 0.012, strong: 0.028 };

export function drawTextNode(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: TextNode,
  options: DrawOptions,
): void {
  const antialias = (options.textHints && !options.outline && node.antialias) || '';
  if (antialias === 'none') drawHardEdged(context, doc, node, options);
  else drawTextGlyphs(context, doc, node, options, TEXT_HINT_WEIGHTS[antialias] ?? 0);
}

/** Draws the glyphs. If `hintWidth` is above 0, they are also stroked with their own fill. */
function drawTextGlyphs(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: TextNode,
  options: DrawOptions,
  hintWidth: number,
): void {
  const layout = layoutText(node);
  context.save();
  try {
    context.transform(...node.transform);
    context.textBaseline = 'alphabetic';
    context.textAlign = 'left';
    // Otherwise small letters are aligned to whole pixels, which changes their height and differs at each
    // zoom.
    context.textRendering = 'geometricPrecision';
    if (options.outline && options.hairline !== 0 && hasAreaShape(node))
      strokeAreaFrame(context, node, options);
    const pen: Pen = {
      context,
      doc,
      node,
      options,
      hintWidth,
      styles: new Map(),
      layout,
      base: contextMatrix(context),
    };
    const read = layout.lines.filter(line => !drawAsBars(pen, line));
    for (const line of read) drawLine(pen, line);
    if (read.length) drawGlyphs(pen, extraGlyphs(layout));
  } finally {
    context.restore();
  }
}

/** What is shared by all pieces while a text is drawn. */
interface Pen {
  context: CanvasRenderingContext2D;
  doc: DocumentView;
  node: TextNode;
  options: DrawOptions;
  hintWidth: number;
  layout: TextLayout;
  /** The context's transform in the text's own space. */
  base: Matrix;
  /** Styles of paints that don't depend on the position of a piece. */
  styles: Map<Paint, CanvasStyle | null>;
}

/** Lines of text lower than this on screen, in pixels, are drawn as bars. */
const READABLE = 1.5;
/**
 * Height of such a bar for a font size of 1, and its opacity, chosen to match the average gray of printed
 * text.
 */
const BAR = { height: 0.5, regular: 0.39, bold: 0.57 };

/**
 * Draws a line of text that is too small to read as bars in the colors of its letters, since a hundred
 * visible pages would take seconds otherwise. Returns false if the line has to be drawn as letters: for all
 * output but screens, and if it isn't plain text.
 */
function drawAsBars(pen: Pen, line: TextLine): boolean {
  const { context, layout, options, base } = pen;
  if (!options.textAsBars || options.outline || layout.kind === 'path' || layout.vertical) return false;
  const [a, b, c, d] = base;
  if ((line.asc + line.desc) * Math.max(Math.hypot(a, b), Math.hypot(c, d)) >= READABLE) return false;
  const stretches = evenStretches(layout, line);
  const isPlain = ({ fill, stroke, strokeWidth }: ResolvedStyle) =>
    (!fill || fill.type === 'solid') && !(stroke && strokeWidth > 0);
  if (!stretches.every(({ style }) => isPlain(style))) return false;
  const { globalAlpha } = context;
  for (const { x, width, style, fontSize } of stretches) {
    const fill = styleOf(pen, style.fill, null);
    if (!fill) continue;
    const height = BAR.height * fontSize;
    context.fillStyle = fill;
    context.globalAlpha = globalAlpha * (style.fontWeight < 600 ? BAR.regular : BAR.bold);
    context.fillRect(x, line.y - height, width, height);
  }
  context.globalAlpha = globalAlpha;
  return true;
}

/** Splits a line into stretches of one style and direction, without tabs. */
function evenStretches({ text, chars }: TextLayout, line: TextLine) {
  const { sty, size, levels } = chars;
  const stretches: { x: number; width: number; style: ResolvedStyle; fontSize: number }[] = [];
  for (let start = line.start, end = start; start < line.contentEnd; start = end) {
    const style = sty[start];
    while (
      end < line.contentEnd &&
      text[end] !== '\t' &&
      sty[end] === style &&
      levels?.[end] === levels?.[start]
    )
      end++;
    if (end === start) end++;
    else {
      const width = line.xs[end - line.start] - line.xs[start - line.start];
      stretches.push({ x: leftEdge(line, start, end), width, style, fontSize: size[start] });
    }
  }
  return stretches;
}

function drawLine(pen: Pen, line: TextLine): void {
  const { layout, options } = pen;
  for (const piece of textPieces(layout, line)) {
    if (piece.string) drawString(pen, line, piece);
    else drawGlyphs(pen, pieceGlyphs(layout, line, piece));
  }
  if (options.outline) return;
  for (const { style, rects } of lineDecorations(layout, line)) drawBars(pen, style, rects, null);
}

/**
 * Draws characters of one style as a string at their position in the layout. Starts after leading spaces,
 * since browsers don't widen these.
 */
function drawString(pen: Pen, line: TextLine, whole: TextPiece): void {
  const { context, layout, base } = pen;
  const piece = withoutOuterSpaces(layout, whole);
  const { start, end } = piece;
  const { levels, sty, size, tm } = layout.chars;
  const text = layout.text[start] === '\t' ? '' : pieceString(layout, piece);
  if (!text.trim()) return;
  const style = sty[start];
  const h = widthScale(style);
  const v = heightScale(style);
  const at: Matrix = [h, 0, 0, v, leftEdge(line, start, end), line.y - baselineShiftOf(style, tm)];
  const place = setFont(context, style, size[start], at);
  context.setTransform(...multiplyMatrix(base, place));
  if (levels) context.direction = piece.rtl ? 'rtl' : 'ltr';
  if (SPACES_TEXT) {
    const tracking = ((style.tracking || 0) / 1000) * (style.fontSize / h);
    const widening = start < line.stretched ? 0 : line.widening / h;
    // Tracking doesn't separate letters of joined scripts, only their words.
    const isJoined = tracking !== 0 && isJoinedScript(text);
    context.letterSpacing = `${isJoined ? 0 : tracking}px`;
    context.wordSpacing = `${widening + (isJoined ? tracking : 0)}px`;
  }
  drawPiece(pen, style, place, text);
  context.setTransform(...base);
}

function drawGlyphs(pen: Pen, glyphs: readonly PlacedGlyph[]): void {
  if (!glyphs.length) return;
  const { context, layout, options, base } = pen;
  if (SPACES_TEXT) context.letterSpacing = context.wordSpacing = '0px';
  const { levels } = layout.chars;
  for (const { m, style, size, ch, glyph, w, extra, rtl } of glyphs) {
    if (levels) context.direction = rtl ? 'rtl' : 'ltr';
    const outline = glyph === null ? null : TextEngineHooks.glyphPath?.(style, glyph, size);
    const place = outline ? m : setFont(context, style, size, m);
    context.setTransform(...multiplyMatrix(base, place));
    drawPiece(pen, style, place, outline ?? ch);
    if (options.outline) continue;
    context.setTransform(...multiplyMatrix(base, m));
    drawBars(pen, style, glyphDecorations(layout, { style, size, w, extra }), m);
  }
  context.setTransform(...base);
}

/**
 * Sets the font for a string and returns its transform. Requests the face that really exists: browsers would
 * synthesize a missing bold or italic in their own way, and outlines would look different.
 */
function setFont(
  context: CanvasRenderingContext2D,
  style: ResolvedStyle,
  size: number,
  place: Matrix,
): Matrix {
  const face = servingFace(style)?.face;
  const fontWeight = face ? face.weight : style.fontWeight;
  const fontStyle = face ? face.style : style.fontStyle;
  context.font = cssFont({ fontFamily: style.fontFamily, fontWeight, fontStyle, fontSize: size });
  return leaningPlace(place, style);
}

/** Fills and strokes a string or a glyph outline at the origin. */
function drawPiece(pen: Pen, style: ResolvedStyle, place: Matrix, piece: string | Path2D): void {
  const { context, node, options, hintWidth } = pen;
  const fill = options.outline ? (options.outlineColor ?? '#000') : styleOf(pen, style.fill, place);
  if (fill) {
    context.fillStyle = fill;
    if (typeof piece === 'string') context.fillText(piece, 0, 0);
    else context.fill(piece);
    if (hintWidth > 0) {
      context.strokeStyle = fill;
      context.lineWidth = hintWidth * style.fontSize;
      context.lineJoin = 'round';
      context.setLineDash([]);
      strokePiece(context, piece);
    }
  }
  if (options.outline || !(style.strokeWidth > 0)) return;
  const stroke = styleOf(pen, style.stroke, place);
  if (!stroke) return;
  context.strokeStyle = stroke;
  applyStrokeStyle(context, node);
  context.lineWidth = style.strokeWidth;
  strokePiece(context, piece);
}

function strokePiece(context: CanvasRenderingContext2D, piece: string | Path2D): void {
  if (typeof piece === 'string') context.strokeText(piece, 0, 0);
  else context.stroke(piece);
}

/** Fills underlines and strikethroughs. Without a paint of their own they look like their text. */
function drawBars(
  pen: Pen,
  style: ResolvedStyle,
  rects: readonly DecorationRect[],
  place: Matrix | null,
): void {
  for (const { x, y, w, h, paint } of rects) {
    const fill = styleOf(pen, paint ?? style.fill, place);
    if (!fill) continue;
    pen.context.fillStyle = fill;
    pen.context.fillRect(x, y, w, h);
  }
}

/**
 * Returns the canvas style of a paint. Gradients and patterns cover the whole text, so theirs depends on the
 * position of the piece.
 */
function styleOf(pen: Pen, paint: Paint | null, place: Matrix | null): CanvasStyle | null {
  if (!paint) return null;
  const { context, doc, node, styles } = pen;
  if (place && paint.type !== 'solid') return resolvePaint(context, doc, node, paint, place);
  return getOrMake(styles, paint, () => resolvePaint(context, doc, node, paint));
}

function strokeAreaFrame(context: CanvasRenderingContext2D, node: TextNode, options: DrawOptions): void {
  const [a, b] = node.transform;
  const path = tracedPath([{ anchors: node.areaPath!, closed: true }]);
  strokeHairline(context, path, options, Math.hypot(a, b) || 1);
}

/** Draws text without smooth edges. */
function drawHardEdged(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: TextNode,
  options: DrawOptions,
): void {
  drawApart(context, sharedBounds(doc, node, 'painted'), layer => {
    drawTextGlyphs(layer, doc, node, options, 0);
    hardenEdges(layer);
  });
}

function hardenEdges(context: CanvasRenderingContext2D): void {
  const { width, height } = context.canvas;
  const image = context.getImageData(0, 0, width, height);
  const { data } = image;
  for (let i = 3; i < data.length; i += 4) data[i] = data[i] >= 128 ? 255 : 0;
  context.putImageData(image, 0, 0);
}
