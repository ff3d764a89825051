import type { Node } from '../../../core/document/node';
import { overprintsAlone } from '../../../core/document/paint-types';
import { inkOfBlurred } from '../../../core/render/blurred-ink';
import { hexToRgb } from '../../../engines/paint/color';
import type { Picture } from './effect-pictures';
import { type PaintContext, PLAIN_LOOK } from './paint-context';
import { rectOps } from './path-operators';
import { SHADES } from './pdf-colors';
import type { PdfFilePainter } from './pdf-file-painter';
import { blended, maskEntry } from './write-masks';

/** Fainter pixels don't tell their color exactly. */
const FAINT = 128;
/** How far the channels of others may be off. */
const TOLERANCE = 8;

/**
 * Writes the picture of a blurred object that is painted with one ink as an area of that ink, which is as opaque as the
 * picture is: converted, it would be a mixture of the process inks, and cut out what it should overprint. Answers false,
 * having written nothing, for pictures of several colors.
 */
export async function showInOwnInk(
  painter: PdfFilePainter,
  context: PaintContext,
  node: Node,
  { canvas, context: pixels, rect }: Picture,
): Promise<boolean> {
  const { colors, options, pictures, states } = painter;
  const paint = inkOfBlurred(node);
  if (!paint || !colors.isCmyk || colors.shade || options.pdfx === 'x1a') return false;
  const { width, height } = canvas;
  const { data } = pixels.getImageData(0, 0, width, height);
  if (!hasOnly(data, paint.color)) return false;
  canvas.width = canvas.height = 0;
  const alpha = pictures.grays({ width, height }, i => data[4 * i + 3]);
  const ground = { bounds: rect, ground: 0, shade: SHADES.light, opacity: node.opacity };
  const mask = await maskEntry(painter, ground, async inner => {
    pictures.draw(inner, alpha, { frame: rect, ...PLAIN_LOOK });
  });
  const overprints = node.fill ? node.overprintFill || overprintsAlone(paint) : node.overprintStroke;
  const inks = { overprintFill: overprints, effects: node.effects };
  blended(painter, context, rect, node.blendMode ?? 'normal', target => {
    target.ops.push('q\n');
    painter.use(target, states.state(1, 1, 'normal', inks, mask));
    target.ops.push(colors.ops(target.res, paint), `${rectOps(rect)}f\nQ\n`);
  });
  return true;
}

/** Letters may bring colors of their own. */
function hasOnly(data: Uint8ClampedArray, color: string): boolean {
  const { r, g, b } = hexToRgb(color);
  for (let i = 0; i < data.length; i += 4) {
    if (data[i + 3] < FAINT) continue;
    const off = Math.max(Math.abs(data[i] - r), Math.abs(data[i + 1] - g), Math.abs(data[i + 2] - b));
    if (off > TOLERANCE) return false;
  }
  return true;
}
