import { geometricBounds } from '../../core/bounds/node-bounds';
import { containsRect, inflateRect, transformRectBounds } from '../../core/bounds/rects';
import { clippingPathId } from '../../core/document/clipping-path';
import type { DocumentView } from '../../core/document/document-view';
import type { ImageNode, Node } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';
import { isMasked, maskArtOf } from '../../core/live/mask-art';
import { frameOf } from './placement';

/** The part of its size by which a picture may fall short of a mask that it was meant to fill. */
const SLOPPY = 0.02;

/**
 * Whether an image's frame covers a mask that clips it, as a portrait does in a circle: another picture has to cover it, too.
 * What clips a whole page with all that is on it says nothing of one picture.
 */
export function fillsMask(doc: DocumentView, image: ImageNode): boolean {
  const frame = transformRectBounds(frameOf(image), image.transform);
  const covered = inflateRect(frame, SLOPPY * Math.max(frame.w, frame.h));
  let below = image.id;
  for (let node: Node | undefined = image; node; node = doc.get(node.parent ?? '')) {
    if (masksOf(doc, node, below).some(mask => containsRect(covered, mask))) return true;
    below = node.id;
  }
  return false;
}

/** The areas outside of which a node shows nothing of itself or of what it holds. */
function masksOf(doc: DocumentView, node: Node, below: string): Rect[] {
  const clipping = clippingPathId(node);
  const path = clipping && clipping !== below ? geometricBounds(doc, doc.get(clipping)) : null;
  const { opacityMask } = node;
  const art = opacityMask?.clip && isMasked(node) ? maskArtOf(doc, opacityMask) : null;
  const painted = art && geometricBounds(art.view, art.root);
  return [path ?? [], painted ? transformRectBounds(painted, art.transform) : []].flat();
}
