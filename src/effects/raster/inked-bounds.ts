import { sharedBounds } from '../../core/bounds/node-bounds';
import { effectMargin } from '../../core/bounds/outsets';
import { inflateRect, intersectRect } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';
import { imagesMissedBy } from '../../core/render/decoded-images';
import { inkBounds } from '../../core/render/ink-bounds';
import { beforeEffect } from './before-effect';

/** Bounds are measured if they are this many times larger than the object. */
const ROOMY = 1.5;
/** The image size for measuring bounds, in pixels. */
const MEASURED_SIDE = 500;

/**
 * Returns the bounds of everything that an object paints. Estimated bounds of text include a margin of more
 * than an em, which would waste most of a filter's pixels, so large margins are measured.
 */
export function inkedBounds(doc: DocumentView, node: Node): Rect | null {
  const painted = sharedBounds(doc, node, 'painted');
  const visual = sharedBounds(doc, node, 'visual');
  if (!painted || !visual || painted.w * painted.h < ROOMY * visual.w * visual.h) return painted;
  const bare = beforeEffect(node, 0);
  const scale = Math.min(1, MEASURED_SIDE / Math.max(painted.w, painted.h));
  let ink: Rect | null = null;
  const { loading } = imagesMissedBy(() => void (ink = inkBounds(doc, [bare], scale)));
  if (!ink || loading.length) return painted;
  const onPixels = node.effects?.filter(effect => !bare.effects!.includes(effect));
  const reach = effectMargin({ ...node, effects: onPixels } as Node, sharedBounds(doc, node, 'geometric'));
  return intersectRect(painted, inflateRect(ink, reach + 2 / scale));
}
