import { isStraightSegment, segmentAt } from './curves';
import { squaredDistanceToSpan } from './fit-curves';
import type { Anchor } from './types';

/**
 * Removes the handles of an open path that are within `tolerance` of a straight line between their anchors.
 */
export function withoutIdleHandles(anchors: readonly Anchor[], tolerance: number): Anchor[] {
  const result = [...anchors];
  for (let i = 0; i < anchors.length - 1; i++) {
    const [a, b] = [anchors[i], anchors[i + 1]];
    if (isStraightSegment(segmentAt(anchors, i))) continue;
    const handles = [
      { x: a.ox, y: a.oy },
      { x: b.ix, y: b.iy },
    ];
    if (handles.some(handle => squaredDistanceToSpan(handle, a, b) > tolerance * tolerance)) continue;
    result[i] = { ...result[i], ox: a.x, oy: a.y };
    result[i + 1] = { ...result[i + 1], ix: b.x, iy: b.y };
  }
  return result;
}
