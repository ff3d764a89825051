import type { TextNode } from '../../../core/document/node';
import type { SolidPaint } from '../../../core/document/paint-types';
import type { Look, PaintContext } from './paint-context';
import { matrixOps } from './path-operators';
import type { PdfFilePainter } from './pdf-file-painter';
import { pictureOf, scaleFor, seenArea } from './pictures-of-nodes';
import { paintAlpha } from './write-paths';

/** Fine enough to hide that pixels are either painted or not. */
const STENCIL_PPI = 1200;

/**
 * Writes letters without outlines as a stencil in their own ink. Returns false, without writing, if the
 * letters have colors of their own.
 */
export async function writeStencil(
  painter: PdfFilePainter,
  context: PaintContext,
  node: TextNode & { fill: SolidPaint },
  { opacity, blendMode }: Look,
): Promise<boolean> {
  const area = seenArea(painter.doc, context, node);
  if (!area) return true;
  const { fill, overprintFill } = node;
  const black: TextNode = { ...node, fill: { type: 'solid', color: '#000000' }, opacity: 1 };
  const picture = await pictureOf(painter.doc, black, area, scaleFor(painter, area, STENCIL_PPI));
  const { width, height } = picture.canvas;
  const { data } = picture.context.getImageData(0, 0, width, height);
  picture.canvas.width = picture.canvas.height = 0;
  if (isColored(data)) return false;
  const object = painter.w.addStream(
    `/Type /XObject /Subtype /Image /Width ${width} /Height ${height} /ImageMask true /BitsPerComponent 1 /Decode [1 0]`,
    stencilBits(data, width, height),
    { compress: true },
  );
  const { ops, res } = context;
  const { x, y, w, h } = picture.rect;
  const alpha = opacity * paintAlpha(fill);
  ops.push('q\n');
  const inks = { overprintFill };
  painter.use(context, painter.extGState(alpha, alpha, blendMode, inks));
  ops.push(painter.colors.colorOps(res, fill));
  ops.push(`${matrixOps([w, 0, 0, -h, x, y + h])}/${res.name(res.xobject, 'Im', object)} Do\nQ\n`);
  return true;
}

function isColored(data: Uint8ClampedArray): boolean {
  for (let i = 0; i < data.length; i += 4)
    if (data[i + 3] > 127 && Math.max(data[i], data[i + 1], data[i + 2]) > 32) return true;
  return false;
}

/** Packs one bit per pixel. Each row starts with a new byte. */
function stencilBits(data: Uint8ClampedArray, width: number, height: number): Uint8Array {
  const stride = Math.ceil(width / 8);
  const bits = new Uint8Array(stride * height);
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++)
      if (data[4 * (y * width + x) + 3] > 127) bits[y * stride + (x >> 3)] |= 128 >> (x & 7);
  return bits;
}
