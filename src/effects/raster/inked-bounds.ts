import { sharedBounds } from '../../core/bounds/node-bounds';
import { effectMargin } from '../../core/bounds/outsets';
import { commonRect, inflateRect } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';
import { imagesMissedBy } from '../../core/render/decoded-images';
import { inkBounds } from '../../core/render/ink-bounds';
import { beforeEffect } from './before-effect';

/** Where the bounds of all that may be painted are this many times as large as the object, they are worth measuring. */
const ROOMY = 1.5;
/** So many pixels tell well enough where the ink of an object ends. */
const MEASURED_SIDE = 500;

/**
 * The box around all that an object paints. Bounds leave room for any letter around a text, more than an em on each
 * side, of which a filter would make most of its pixels: there it is measured what is really inked.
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
  return commonRect(painted, inflateRect(ink, reach + 2 / scale));
}
