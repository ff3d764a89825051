import { sharedBounds } from '../bounds/node-bounds';
import { inflateRect } from '../bounds/rects';
import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import { drawHooks } from './draw-hooks';

const SOLID: number[] = [];

/** Sets width, ends, corners and dashes of a node's stroke; dashes keep their length under any width factor. */
export function applyStrokeStyle(context: CanvasRenderingContext2D, node: Node, widthFactor = 1): void {
  context.lineWidth = (node.strokeWidth ?? 1) * widthFactor;
  context.lineCap = node.strokeCap ?? 'butt';
  context.lineJoin = node.strokeJoin ?? 'miter';
  context.miterLimit = node.miterLimit ?? 10;
  const fitted = drawHooks.dashPattern?.(node, widthFactor);
  context.setLineDash(fitted?.dash ?? node.dash ?? SOLID);
  context.lineDashOffset = fitted ? fitted.offset : (node.dashOffset ?? 0);
}

/**
 * Strokes a path in the current stroke style, centred or on one side of its outline. The side is made by clipping a
 * stroke of double width; an open path has no sides.
 */
export function strokeAligned(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  path: Path2D,
  fillRule: CanvasFillRule,
): void {
  const align = node.strokeAlign ?? 'center';
  if (align === 'center' || (node.type === 'path' && !node.closed)) {
    applyStrokeStyle(context, node);
    context.stroke(path);
    return;
  }
  context.save();
  try {
    if (align === 'inside') context.clip(path, fillRule);
    else context.clip(outsideOf(doc, node, path), 'evenodd');
    applyStrokeStyle(context, node, 2);
    context.stroke(path);
  } finally {
    context.restore();
  }
}

const outsides = new WeakMap<Path2D, { node: Node; outside: Path2D }>();

/** Everything around a path that its stroke can reach: clipping to more would only cost time. */
function outsideOf(doc: DocumentView, node: Node, path: Path2D): Path2D {
  const known = outsides.get(path);
  if (known?.node === node) return known.outside;
  const outside = new Path2D(path);
  const bounds = sharedBounds(doc, node, 'painted');
  if (bounds) {
    const { x, y, w, h } = inflateRect(bounds, 1);
    outside.rect(x, y, w, h);
  }
  outsides.set(path, { node, outside });
  return outside;
}
