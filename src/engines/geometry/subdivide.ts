import {
  isStraightSegment,
  segmentAt,
  segmentCount,
  segmentLength,
  splitCubic,
  withEvenHandles,
} from '../../core/geometry/curves';
import type { Anchor, Point, Rect, Segment } from '../../core/geometry/types';

/** Splits segments into short ones, so that tools that move single anchors can bend the outline anywhere. */

const MOST_PIECES_IN_BRUSH = 64;
const MOST_PIECES_FOR_WARP = 32;

/**
 * Splits the segments near a brush into pieces of at most `maxLength` without changing the outline. `box`
 * contains the brush. Adds at most `most` anchors. Returns the same array if there is nothing to split.
 */
export function densifyInBrush(
  anchors: Anchor[],
  closed: boolean,
  box: Rect,
  maxLength: number,
  most = Number.POSITIVE_INFINITY,
): Anchor[] {
  if (!segmentCount(anchors, closed) || !(maxLength > 0)) return anchors;
  let room = most;
  return cutSegments(anchors, closed, segment => {
    if (room < 1 || !meetsBox(segment, box)) return null;
    const length = isStraightSegment(segment) ? chord(segment) : segmentLength(segment, 0.5);
    const pieces = Math.min(MOST_PIECES_IN_BRUSH, room + 1, Math.ceil(length / maxLength));
    if (pieces > 1) room -= pieces - 1;
    return pieces > 1 ? { segment: withEvenHandles(segment), pieces } : null;
  });
}

/** Splits every segment into pieces of about `maxLength`, and gives straight ones handles. */
export function subdivideForWarp(anchors: Anchor[], closed: boolean, maxLength: number): Anchor[] {
  if (!segmentCount(anchors, closed) || !(maxLength > 0)) return anchors;
  return cutSegments(anchors, closed, segment => {
    const bent = withEvenHandles(segment);
    const [x0, y0, x1, y1, x2, y2, x3, y3] = bent;
    const length = chord(bent) + Math.hypot(x1 - x0, y1 - y0) + Math.hypot(x3 - x2, y3 - y2);
    const pieces = Math.max(1, Math.min(MOST_PIECES_FOR_WARP, Math.ceil(length / maxLength)));
    return { segment: bent, pieces };
  });
}

interface Cut {
  segment: Segment;
  pieces: number;
}

/** Splits each segment as `plan` returns it; null keeps it. Unaffected anchors stay the same objects. */
function cutSegments(anchors: Anchor[], closed: boolean, plan: (segment: Segment) => Cut | null): Anchor[] {
  const result: Anchor[] = [];
  const count = segmentCount(anchors, closed);
  let changed = false;
  // Splitting a segment also changes the in-handle of the next anchor, which is processed later.
  let arriving: Point | null = null;
  for (const [i, original] of anchors.entries()) {
    const cut = i < count ? plan(segmentAt(anchors, i)) : null;
    if (!cut && !arriving) {
      result.push(original);
      continue;
    }
    let current: Anchor = arriving ? { ...original, ix: arriving.x, iy: arriving.y } : { ...original };
    arriving = null;
    result.push(current);
    if (!cut) continue;
    changed = true;
    let rest = cut.segment;
    for (let k = cut.pieces; k > 1; k--) {
      const [piece, other] = splitCubic(rest, 1 / k);
      current.ox = piece[2];
      current.oy = piece[3];
      current = { x: other[0], y: other[1], ix: piece[4], iy: piece[5], ox: other[2], oy: other[3] };
      result.push(current);
      rest = other;
    }
    current.ox = rest[2];
    current.oy = rest[3];
    arriving = { x: rest[4], y: rest[5] };
  }
  if (arriving) result[0] = { ...result[0], ix: arriving.x, iy: arriving.y };
  return changed ? result : anchors;
}

function chord([x0, y0, , , , , x3, y3]: Segment): number {
  return Math.hypot(x3 - x0, y3 - y0);
}

/** Whether the bounding box of the segment's control points intersects or touches another box. */
export function meetsBox(segment: Segment, { x, y, w, h }: Rect): boolean {
  const [x0, y0, x1, y1, x2, y2, x3, y3] = segment;
  return (
    Math.min(x0, x1, x2, x3) <= x + w &&
    Math.max(x0, x1, x2, x3) >= x &&
    Math.min(y0, y1, y2, y3) <= y + h &&
    Math.max(y0, y1, y2, y3) >= y
  );
}
