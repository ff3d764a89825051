import type { TextNode } from '../../../core/document/node';
import type { Paint } from '../../../core/document/paint-types';
import type { ResolvedStyle } from '../../../core/document/text-types';
import { multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import type { TextShapeItem } from '../../../core/text/text-outlines';
import { isGradientPaint, sortedStops } from '../../../engines/paint/gradient';
import { isWinAnsi, pdfWinAnsiString } from '../../../engines/pdf/objects/pdf-syntax';
import { type GenericFamily, genericFamily } from '../../../engines/type/fonts/generic-family';
import { styleInFont } from '../../../engines/type/fonts/synthetic-italic';
import { type OutputTextBar, type OutputTextRun, outputTextRuns } from '../../text-runs';
import type { Look, PaintContext } from './paint-context';
import { matrixOps, matrixText, rectOps } from './path-operators';
import type { PdfFilePainter } from './pdf-file-painter';
import { showCharacters, writeUnseen } from './write-glyphs';
import { type Patterns, paintAlpha, paintOps, patternsOf } from './write-paths';

/**
 * Writes a text without outlines in a standard font that every viewer has. Characters that this font lacks
 * are drawn like on the canvas.
 */
export async function writeInStandardFont(
  painter: PdfFilePainter,
  context: PaintContext,
  node: TextNode,
  look: Look,
): Promise<void> {
  const { runs, bars } = outputTextRuns(node);
  if (!runs.length && !bars.length) return;
  painter.warnings.add('Text was written with a standard font because outlines are not available.');
  const paints = new Set([
    ...runs.flatMap(({ style }) => [style.fill, style.stroke]),
    ...bars.map(({ paint }) => paint),
  ]);
  const patterns = await patternsOf(painter, context, node, [...paints]);
  const pen: Pen = { painter, context, node, look, patterns };
  for (const run of runs) await writeRun(pen, run);
  for (const bar of bars) writeBar(pen, bar);
}

interface Pen {
  painter: PdfFilePainter;
  context: PaintContext;
  node: TextNode;
  look: Look;
  patterns: Patterns;
}

/** Flips letters upright in a space where y runs down. */
const UPRIGHT: Matrix = [1, 0, 0, -1, 0, 0];

async function writeRun(pen: Pen, run: OutputTextRun): Promise<void> {
  const { text, style, size, m, tracking, widening } = run;
  const { painter, context } = pen;
  const { ops, res } = context;
  const { fill, stroke, strokeWidth } = style;
  const isStroked = !!stroke && strokeWidth > 0;
  if (!fill && !isStroked) return;
  if (!isWinAnsi(text)) {
    await drawRun(pen, run);
    return;
  }
  begin(pen, fill, isStroked ? stroke : null, m);
  if (fill) ops.push(flatPaintOps(pen, fill, false));
  if (isStroked) ops.push(flatPaintOps(pen, stroke, true), `${painter.f(strokeWidth)} w\n`);
  const font = res.name(res.font, 'F', standardFont(painter, { ...style, fontStyle: styleInFont(style) }));
  const mode = fill ? (isStroked ? 2 : 0) : 1;
  const spacing =
    (tracking ? `${painter.f(tracking)} Tc ` : '') + (widening ? `${painter.f(widening)} Tw ` : '');
  const place = matrixText(UPRIGHT);
  ops.push(
    `BT /${font} ${painter.f(size)} Tf ${mode} Tr ${spacing}${place} Tm ${pdfWinAnsiString(text)} Tj ET\nQ\n`,
  );
}

async function drawRun({ painter, context, node, look }: Pen, run: OutputTextRun): Promise<void> {
  await showCharacters(painter, context, node, look, itemOf(node, run));
  writeUnseen(painter, context, lettersOf(node, run));
}

/** Returns a run as a text shape without an outline. */
function itemOf(node: TextNode, { text, style, size, m, rtl = false }: OutputTextRun): TextShapeItem {
  const { fill, stroke, strokeWidth } = style;
  const place = multiplyMatrix(multiplyMatrix(node.transform, m), [size, 0, 0, size, 0, 0]);
  return { index: 0, text, m: place, rtl, style, fill, stroke, strokeWidth, shape: null, advance: 0.5 };
}

/** Returns the letters of a run, at approximate positions. */
function lettersOf(node: TextNode, run: OutputTextRun): TextShapeItem[] {
  const item = itemOf(node, run);
  const letters = Array.from(run.text);
  // Store letters from left to right. Readers reverse right-to-left text themselves.
  if (run.rtl) letters.reverse();
  return letters.map((text, i) => ({
    ...item,
    index: i,
    text,
    m: multiplyMatrix(item.m, [1, 0, 0, 1, i / 2, 0]),
  }));
}

/** The letters of a text whose font has no outlines. */
export const lettersOfRuns = (node: TextNode): TextShapeItem[] =>
  outputTextRuns(node).runs.flatMap(run => lettersOf(node, run));

function writeBar(pen: Pen, { x, y, w, h, paint, style, m }: OutputTextBar): void {
  const fill = paint ?? style.fill;
  if (!fill) return;
  begin(pen, fill, null, m);
  pen.context.ops.push(flatPaintOps(pen, fill, false), rectOps({ x, y, w, h }), 'f\nQ\n');
}

/** Saves the graphics state, then sets the opacities and the space of a run or bar. */
function begin(
  { painter, context, node, look: { opacity, blendMode } }: Pen,
  fill: Paint | null,
  stroke: Paint | null,
  m: Matrix | undefined,
): void {
  const alpha = (paint: Paint | null) => (paint ? opacity * paintAlpha(paint) : 1);
  const place = m ? multiplyMatrix(node.transform, m) : node.transform;
  context.ops.push('q\n');
  painter.use(context, painter.extGState(alpha(fill), alpha(stroke), blendMode, node));
  context.ops.push(matrixOps(place));
}

/** Returns operators that set a paint for a standard font. A gradient is replaced with its first color. */
function flatPaintOps({ painter, context, node, patterns }: Pen, paint: Paint, stroking: boolean): string {
  if (isGradientPaint(paint)) {
    const { color = '#000000', cmyk } = sortedStops(paint.stops)[0] ?? {};
    return painter.colors.colorOps(context.res, { color, cmyk }, stroking);
  }
  return paintOps(painter, context, paint, { node, patterns, stroking });
}

/** The regular, bold, italic and bold italic faces of the fonts that every viewer has. */
const STANDARD_FONTS: Readonly<Record<GenericFamily, readonly string[]>> = {
  'sans-serif': ['Helvetica', 'Helvetica-Bold', 'Helvetica-Oblique', 'Helvetica-BoldOblique'],
  serif: ['Times-Roman', 'Times-Bold', 'Times-Italic', 'Times-BoldItalic'],
  monospace: ['Courier', 'Courier-Bold', 'Courier-Oblique', 'Courier-BoldOblique'],
};

/** Returns the object of the standard font that is most similar to a style. */
export function standardFont(
  painter: PdfFilePainter,
  {
    fontFamily = '',
    fontWeight = 400,
    fontStyle,
  }: Partial<Pick<ResolvedStyle, 'fontFamily' | 'fontWeight' | 'fontStyle'>> = {},
): number {
  const face = (Number(fontWeight) >= 600 ? 1 : 0) + (fontStyle === 'italic' ? 2 : 0);
  const name = STANDARD_FONTS[genericFamily(fontFamily)][face];
  return painter.shared(`<< /Type /Font /Subtype /Type1 /BaseFont /${name} /Encoding /WinAnsiEncoding >>`);
}
