import { sharedBounds } from '../bounds/node-bounds';
import { unionRect } from '../bounds/rects';
import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import type { Rect } from '../geometry/types';
import type { DeviceRect } from './draw-hooks';
import { drawNode } from './draw-node';
import { newLayer, type OffscreenLayer, offscreenLayerPool } from './offscreen-layers';

/**
 * Maximum side of the picture used for measuring, in pixels. Everything that fits into one piece of an export
 * is measured exactly.
 */
const MOST_SIDE = 2560;

/**
 * Returns the bounds of the pixels that nodes really color, measured on a picture of them. Calculated bounds
 * only tell how far corners, letters and effects may reach. `scale` is pixels per point; very large artwork
 * is measured more coarsely.
 */
export function inkBounds(doc: DocumentView, nodes: readonly Node[], scale: number): Rect | null {
  let painted: Rect | null = null;
  for (const node of nodes) painted = unionRect(painted, sharedBounds(doc, node, 'painted'));
  if (!painted) return null;
  const fineness = Math.min(scale, MOST_SIDE / Math.max(painted.w, painted.h));
  const [left, top] = [Math.floor(painted.x * fineness), Math.floor(painted.y * fineness)];
  const layer = offscreenLayerPool.acquire(painted.w * fineness + 2, painted.h * fineness + 2);
  try {
    layer.context.setTransform(fineness, 0, 0, fineness, -left, -top);
    for (const node of nodes)
      drawNode(layer.context, doc, node, { scale: fineness, hairline: 1 / fineness, viewRect: painted });
    const ink = inkOf(layer);
    return (
      ink && {
        x: (left + ink.x) / fineness,
        y: (top + ink.y) / fineness,
        w: ink.w / fineness,
        h: ink.h / fineness,
      }
    );
  } finally {
    offscreenLayerPool.release(layer);
  }
}

/** Returns the bounds of all pixels that aren't fully transparent, or null if there are none. */
export function inkOf({ canvas }: OffscreenLayer): DeviceRect | null {
  const { width, height } = canvas;
  // Read from a copy: browsers slow down all drawing on a bitmap that is read.
  const { context } = newLayer(width, height, { willReadFrequently: true });
  context.drawImage(canvas, 0, 0);
  const pixels = new Uint32Array(context.getImageData(0, 0, width, height).data.buffer);
  let [left, right, top, bottom] = [width, -1, -1, -1];
  for (let y = 0; y < height; y++) {
    const row = y * width;
    let first = 0;
    while (first < width && !pixels[row + first]) first++;
    if (first === width) continue;
    let last = width - 1;
    while (!pixels[row + last]) last--;
    left = Math.min(left, first);
    right = Math.max(right, last);
    if (top < 0) top = y;
    bottom = y;
  }
  return top < 0 ? null : { x: left, y: top, w: right - left + 1, h: bottom - top + 1 };
}
