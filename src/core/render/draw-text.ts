import type { Paint } from '../../paint/model/paint-types';
import { decorationRects } from '../../type/engine/decorations';
import { cssFont } from '../../type/engine/font-meter';
import { TextEngineHooks } from '../../type/engine/hooks';
import { isSimpleTextLayout, layoutText } from '../../type/engine/layout';
import { hasAreaShape } from '../../type/engine/layout-bounds';
import { baselineShiftOf } from '../../type/engine/measure-text';
import { extraGlyphs, placedGlyphs } from '../../type/engine/placed-glyphs';
import type { PlacedGlyph, ResolvedStyle, TextLayout, TextLine } from '../../type/engine/text-types';
import { sharedBounds } from '../bounds/node-bounds';
import type { DocumentView } from '../document/document-view';
import type { TextNode } from '../document/node';
import { multiplyMatrix } from '../geometry/matrix';
import type { Matrix } from '../geometry/types';
import { contextMatrix, devicePixelRect } from './device-rect';
import type { DrawOptions } from './draw-options';
import { strokeHairline } from './draw-path';
import { offscreenLayerPool } from './offscreen-layers';
import { type CanvasStyle, resolvePaint } from './paint-style';
import { applyStrokeStyle } from './stroke-path';
import { tracedPath } from './trace-path';

declare module '../../type/engine/text-types' {
  interface TextNodeFields {
    /** How edges look in pixel output; absent is smooth. */
    antialias?: 'crisp' | 'strong' | 'none';
  }
}

/** Whether drawing surfaces can space letters and words by themselves. */
const SPACES_TEXT =
  typeof CanvasRenderingContext2D !== 'undefined' && 'wordSpacing' in CanvasRenderingContext2D.prototype;

/** Width of the line that makes glyphs bolder in pixel output, for a font size of 1. */
export const TEXT_HINT_WEIGHTS: Readonly<Record<string, number>> = { crisp: 0.012, strong: 0.028 };

/** Draws a text node as its layout places it. */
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

/** Draws the glyphs; a hint width above 0 strokes them in their own fill as well. */
export function drawTextGlyphs(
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
    if (isSimpleTextLayout(layout) && (SPACES_TEXT || !layout.chars.sty.some(style => style.tracking))) {
      for (const line of layout.lines) drawRuns(pen, line);
      drawGlyphs(pen, extraGlyphs(layout));
    } else drawGlyphs(pen, placedGlyphs(layout));
  } finally {
    context.restore();
  }
}

/** What all pieces of one text are drawn with. */
interface Pen {
  context: CanvasRenderingContext2D;
  doc: DocumentView;
  node: TextNode;
  options: DrawOptions;
  hintWidth: number;
  layout: TextLayout;
  /** The context's transform in the text's own space. */
  base: Matrix;
  /** Styles of the paints that don't depend on where a piece stands. */
  styles: Map<Paint, CanvasStyle | null>;
}

/** Draws a line in runs of one style, each at the place that the layout gives its first character. */
function drawRuns(pen: Pen, line: TextLine): void {
  const { context, layout, options, base } = pen;
  const { disp, sty, size, tm } = layout.chars;
  const widening = line.justified && SPACES_TEXT ? spaceWidening(layout, line) : 0;
  for (let start = line.start; start < line.contentEnd; ) {
    const end = runEnd(layout, line, start);
    const style = sty[start];
    const h = (style.horizontalScale ?? 100) / 100;
    const v = (style.verticalScale ?? 100) / 100;
    const tracking = ((style.tracking || 0) / 1000) * style.fontSize;
    const x = line.xs[start - line.start];
    const y = line.y - baselineShiftOf(style, tm);
    const text = layout.text[start] === '\t' ? '' : disp.slice(start, end).join('');
    if (text.trim()) {
      const place: Matrix = [h, 0, 0, v, x, y];
      context.setTransform(...multiplyMatrix(base, place));
      context.font = cssFont(style, size[start]);
      if (SPACES_TEXT) {
        context.letterSpacing = `${tracking / h}px`;
        context.wordSpacing = `${widening / h}px`;
      }
      drawPiece(pen, style, place, text);
      context.setTransform(...base);
    }
    if ((style.underline || style.strike) && !options.outline) {
      const right = line.xs[end - line.start] - (end === line.contentEnd ? tracking : 0);
      drawDecorations(pen, style, size[start], x, right, y, null);
    }
    start = end;
  }
}

