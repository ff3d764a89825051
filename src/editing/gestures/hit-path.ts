import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { effectPath, nodePath } from '../../core/render/node-path';

/**
 * Strokes are tested at a scale at which they are at least this wide, so that curves stay exact at any zoom.
 */
const BAND_PIXELS = 16;

let context: OffscreenCanvasRenderingContext2D | CanvasRenderingContext2D | null = null;

/** Returns a shared canvas context that is only used for hit tests. */
export function scratchContext(): OffscreenCanvasRenderingContext2D | CanvasRenderingContext2D {
  if (context) return context;
  if (typeof OffscreenCanvas === 'function') context = new OffscreenCanvas(1, 1).getContext('2d');
  context ??= document.createElement('canvas').getContext('2d')!;
  return context;
}

/** Returns true if a point lies inside the outline of a path or compound path, without its effects. */
export function insideOutline(doc: DocumentView, node: Node, x: number, y: number): boolean {
  const path = nodePath(doc, node);
  return !!path && scratchContext().isPointInPath(path, x, y, fillRuleOf(node));
}

/**
 * Returns true if a point hits the fill or stroke of a path or compound path. Lines without a stroke, and all
 * lines in outline view, are as wide as the tolerance. Stroke alignment is ignored.
 */
export function hitPathNode(
  doc: DocumentView,
  node: Node,
  x: number,
  y: number,
  tolerance: number,
  outline: boolean,
  fillOnly: boolean,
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
  // A band that the tolerance has widened also extends beyond the ends of the line.
  if (width > (node.strokeWidth ?? 1) || !node.stroke) scratch.lineCap = 'round';
  const hit = scratch.isPointInStroke(path, x * scale, y * scale);
  scratch.setTransform(1, 0, 0, 1, 0, 0);
  return hit;
}

function fillRuleOf(node: Node): CanvasFillRule {
  return (node.type === 'compound' && node.fillRule) || 'nonzero';
}
