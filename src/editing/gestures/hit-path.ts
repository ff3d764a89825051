import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { effectPath, nodePath } from '../../core/render/node-path';

/** The stroke band is worked out as if it were so many pixels wide, so that curves stay exact at any zoom. */
const BAND_PIXELS = 16;

let context: OffscreenCanvasRenderingContext2D | CanvasRenderingContext2D | null = null;

/** One drawing surface that serves only to ask whether points lie in shapes. */
export function scratchContext(): OffscreenCanvasRenderingContext2D | CanvasRenderingContext2D {
  if (context) return context;
  if (typeof OffscreenCanvas === 'function') context = new OffscreenCanvas(1, 1).getContext('2d');
  context ??= document.createElement('canvas').getContext('2d')!;
  return context;
}

/** Whether a point lies inside the outline of a path or compound path as it was drawn by hand. */
export function insideOutline(doc: DocumentView, node: Node, x: number, y: number): boolean {
  const path = nodePath(doc, node);
  return !!path && scratchContext().isPointInPath(path, x, y, fillRuleOf(node));
}

/**
 * Whether a point hits the fill or the stroke of a path or compound path. Without a stroke, and in outline view, its
 * line is as wide as the tolerance makes it. The side on which a stroke is aligned doesn't count.
 */
export function hitPathNode(
  doc: DocumentView,
  node: Node,
  x: number,
  y: number,
  tolerance: number,
  outline = false,
  fillOnly = false,
): boolean {
  const path = outline ? nodePath(doc, node) : effectPath(doc, node);
  if (!path) return false;
  if (!outline && node.fill && scratchContext().isPointInPath(path, x, y, fillRuleOf(node))) return true;
  if (fillOnly) return false;
  const painted = !outline && node.stroke ? (node.strokeWidth ?? 1) : 0;
  return onStroke(path, node, x, y, Math.max(painted, 2 * tolerance));
}

function onStroke(path: Path2D, node: Node, x: number, y: number, width: number): boolean {
  const scratch = scratchContext();
  const scale = Math.max(1, BAND_PIXELS / width);
  scratch.setTransform(scale, 0, 0, scale, 0, 0);
  scratch.lineWidth = width;
  scratch.lineJoin = node.strokeJoin ?? 'miter';
  scratch.lineCap = node.strokeCap ?? 'butt';
  scratch.miterLimit = node.miterLimit ?? 10;
  // Where the tolerance widens the band, it reaches as far beyond the ends of the line as beside it.
  if (width > (node.strokeWidth ?? 1) || !node.stroke) scratch.lineCap = 'round';
  const hit = scratch.isPointInStroke(path, x * scale, y * scale);
  scratch.setTransform(1, 0, 0, 1, 0, 0);
  return hit;
}

function fillRuleOf(node: Node): CanvasFillRule {
  return (node.type === 'compound' && node.fillRule) || 'nonzero';
}
