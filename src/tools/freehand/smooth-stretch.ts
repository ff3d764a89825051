import { isSmoothAnchor, nearestOnSubpath } from '../../core/geometry/curves';
import { fitStroke, type StrokeFit } from '../../core/geometry/fit-stroke';
import { sampleSpan } from '../../core/geometry/refit-anchors';
import type { Anchor, Point, Subpath } from '../../core/geometry/types';
import { alignOppositeHandle } from '../../editing/gestures/anchor-handles';

/**
 * The anchors from `first` to `last` of a path. On a closed one `last` may lie beyond the last index, since the stretch
 * can run past the path's start.
 */
export interface SmoothedStretch {
  first: number;
  last: number;
}

/** The stretch of a path with that part which lies within `reach` of a point; itself when nothing is added. */
export function touchStretch(
  { anchors, closed }: Subpath,
  stretch: SmoothedStretch | null,
  { x, y }: Point,
  reach: number,
): SmoothedStretch | null {
  const nearest = nearestOnSubpath(anchors, closed, x, y);
  if (!nearest || nearest.d > reach) return stretch;
  const count = anchors.length;
  const isNear = (i: number) => {
    const anchor = anchors[i % count];
    return Math.hypot(anchor.x - x, anchor.y - y) <= reach;
  };
  let first = nearest.index;
  let last = first + 1;
  if (isNear(first) && (closed || first > 0)) first--;
  if (isNear(last) && (closed || last < count - 1)) last++;
  if (!stretch) return first < 0 ? { first: first + count, last: last + count } : { first, last };
  // Round a closed path, the way that adds least.
  const grown = (closed ? [-count, 0, count] : [0]).map(shift => ({
    first: Math.min(stretch.first, first + shift),
    last: Math.max(stretch.last, last + shift),
  }));
  const [least] = grown.sort((a, b) => a.last - a.first - (b.last - b.first));
  return least.first === stretch.first && least.last === stretch.last ? stretch : least;
}

/** The anchors of the whole path with a stretch of it drawn anew, or null where that would take as many anchors. */
export function smoothStretch(
  { anchors, closed }: Subpath,
  stretch: SmoothedStretch,
  fit: StrokeFit,
): Anchor[] | null {
  const count = anchors.length;
  if (closed && stretch.last - stretch.first >= count) {
    const ring = fitStroke(sampleSpan(anchors, 0, 0, true), { ...fit, isLoop: true });
    return ring.length < count && ring.length > 2 ? ring : null;
  }
  const first = (stretch.first + count) % count;
  const last = first + stretch.last - stretch.first;
  if (last - first < 2) return null;
  const fitted = fitStroke(sampleSpan(anchors, first, last % count, closed), fit);
  if (fitted.length > last - first) return null;
  const inner = fitted.slice(1, -1);
  const start = withHandle(anchors[first], 'out', fitted[0]);
  const end = withHandle(anchors[last % count], 'in', fitted[fitted.length - 1]);
  const drawn = [start, ...inner, end];
  if (last < count) return [...anchors.slice(0, first), ...drawn, ...anchors.slice(last + 1)];
  const around = [...drawn, ...anchors.slice(last + 1 - count, first)];
  return around.length > 2 ? around : null;
}

/** An anchor with one handle of a new curve; where the path ran on smoothly it goes on to do so. */
function withHandle(anchor: Anchor, part: 'in' | 'out', { ix, iy, ox, oy }: Anchor): Anchor {
  const turned = { ...anchor, ...(part === 'in' ? { ix, iy } : { ox, oy }) };
  return isSmoothAnchor(anchor) ? alignOppositeHandle(turned, part) : turned;
}
