import { sharedBounds } from '../bounds/node-bounds';
import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import { drawApart } from './draw-apart';
import { drawHooks } from './draw-hooks';

const SOLID: number[] = [];

/**
 * Applies the width, caps, joins and dashes of a node's stroke. `thinnest` is the minimum width.
 * `widthFactor` doesn't change the length of dashes.
 */
export function applyStrokeStyle(
  context: CanvasRenderingContext2D,
  node: Node,
  { widthFactor = 1, thinnest = 0 } = {},
): void {
  context.lineWidth = Math.max(node.strokeWidth ?? 1, thinnest) * widthFactor;
  context.lineCap = node.strokeCap ?? 'butt';
  context.lineJoin = node.strokeJoin ?? 'miter';
  context.miterLimit = node.miterLimit ?? 10;
  const fitted = drawHooks.dashPattern?.(node, widthFactor);
  context.setLineDash(fitted?.dash ?? node.dash ?? SOLID);
  context.lineDashOffset = fitted ? fitted.offset : (node.dashOffset ?? 0);
}

/** Whether a stroke is outside its outline. Open paths have no outside. */
export function isOutsideStroke(node: Node): boolean {
  return node.strokeAlign === 'outside' && hasSides(node);
}

/**
 * Strokes a path with the current stroke style, centered on its outline or on one side of it. For an outer
 * stroke, `fillInside` can paint the inner area: on the same bitmap, no gap is visible between the two.
 * `line` is the node with the actual path if effects have changed it; dashes are fitted to that.
 */
export function strokeAligned(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  path: Path2D,
  fillRule: CanvasFillRule,
  {
    fillInside,
    line = node,
    thinnest,
  }: {
    fillInside?: ((layer: CanvasRenderingContext2D) => void) | null;
    line?: Node;
    thinnest?: number;
  },
): void {
  if (isOutsideStroke(node)) {
    const { strokeStyle } = context;
    drawApart(context, sharedBounds(doc, node, 'painted'), layer => {
      layer.strokeStyle = strokeStyle;
      strokeBothSides(layer, line, path, thinnest);
      layer.globalCompositeOperation = 'destination-out';
      layer.fill(path, fillRule);
      layer.globalCompositeOperation = 'lighter';
      fillInside?.(layer);
    });
  } else if (node.strokeAlign === 'inside' && hasSides(node)) {
    context.save();
    try {
      context.clip(path, fillRule);
      strokeBothSides(context, line, path, thinnest);
    } finally {
      context.restore();
    }
  } else {
    applyStrokeStyle(context, line, { thinnest });
    context.stroke(path);
  }
}

/** Strokes a path so that the whole width is visible on each side of its outline. */
export function strokeBothSides(
  context: CanvasRenderingContext2D,
  node: Node,
  path: Path2D,
  thinnest?: number,
): void {
  applyStrokeStyle(context, node, { widthFactor: 2, thinnest });
  context.stroke(path);
}

function hasSides(node: Node): boolean {
  return node.type !== 'path' || node.closed;
}
