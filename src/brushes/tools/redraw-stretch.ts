import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { insertAnchorAt, nearestOnSubpath, reverseAnchors } from '../../core/geometry/curves';
import type { Anchor, Point } from '../../core/geometry/types';
import { selectedEditablePaths } from '../../tools/drawing/anchor-editing';

type PlaceOnPath = NonNullable<ReturnType<typeof nearestOnSubpath>>;

/** Where a drawn line leaves a path, and where it comes back to it if it does. */
export interface Redrawing {
  path: PathNode;
  from: PlaceOnPath;
  to: PlaceOnPath | null;
}

/** The selected open path that a line was drawn along, or null. `reach` is how far from it the line may begin and end. */
export function redrawnPath(editor: Editor, points: readonly Point[], reach: number): Redrawing | null {
  const [first, last] = [points[0], points[points.length - 1]];
  const near = ({ anchors }: PathNode, { x, y }: Point) => {
    const place = nearestOnSubpath(anchors, false, x, y);
    return place && place.d <= reach ? place : null;
  };
  for (const path of selectedEditablePaths(editor)) {
    if (path.closed || path.anchors.length < 2) continue;
    const from = near(path, first);
    if (!from) continue;
    const to = near(path, last);
    // From one of its ends a path is led on.
    const place = from.index + from.t;
    const isEnd = place < 0.001 || place > path.anchors.length - 1.001;
    return isEnd && !to ? null : { path, from, to };
  }
  return null;
}

/**
 * The anchors of a path with a new line in place of what lies between its two contacts, or between the first one and
 * the path's end. The line begins and ends on the path.
 */
export function spliceAnchors({ path, from, to }: Redrawing, line: readonly Anchor[]): Anchor[] {
  const { anchors } = path;
  const place = ({ index, t }: PlaceOnPath) => index + t;
  const end = to ? place(to) : anchors.length - 1;
  const backwards = end < place(from);
  const [start, stop] = backwards ? [end, place(from)] : [place(from), end];
  const drawn = backwards ? reverseAnchors(line) : [...line];
  const whole = Math.floor(stop);
  const inOneSegment = Math.floor(start) === whole && stop > whole;
  const later = splitAt(anchors, stop);
  const both = splitAt(later.anchors, inOneSegment ? whole + (start - whole) / (stop - whole) : start);
  const [opening, closing] = [both.index, later.index + both.anchors.length - later.anchors.length];
  const before = both.anchors.slice(0, opening);
  const after = both.anchors.slice(closing + 1);
  const last = drawn.length - 1;
  const { ix, iy } = both.anchors[opening];
  const { ox, oy } = both.anchors[closing];
  if (before.length) drawn[0] = { ...drawn[0], ix, iy };
  if (after.length) drawn[last] = { ...drawn[last], ox, oy };
  return [...before, ...drawn, ...after];
}

/** The anchors with one at a place, and which that is. Places count from anchor to anchor. */
function splitAt(anchors: Anchor[], place: number): { anchors: Anchor[]; index: number } {
  const nearest = Math.round(place);
  if (Math.abs(place - nearest) < 1e-6) return { anchors, index: nearest };
  const index = Math.floor(place);
  return { anchors: insertAnchorAt(anchors, false, index, place - index), index: index + 1 };
}
