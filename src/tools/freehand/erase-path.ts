import { distance, nearestShare } from '../../core/geometry/cubic';
import { cubicSubsegment, makeAnchor, segmentAt, segmentCount, splitCubic } from '../../core/geometry/curves';
import type { Anchor, Point, Segment, Subpath } from '../../core/geometry/types';

/** A movement of an eraser. */
export interface Sweep {
  from: Point;
  to: Point;
  radius: number;
}

/** A part of a path segment. `start` and `end` are set if the part begins or ends at an original anchor. */
interface Part {
  segment: Segment;
  start?: Anchor;
  end?: Anchor;
}

/**
 * Returns the open pieces of a path that remain after erasing, in path order, or null if the eraser doesn't
 * touch the path. A closed path cut once results in one piece.
 */
export function erasePathPieces({ anchors, closed }: Subpath, sweep: Sweep): Anchor[][] | null {
  const pieces: Part[][] = [[]];
  const count = segmentCount(anchors, closed);
  for (let i = 0; i < count; i++) {
    const segment = segmentAt(anchors, i);
    const cuts = erasedSpans(segment, sweep).flat();
    // The remaining spans alternate with the erased ones.
    const ends = [0, ...cuts, 1];
    for (let k = 0; k < ends.length; k += 2) {
      if (k) pieces.push([]);
      const [from, to] = [ends[k], ends[k + 1]];
      if (to <= from) continue;
      const part: Part = { segment: cubicSubsegment(segment, from, to) };
      if (from === 0) part.start = anchors[i];
      if (to === 1) part.end = anchors[(i + 1) % anchors.length];
      pieces.at(-1)!.push(part);
    }
  }
  if (pieces.length < 2) return null;
  if (closed) pieces.unshift([...pieces.pop()!, ...pieces.shift()!]);
  return pieces.filter(piece => piece.length).map(joinParts);
}

/** Returns the erased spans of a segment, as pairs of curve parameters. */
function erasedSpans(segment: Segment, sweep: Sweep): [number, number][] {
  const { radius } = sweep;
  const spans: [number, number][] = [];
  const search = (s: Segment, from: number, to: number): void => {
    const [x, y] = [(s[0] + s[6]) / 2, (s[1] + s[7]) / 2];
    const size = Math.max(...[0, 2, 4, 6].map(k => distance(s[k], s[k + 1], x, y)));
    const away = distanceFrom(sweep, x, y);
    if (away - size > radius) return;
    const isSmall = size < radius / 500;
    if (isSmall && away > radius) return;
    if (isSmall || [0, 2, 4, 6].every(k => distanceFrom(sweep, s[k], s[k + 1]) <= radius)) {
      const last = spans.at(-1);
      if (last?.[1] === from) last[1] = to;
      else spans.push([from, to]);
      return;
    }
    const middle = (from + to) / 2;
    const [before, after] = splitCubic(s, 0.5);
    search(before, from, middle);
    search(after, middle, to);
  };
  search(segment, 0, 1);
  return spans;
}

function distanceFrom({ from, to }: Sweep, x: number, y: number): number {
  const t = nearestShare(from.x, from.y, to.x, to.y, x, y);
  return distance(from.x + t * (to.x - from.x), from.y + t * (to.y - from.y), x, y);
}

/** Returns the anchors of a piece. Original anchors keep the data that features have added. */
function joinParts(parts: readonly Part[]): Anchor[] {
  const joined: Anchor[] = [];
  for (const { segment, start, end } of parts) {
    const [x0, y0, ox, oy, ix, iy, x1, y1] = segment;
    const before = joined.pop() ?? { ...start, ...makeAnchor(x0, y0) };
    joined.push({ ...before, ox, oy }, { ...end, ...makeAnchor(x1, y1, ix, iy) });
  }
  return joined;
}
