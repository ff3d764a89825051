import type { DocumentView } from '../document/document-view';
import type { CompoundNode, Node, PathNode } from '../document/node';
import { lineAfterEffects, pathAlong } from '../live/line-after-effects';
import { effectSubpaths, groupSubpathsByPaint, hasPathEffects } from '../live/path-effects';
import { drawHooks } from './draw-hooks';
import { type DrawOptions, thinnestLine } from './draw-options';
import { effectPath, fillRuleOf, nodePath } from './node-path';
import { fillWithPaint, isOpaquePaint, resolvePaint } from './paint-style';
import { isOutsideStroke, strokeAligned, strokeBothSides } from './stroke-path';
import { tracedPath } from './trace-path';

/** Draws a path or compound path with its fill and stroke, or as an outline. */
export function drawPath(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: PathNode | CompoundNode,
  options: DrawOptions,
): void {
  const path = options.outline ? nodePath(doc, node) : effectPath(doc, node);
  if (!path) return;
  if (options.outline) {
    strokeHairline(context, path, options);
    return;
  }
  const parts = hasPathEffects(node) ? paintedParts(doc, node) : null;
  const thinnest = thinnestLine(options);
  if (!parts) fillAndStroke(context, doc, node, path, lineAfterEffects(doc, node), thinnest);
  else for (const part of parts) fillAndStroke(context, doc, part.node, part.path, part.line, thinnest);
}

/** Strokes a path in the style of outline mode. */
export function strokeHairline(
  context: CanvasRenderingContext2D,
  path: Path2D,
  options: DrawOptions,
  scale = 1,
): void {
  context.strokeStyle = options.outlineColor ?? '#000';
  context.lineWidth = (options.hairline ?? 1) / scale;
  context.lineCap = 'butt';
  context.lineJoin = 'miter';
  context.setLineDash([]);
  context.stroke(path);
}

/**
 * Paints a shape with a node's fill and stroke. `line` is the node with the shape as its path, used for
 * arrowheads and dashes.
 */
export function fillAndStroke(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  path: Path2D,
  line: Node,
  thinnest: number,
): void {
  const { fill } = node;
  const fillRule = fillRuleOf(node);
  const paintFill = (target: CanvasRenderingContext2D) =>
    fill && fillWithPaint(target, doc, node, fill, path, fillRule);
  const stroke =
    node.strokeWidth && node.strokeWidth > 0 ? resolvePaint(context, doc, node, node.stroke) : null;
  if (stroke) context.strokeStyle = stroke;
  if (!stroke || !isOutsideStroke(node)) paintFill(context);
  else if (isOpaquePaint(fill)) {
    // The fill covers the inner half of the stroke exactly up to the edge.
    strokeBothSides(context, line, path, thinnest);
    paintFill(context);
    return;
  }
  if (!stroke) return;
  strokeAligned(context, doc, node, drawHooks.strokePath?.(line, path) ?? path, fillRule, {
    fillInside: paintFill,
    line,
    thinnest,
  });
  const arrowheads = drawHooks.arrowheads?.(line);
  if (!arrowheads) return;
  context.fillStyle = stroke;
  for (const arrowhead of arrowheads) context.fill(arrowhead);
}

interface PaintedPart {
  node: Node;
  line: Node;
  path: Path2D;
}

/**
 * Parts to which path effects have given their own paints, by the array of subpaths that the effects
 * returned.
 */
const painted = new WeakMap<object, PaintedPart[] | null>();

function paintedParts(doc: DocumentView, node: PathNode | CompoundNode): PaintedPart[] | null {
  const subpaths = effectSubpaths(doc, node);
  let parts = painted.get(subpaths);
  if (parts === undefined) {
    const groups = groupSubpathsByPaint(node, subpaths);
    parts =
      groups?.map(({ style, subpaths: own }) => {
        const part = { ...node, ...style } as Node;
        return { node: part, line: pathAlong(part, own), path: tracedPath(own) };
      }) ?? null;
    painted.set(subpaths, parts);
  }
  return parts;
}
