import { now } from '../../base/artwork-modules';
import { clippingPath, sharedBounds } from '../bounds/node-bounds';
import type { DocumentView } from '../document/document-view';
import type { GroupNode, Node } from '../document/node';
import { clippingParts, clipsAsShown } from '../live/clipping-parts';
import { lineAfterEffects } from '../live/line-after-effects';
import { textEngine } from '../text/text-engine';
import { drawApart } from './draw-apart';
import { type DrawOptions, thinnestLine } from './draw-options';
import type { PaintNode } from './knockout-group';
import { effectPath, fillRuleOf } from './node-path';
import { offscreenLayerPool } from './offscreen-layers';
import { resolvePaint } from './paint-style';
import { layOver } from './raster-effects';
import { strokeAligned } from './stroke-path';

/** Draws the contents of a clip group: all children but the last, which is the clipping path. */
export type DrawClipped = (context: CanvasRenderingContext2D) => void;

/**
 * Clips a group's other children to its last child. The clipping path's own stroke is drawn above them, its
 * fill never.
 */
export function drawClipped(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  group: GroupNode,
  options: DrawOptions,
  drawOthers: DrawClipped,
  paintNode: PaintNode,
): void {
  const clip = clippingPath(doc, group);
  if (!clip) {
    drawOthers(context);
    return;
  }
  if (options.outline) paintNode(context, doc, clip, options);
  else if (clip.type === 'text' || clip.type === 'group') {
    drawMaskClippedChildren(context, doc, clip, options, drawOthers);
    return;
  }
  context.save();
  try {
    context.clip(clipShape(doc, clip), fillRuleOf(clip));
    drawOthers(context);
  } finally {
    context.restore();
  }
  if (options.outline || (clip.type !== 'path' && clip.type !== 'compound')) return;
  if (options.leafFilter?.(clip.id) === false) return;
  const path = clip.strokeWidth > 0 ? effectPath(doc, clip) : null;
  const style = path && resolvePaint(context, doc, clip, clip.stroke);
  if (!path || !style) return;
  context.strokeStyle = style;
  const line = lineAfterEffects(doc, clip);
  strokeAligned(context, doc, clip, path, 'nonzero', { line, thinnest: thinnestLine(options) });
}

/**
 * Clips to text or a group with a mask bitmap. Text can't be a clip path, and overlapping outlines with
 * opposite directions would leave holes.
 */
function drawMaskClippedChildren(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  clip: Node,
  options: DrawOptions,
  drawOthers: DrawClipped,
): void {
  drawApart(context, sharedBounds(doc, clip, 'painted'), content => {
    const mask = offscreenLayerPool.acquire(content.canvas.width, content.canvas.height);
    try {
      mask.context.setTransform(content.getTransform());
      drawOthers(content);
      drawSilhouette(mask.context, doc, clip, options);
      layOver(content, mask.canvas, 0, 0, 'destination-in');
    } finally {
      offscreenLayerPool.release(mask);
    }
  });
}

function drawSilhouette(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  options: DrawOptions,
): void {
  if (node.type === 'text' && !clipsAsShown(node))
    now(textEngine)?.drawTextNode(context, doc, node, {
      scale: options.scale,
      outline: true,
      outlineColor: '#000',
      hairline: 0,
    });
  else if (hasParts(node)) {
    const parts = clippingParts(doc, node);
    for (const part of parts.nodes) drawSilhouette(context, parts.doc, part, options);
  } else {
    context.fillStyle = '#000';
    context.fill(clipShape(doc, node), fillRuleOf(node));
  }
}

const hasParts = (node: Node): boolean => node.type === 'group' || clipsAsShown(node);

/** Clips everything drawn from now on to the clipping path of a group. */
export function clipTo(context: CanvasRenderingContext2D, doc: DocumentView, group: Node): void {
  const clip = clippingPath(doc, group);
  if (clip) context.clip(clipShape(doc, clip), fillRuleOf(clip));
}

/**
 * Returns the area inside a clipping object: its outline without the stroke, or its bounding box if it has no
 * outline.
 */
function clipShape(doc: DocumentView, node: Node): Path2D {
  const path = effectPath(doc, node);
  if (path) return path;
  const shape = new Path2D();
  if (hasParts(node)) {
    const parts = clippingParts(doc, node);
    for (const part of parts.nodes) shape.addPath(clipShape(parts.doc, part));
  } else {
    const bounds = sharedBounds(doc, node, 'geometric');
    if (bounds) shape.rect(bounds.x, bounds.y, bounds.w, bounds.h);
  }
  return shape;
}