/** What justification added to each word space of a line. */
function spaceWidening({ chars, text }: TextLayout, { xs, start, contentEnd }: TextLine): number {
  const i = text.indexOf(' ', start);
  if (i < 0 || i >= contentEnd) return 0;
  const natural = chars.adv[i] + (i + 1 < contentEnd ? chars.kern[i + 1] + chars.manual[i + 1] : 0);
  return xs[i + 1 - start] - xs[i - start] - natural;
}

/**
 * Where a run that is drawn as one string ends: at another style, a tab, a character moved by hand, or a space that
 * justification widens and the drawing surface doesn't, or the other way about.
 */
export function runEnd(layout: TextLayout, line: TextLine, start: number): number {
  const { sty, size, manual } = layout.chars;
  const { text } = layout;
  const unlike = SPACES_TEXT ? '\u00a0\u3000' : ' \u3000';
  const splits = (i: number) => text[i] === '\t' || (line.justified && unlike.includes(text[i]));
  let end = start + 1;
  if (splits(start)) return end;
  while (
    end < line.contentEnd &&
    sty[end] === sty[start] &&
    size[end] === size[start] &&
    !manual[end] &&
    !splits(end)
  )
    end++;
  return end;
}

function drawGlyphs(pen: Pen, glyphs: readonly PlacedGlyph[]): void {
  if (!glyphs.length) return;
  const { context, layout, options, base } = pen;
  if (SPACES_TEXT) context.letterSpacing = context.wordSpacing = '0px';
  for (const { m, style, size, ch, glyph, w, extra } of glyphs) {
    context.setTransform(...multiplyMatrix(base, m));
    context.font = cssFont(style, size);
    const outline = glyph === null ? null : TextEngineHooks.glyphPath?.(style, glyph, size);
    drawPiece(pen, style, m, outline ?? ch);
    if ((style.underline || style.strike) && !extra && !options.outline && !layout.vertical)
      drawDecorations(pen, style, size, 0, w, 0, m);
  }
  context.setTransform(...base);
}

/** Fills and strokes a string or a glyph's outline at the origin. */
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

function drawDecorations(
  pen: Pen,
  style: ResolvedStyle,
  size: number,
  x0: number,
  x1: number,
  baseline: number,
  place: Matrix | null,
): void {
  for (const { x, y, w, h, paint } of decorationRects(style, size, x0, x1, baseline)) {
    const fill = styleOf(pen, paint ?? style.fill, place);
    if (!fill) continue;
    pen.context.fillStyle = fill;
    pen.context.fillRect(x, y, w, h);
  }
}

/** A paint's style; gradients and patterns go through the whole text, so theirs depend on the piece's place. */
function styleOf(pen: Pen, paint: Paint | null, place: Matrix | null): CanvasStyle | null {
  if (!paint) return null;
  const { context, doc, node, styles } = pen;
  if (place && paint.type !== 'solid') return resolvePaint(context, doc, node, paint, place);
  let style = styles.get(paint);
  if (style === undefined) styles.set(paint, (style = resolvePaint(context, doc, node, paint)));
  return style;
}

function strokeAreaFrame(context: CanvasRenderingContext2D, node: TextNode, options: DrawOptions): void {
  const [a, b] = node.transform;
  const path = tracedPath([{ anchors: node.areaPath!, closed: true }]);
  strokeHairline(context, path, options, Math.hypot(a, b) || 1);
}

/** Draws text whose pixels are either there or not. */
function drawHardEdged(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: TextNode,
  options: DrawOptions,
): void {
  const bounds = sharedBounds(doc, node, 'visual');
  const rect = bounds && devicePixelRect(context, bounds, 0);
  if (!rect) return;
  const layer = offscreenLayerPool.acquire(rect.w, rect.h);
  try {
    const [a, b, c, d, e, f] = contextMatrix(context);
    layer.context.setTransform(a, b, c, d, e - rect.x, f - rect.y);
    drawTextGlyphs(layer.context, doc, node, options, 0);
    layer.context.resetTransform();
    hardenEdges(layer.context, rect.w, rect.h);
    context.save();
    context.resetTransform();
    context.drawImage(layer.canvas, rect.x, rect.y);
    context.restore();
  } finally {
    offscreenLayerPool.release(layer);
  }
}

function hardenEdges(context: CanvasRenderingContext2D, width: number, height: number): void {
  let image: ImageData;
  try {
    image = context.getImageData(0, 0, width, height);
  } catch {
    // Pixels that a foreign picture has touched can't be read: the text stays smooth.
    return;
  }
  const { data } = image;
  for (let i = 3; i < data.length; i += 4) data[i] = data[i] >= 128 ? 255 : 0;
  context.putImageData(image, 0, 0);
}
