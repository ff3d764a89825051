import { applyLiveCorners, hasCornerRadii, liveCornerRadii } from './corners';
import { insertAnchorAt, nearestOnSubpath } from './curves';
import type { Anchor, Point } from './types';

/** A point of a path that is nearer than this to an anchor, in points, counts as that anchor. */
const AT_ANCHOR = 1e-3;

/** A path with an anchor at the requested position. */
interface AnchoredPath {
  anchors: Anchor[];
  /** Index of that anchor. */
  index: number;
  /**
   * Returns the new index of an anchor of the original path. If a corner was replaced by two anchors, it is
   * that of the first.
   */
  indexOf(old: number): number;
}

/**
 * Returns a path of the same shape with an anchor at the drawn point nearest to the given one. A live corner
 * takes at most half of an edge, so corners that the new anchor leaves too little room are converted to anchors.
 */
export function anchorOnOutline(anchors: Anchor[], closed: boolean, { x, y }: Point): AnchoredPath {
  const corners = hasCornerRadii(anchors) ? liveCornerRadii(anchors, closed) : [];
  const rounded = new Set<number>();
  while (true) {
    const outline = drawCorners(anchors, closed, rounded);
    const place = nearestOnSubpath(outline, closed, x, y)!;
    const ends = [place.index, (place.index + 1) % outline.length];
    const end = ends.find(i => Math.hypot(outline[i].x - place.x, outline[i].y - place.y) < AT_ANCHOR);
    const all = end === undefined ? insertAnchorAt(outline, closed, place.index, place.t) : outline;
    const index = end ?? place.index + 1;
    const converted = [...rounded];
    const indexOf = (old: number) => {
      const at = old + converted.filter(i => i < old).length;
      return end === undefined && at >= index ? at + 1 : at;
    };
    const left = corners.length ? liveCornerRadii(all, closed) : [];
    const shrunk = corners.flatMap(({ d }, i) => (!rounded.has(i) && left[indexOf(i)].d < d - 1e-6 ? i : []));
    if (!shrunk.length) return { anchors: all, index, indexOf };
    for (const i of shrunk) rounded.add(i);
  }
}

/** Converts some of the live corners of a path to anchors. */
function drawCorners(anchors: Anchor[], closed: boolean, rounded: ReadonlySet<number>): Anchor[] {
  if (!rounded.size) return anchors;
  const alone = anchors.map((anchor, i) => (rounded.has(i) ? anchor : { ...anchor, corner: undefined }));
  const drawn = applyLiveCorners(alone, closed);
  return anchors.flatMap((anchor, i) => {
    const at = i + [...rounded].filter(each => each < i).length;
    if (rounded.has(i)) return drawn.slice(at, at + 2);
    return { ...drawn[at], ...(anchor.corner && { corner: anchor.corner }) };
  });
}
