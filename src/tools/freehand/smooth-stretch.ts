import { isSmoothAnchor, nearestOnSubpath } from '../../core/geometry/curves';
import { fitStroke, type StrokeFit } from '../../core/geometry/fit-stroke';
import { sampleSpan } from '../../core/geometry/refit-anchors';
import type { Anchor, Point, Subpath } from '../../core/geometry/types';
import { alignOppositeHandle } from '../../editing/gestures/anchor-handles';

/**
 * The anchors from `first` to `last` of a path. On closed paths, `last` can exceed the number of anchors,
 * because the stretch may include the start of the path.
 */
export interface SmoothedStretch {
  first: number;
  last: number;
}

/**
 * Extends a stretch by the part of the path within `reach` of a point. Returns the same object if nothing was
 * added.
 */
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
  // On a closed path, extend in the direction that adds fewer anchors.
  const grown = (closed ? [-count, 0, count] : [0]).map(shift => ({
    first: Math.min(stretch.first, first + shift),
    last: Math.max(stretch.last, last + shift),
  }));
  const [least] = grown.sort((a, b) => a.last - a.first - (b.last - b.first));
  return least.first === stretch.first && least.last === stretch.last ? stretch : least;
}

/** Returns the anchors of the path with a smoothed stretch, or null if that wouldn't reduce their number. */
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

/** Returns an anchor with one handle of the new curve. Smooth anchors stay smooth. */
function withHandle(anchor: Anchor, part: 'in' | 'out', { ix, iy, ox, oy }: Anchor): Anchor {
  const turned = { ...anchor, ...(part === 'in' ? { ix, iy } : { ox, oy }) };
  return isSmoothAnchor(anchor) ? alignOppositeHandle(turned, part) : turned;
}
