import { isStraightSegment, segmentAt, segmentCount } from './curves';
import { squaredDistanceToSpan } from './fit-curves';
import type { Anchor } from './types';

/** Maximum distance of handles from a line that don't visibly bend it. */
const STRAIGHT = 0.01;

/**
 * Removes the handles of straight lines from an outline. Lines between two anchors in `staying` keep theirs.
 */
export function withoutIdleHandles(
  anchors: readonly Anchor[],
  closed: boolean,
  { tolerance = STRAIGHT, staying }: { tolerance?: number; staying?: ReadonlySet<Anchor> } = {},
): Anchor[] {
  const result = [...anchors];
  for (let i = 0; i < segmentCount(anchors, closed); i++) {
    const next = (i + 1) % anchors.length;
    const [a, b] = [anchors[i], anchors[next]];
    if (isStraightSegment(segmentAt(anchors, i)) || (staying?.has(a) && staying.has(b))) continue;
    const handles = [
      { x: a.ox, y: a.oy },
      { x: b.ix, y: b.iy },
    ];
    if (handles.some(handle => squaredDistanceToSpan(handle, a, b) > tolerance * tolerance)) continue;
    result[i] = { ...result[i], ox: a.x, oy: a.y };
    result[next] = { ...result[next], ix: b.x, iy: b.y };
  }
  return result;
}
