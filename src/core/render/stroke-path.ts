import { transformRectBounds } from '../bounds/rects';
import type { Node } from '../document/node';
import { invertMatrix } from '../geometry/matrix';
import type { Rect } from '../geometry/types';
import { contextMatrix } from './device-rect';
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
    else context.clip(outsideOf(context, path), 'evenodd');
    applyStrokeStyle(context, node, 2);
    context.stroke(path);
  } finally {
    context.restore();
  }
}

interface Outside {
  rect: Rect;
  path: Path2D;
}

const outsides = new WeakMap<Path2D, Outside>();

/** Everything around a path, as far as the bitmap reaches. */
function outsideOf(context: CanvasRenderingContext2D, path: Path2D): Path2D {
  const { width = 4096, height = 4096 } = context.canvas ?? {};
  const seen = transformRectBounds({ x: 0, y: 0, w: width, h: height }, invertMatrix(contextMatrix(context)));
  const known = outsides.get(path);
  if (known && covers(known.rect, seen)) return known.path;
  // With some space around it the same shape serves while the view is moved.
  const rect = { x: seen.x - seen.w, y: seen.y - seen.h, w: 3 * seen.w, h: 3 * seen.h };
  const outside = new Path2D(path);
  outside.rect(rect.x, rect.y, rect.w, rect.h);
  outsides.set(path, { rect, path: outside });
  return outside;
}

function covers(rect: Rect, seen: Rect): boolean {
  return (
    rect.x <= seen.x &&
    rect.y <= seen.y &&
    rect.x + rect.w >= seen.x + seen.w &&
    rect.y + rect.h >= seen.y + seen.h &&
    rect.w < seen.w * 100
  );
}
