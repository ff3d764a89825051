import { sharedBounds } from '../../core/bounds/node-bounds';
import type { DocumentView } from '../../core/document/document-view';
import { liveGeneratorOf } from '../../core/document/live-kinds';
import type { Node } from '../../core/document/node';
import { hasAppearance } from '../../core/live/appearance';
import { drawNode } from '../../core/render/draw-node';

/** How much is drawn between two pauses, in objects and in milliseconds. */
const OBJECTS = 100;
const TIME = 2;

/**
 * Draws a node, as if it were visible, into a small square, and gives the picture's address, or null when it paints
 * nothing. It pauses again and again, so that thousands of objects never keep the page waiting.
 */
export function* paintThumbnail(doc: DocumentView, node: Node, size: number): Generator<void, string | null> {
  const bounds = sharedBounds(doc, node, 'visual');
  const extent = bounds && Math.max(bounds.w, bounds.h);
  if (!extent) return null;
  const ratio = Math.min(2, window.devicePixelRatio || 1);
  const pixels = Math.round(size * ratio);
  const canvas = Object.assign(document.createElement('canvas'), { width: pixels, height: pixels });
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  const zoom = (size - 2) / extent;
  context.scale(ratio, ratio);
  context.translate(size / 2, size / 2);
  context.scale(zoom, zoom);
  context.translate(-bounds.x - bounds.w / 2, -bounds.y - bounds.h / 2);

  const options = { hairline: 1 / zoom, scale: zoom * ratio };
  let began = performance.now();
  let count = 0;
  for (const part of drawnParts(doc, node.hidden ? { ...node, hidden: false } : node)) {
    drawNode(context, doc, part, options);
    if (++count < OBJECTS && performance.now() - began < TIME) continue;
    // The browser only notes what to draw until somebody looks.
    context.getImageData(0, 0, 1, 1);
    yield;
    began = performance.now();
    count = 0;
  }
  return canvas.toDataURL();
}

/** What can be drawn one after the other with the same result as the whole. */
function* drawnParts(doc: DocumentView, node: Node): Generator<Node, void> {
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

/** Whether a container adds nothing to the look of its children. */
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
