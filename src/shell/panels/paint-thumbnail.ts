import { sharedBounds } from '../../core/bounds/node-bounds';
import { unionRect } from '../../core/bounds/rects';
import { hasAppearance } from '../../core/document/appearance';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';
import { liveGeneratorOf } from '../../core/live/live-kinds';
import { drawNode } from '../../core/render/draw-node';

/** Number of objects to measure or draw between two pauses. */
const PAUSE = 20;

/**
 * Draws a node into a small square, even if it is hidden. Returns the address of the image, or null if the
 * node paints nothing. Pauses regularly, so that large groups don't block the page.
 */
export function* paintThumbnail(doc: DocumentView, node: Node, size: number): Generator<void, string | null> {
  const parts: Node[] = [];
  let bounds: Rect | null = null;
  for (const part of drawnParts(doc, node.hidden ? { ...node, hidden: false } : node)) {
    parts.push(part);
    bounds = unionRect(bounds, sharedBounds(doc, part, 'visual'));
    if (parts.length % PAUSE === 0) yield;
  }
  if (!bounds) return null;

  const ratio = Math.min(2, window.devicePixelRatio || 1);
  const pixels = Math.round(size * ratio);
  const canvas = Object.assign(document.createElement('canvas'), { width: pixels, height: pixels });
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.scale(ratio, ratio);
  const zoom = fitInto(context, bounds, size, 1);
  if (!zoom) return null;
  const options = { hairline: 1 / zoom, scale: zoom * ratio, textAsBars: true };
  for (const [i, part] of parts.entries()) {
    drawNode(context, doc, part, options);
    if (i % PAUSE !== PAUSE - 1) continue;
    // Canvas drawing is deferred. Reading a pixel forces it, so that the pause is effective.
    context.getImageData(0, 0, 1, 1);
    yield;
  }
  return canvas.toDataURL();
}

/** Draws a small object without pauses, fitted into a square with padding. */
export function drawNodeThumbnail(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  size: number,
  padding = 4,
): void {
  const bounds = sharedBounds(doc, node, 'visual');
  context.save();
  const zoom = bounds && fitInto(context, bounds, size, padding);
  if (zoom) drawNode(context, doc, node, { hairline: 1 / zoom, scale: context.getTransform().a });
  context.restore();
}

/**
 * Transforms the context so that `bounds` fits into the center of a square. Returns the scale, or 0 for empty
 * bounds.
 */
function fitInto(context: CanvasRenderingContext2D, bounds: Rect, size: number, padding: number): number {
  const extent = Math.max(bounds.w, bounds.h);
  if (!extent) return 0;
  const zoom = (size - 2 * padding) / extent;
  context.translate(size / 2, size / 2);
  context.scale(zoom, zoom);
  context.translate(-bounds.x - bounds.w / 2, -bounds.y - bounds.h / 2);
  return zoom;
}

/** Yields the parts of a node that can be drawn one by one with the same result. */
export function* drawnParts(doc: DocumentView, node: Node): Generator<Node, void> {
  if (node.hidden) return;
  if (!isPlainContainer(node)) {
    yield node;
    return;
  }
  for (const id of node.children!) {
    const child = doc.get(id);
    if (child) yield* drawnParts(doc, child);
  }
}

/** Returns true if a container doesn't change how its children look. */
function isPlainContainer(node: Node): boolean {
  return (
    (node.type === 'layer' || (node.type === 'group' && !node.clip)) &&
    (node.opacity ?? 1) === 1 &&
    (node.blendMode ?? 'normal') === 'normal' &&
    !node.effects?.length &&
    !node.opacityMask &&
    !node.knockout &&
    !node.isolate &&
    !hasAppearance(node) &&
    !liveGeneratorOf(node)
  );
}
