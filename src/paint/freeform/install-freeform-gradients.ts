import { roundTo } from '../../base/numbers';
import { plug, wrap } from '../../base/plug';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { FreeformPaint, Paint } from '../../core/document/paint-types';
import { invertMatrix, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { drawHooks } from '../../core/render/draw-hooks';
import { exportBakers, type SvgWriter, svgPaintWriters } from '../../io/export-hooks';
import type { App } from '../../shell/app/app';
import { paintCssRenderers } from '../../shell/ui/paint-swatch';
import { hexToRgb } from '../model/color';
import { isFreeformPaint } from '../model/freeform';
import { freeformAverageColor } from '../model/freeform-color';
import { freeformFrame, freeformFrameMatrix } from './freeform-frame';
import { freeformRaster } from './freeform-raster';

/** Has freeform gradients drawn on the canvas and in panels, and written by exporters. */
export function installFreeformGradients(app: Pick<App, 'own'>): void {
  app.own(
    wrap(
      drawHooks,
      'paintStyle',
      earlier => (context, doc, node, paint, glyphMatrix) =>
        isFreeformPaint(paint)
          ? freeformCanvasPaint(context, doc, node, paint, glyphMatrix)
          : (earlier?.(context, doc, node, paint, glyphMatrix) ?? null),
    ),
    wrap(paintCssRenderers, 'freeform', () => freeformCss),
    wrap(svgPaintWriters, 'freeform', () => freeformSvgPattern),
    plug(exportBakers, { key: 'freeform', test: usesFreeformPaint, bake: bakeFreeform }),
  );
}

/** The gradient as a fill style. Its colours go on a little beyond the frame, for strokes and smooth edges. */
export function freeformCanvasPaint(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  paint: FreeformPaint,
  glyphMatrix: Matrix | null = null,
): string | CanvasPattern {
  const frame = freeformFrame(doc, node);
  if (!frame) return freeformAverageColor(paint);
  const margin = Math.max(0, node.strokeWidth ?? 0) + 1;
  const [mx, my] = [margin / frame.w, margin / frame.h];
  const raster = freeformRaster(paint, frame.w / frame.h, [-mx, -my, 1 + mx, 1 + my]);
  const pattern = raster && context.createPattern(raster, 'no-repeat');
  if (!pattern) return freeformAverageColor(paint);
  const onFrame: Matrix = [(1 + 2 * mx) / raster.width, 0, 0, (1 + 2 * my) / raster.height, -mx, -my];
  const placed = multiplyMatrix(freeformFrameMatrix(frame), onFrame);
  pattern.setTransform(new DOMMatrix(inSpaceOf(node, placed, glyphMatrix)));
  return pattern;
}

/** Writes the gradient as a picture in a pattern that covers the object's frame. */
export function freeformSvgPattern(
  writer: SvgWriter,
  paint: FreeformPaint,
  node: Node,
  mapped: boolean | Matrix,
): string | null {
  const frame = freeformFrame(writer.doc, node);
  const url = frame && freeformRaster(paint, frame.w / frame.h)?.toDataURL('image/png');
  if (!url || url.length < 30) return null;
  const matrix = freeformFrameMatrix(frame);
  if (mapped === true) {
    matrix[4] -= writer.ox;
    matrix[5] -= writer.oy;
  }
  const [a, b, c, d, e, f] = mapped === true ? matrix : inSpaceOf(node, matrix, mapped || null);
  const numbers = [...[a, b, c, d].map(value => String(roundTo(value, 6))), writer.n(e), writer.n(f)];
  return writer.def(
    'ff',
    id =>
      `${writer.nl(2)}<pattern id="${id}" patternUnits="userSpaceOnUse" width="1" height="1"` +
      ` patternTransform="matrix(${numbers.join(' ')})">` +
      `<image width="1" height="1" preserveAspectRatio="none"${writer.href(url)}/></pattern>`,
  );
}

/** The points as soft discs above the average colour: near enough for a small field. */
export function freeformCss(paint: FreeformPaint): string | null {
  if (!paint.points.length) return null;
  const discs = paint.points.map(({ x, y, color, opacity = 1, spread = 0 }) => {
    const { r, g, b } = hexToRgb(color);
    const place = `${Math.round(x * 100)}% ${Math.round(y * 100)}%`;
    const end = `${Math.round(45 + spread * 60)}%`;
    return `radial-gradient(circle at ${place}, rgba(${r},${g},${b},${opacity}) 0%, rgba(${r},${g},${b},0) ${end})`;
  });
  return [...discs, freeformAverageColor(paint)].join(', ');
}

export function usesFreeformPaint(node: Node): boolean {
  return isFreeformPaint(node.fill) || isFreeformPaint(node.stroke);
}

function bakeFreeform(node: Node): Node {
  const plain = (paint: Paint | null | undefined) =>
    isFreeformPaint(paint) ? { type: 'solid' as const, color: freeformAverageColor(paint) } : paint;
  return { ...node, fill: plain(node.fill), stroke: plain(node.stroke) } as Node;
}

/** Texts are painted in a space of their own. */
function inSpaceOf(node: Node, matrix: Matrix, glyphMatrix: Matrix | null): Matrix {
  if (node.type !== 'text') return matrix;
  const space = glyphMatrix ? multiplyMatrix(node.transform, glyphMatrix) : node.transform;
  return multiplyMatrix(invertMatrix(space), matrix);
}
