import { lerp } from '../../base/numbers';
import {
  insertAnchorAt,
  reverseAnchors,
  segmentAt,
  segmentCount,
  segmentLength,
  signedArea,
} from '../../core/geometry/curves';
import type { Anchor, Point, Subpath } from '../../core/geometry/types';

/** The tolerance for measuring segment lengths. */
const TOLERANCE = 0.5;
/** Almost equal candidates count as equal, so that rounding errors don't decide between them. */
const EQUAL = 1 - 1e-6;

/**
 * Gives two outlines the same number of anchors. Closed ones are matched so that they don't rotate or cross
 * themselves during the blend.
 */
export function matchAnchors(a: Subpath, b: Subpath): [Anchor[], Anchor[]] {
  const count = Math.max(a.anchors.length, b.anchors.length);
  const [from, to] = [padAnchors(a, count), padAnchors(b, count)];
  if (!a.closed || !b.closed || count < 2) return [from, to];
  return [from, turnedLike(from, signedArea(from) * signedArea(to) < 0 ? reverseAnchors(to) : to)];
}

/** Interpolates between two matched lists of anchors. */
export function lerpAnchors(a: readonly Anchor[], b: readonly Anchor[], t: number): Anchor[] {
  const between = new Array<Anchor>(a.length);
  for (let i = 0; i < a.length; i++) {
    const [from, to] = [a[i], b[i]];
    between[i] = {
      x: lerp(from.x, to.x, t),
      y: lerp(from.y, to.y, t),
      ix: lerp(from.ix, to.ix, t),
      iy: lerp(from.iy, to.iy, t),
      ox: lerp(from.ox, to.ox, t),
      oy: lerp(from.oy, to.oy, t),
    };
  }
  return between;
}

/** Adds anchors to an outline by splitting its longest segment until it has `count` of them. */
function padAnchors({ anchors, closed }: Subpath, count: number): Anchor[] {
  let padded = anchors;
  const length = (i: number) => segmentLength(segmentAt(padded, i), TOLERANCE);
  const lengths =
    padded.length < count ? Array.from({ length: segmentCount(padded, closed) }, (_, i) => length(i)) : [];
  while (padded.length < count && lengths.length) {
    let longest = 0;
    for (let i = 1; i < lengths.length; i++) if (lengths[i] * EQUAL > lengths[longest]) longest = i;
    padded = insertAnchorAt(padded, closed, longest, 0.5);
    lengths.splice(longest, 1, length(longest), length(longest + 1));
  }
  if (padded.length >= count) return padded;
  return [...padded, ...new Array<Anchor>(count - padded.length).fill(padded[padded.length - 1])];
}

/** Rotates a closed list of anchors, so that it best matches another one when both are centered. */
function turnedLike(model: readonly Anchor[], anchors: readonly Anchor[]): Anchor[] {
  const count = anchors.length;
  const [m, c] = [anchorCentroid(model), anchorCentroid(anchors)];
  let best = 0;
  let least = Number.POSITIVE_INFINITY;
  for (let shift = 0; shift < count; shift++) {
    let sum = 0;
    for (let i = 0; i < count && sum < least; i++) {
      const [from, to] = [model[i], anchors[(i + shift) % count]];
      sum += (from.x - m.x - to.x + c.x) ** 2 + (from.y - m.y - to.y + c.y) ** 2;
    }
    if (sum >= least * EQUAL) continue;
    least = sum;
    best = shift;
  }
  return [...anchors.slice(best), ...anchors.slice(0, best)];
}

function anchorCentroid(anchors: readonly Anchor[]): Point {
  let [x, y] = [0, 0];
  for (const anchor of anchors) {
    x += anchor.x;
    y += anchor.y;
  }
  return { x: x / anchors.length, y: y / anchors.length };
}
