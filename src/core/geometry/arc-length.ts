import { lowerIndex } from '../../base/numbers';
import { applyLiveCorners } from './corners';
import {
  cubicDerivative,
  cubicPoint,
  isStraightSegment,
  nearestOnSegment,
  segmentAt,
  segmentCount,
} from './curves';
import type { Anchor, Point, Segment, Subpath } from './types';

/** A point on a path, with the direction of the path there in radians. */
export interface PathPlace extends Point {
  angle: number;
}

/** Finds points on a path by their distance from its start. */
export interface ArcLengthSampler {
  readonly length: number;
  readonly closed: boolean;
  /**
   * Returns the point at a distance from the start. Continues around a closed path, and stops at the ends of
   * an open one.
   */
  at(distance: number): PathPlace;
  /** Returns the nearest point on the path, `s` along the path and `d` away from the given point. */
  nearest(x: number, y: number): Point & { s: number; d: number };
}

/** Number of pieces into which a curve is divided to measure it. */
const PIECES = 48;

interface Piece {
  segment: Segment;
  start: number;
  length: number;
  /** Of a curve: the distance of each sample from its start. */
  lengths: Float64Array | null;
}

export function arcLengthSampler(anchors: readonly Anchor[], closed: boolean): ArcLengthSampler {
  const pieces: Piece[] = [];
  let length = 0;
  for (let i = 0; i < segmentCount(anchors, closed); i++) {
    const piece = measured(segmentAt(anchors, i), length);
    pieces.push(piece);
    length += piece.length;
  }
  const starts = Float64Array.from(pieces, ({ start }) => start);
  const { x = 0, y = 0 } = anchors[0] ?? {};

  const onPath = (distance: number): number => {
    if (!length) return 0;
    return closed ? ((distance % length) + length) % length : Math.min(length, Math.max(0, distance));
  };
  return {
    length,
    closed,
    at(distance) {
      if (!pieces.length) return { x, y, angle: 0 };
      const s = onPath(distance);
      return placeOn(pieces[lowerIndex(starts, s)], s);
    },
    nearest(px, py) {
      let best = { s: 0, d: Math.hypot(px - x, py - y), x, y };
      for (const { segment, start, length: own, lengths } of pieces) {
        const { t, d, ...place } = nearestOnSegment(segment, px, py);
        if (d >= best.d) continue;
        const s = lengths
          ? lengthAt(lengths, t)
          : Math.min(own, Math.hypot(place.x - segment[0], place.y - segment[1]));
        best = { s: start + s, d, x: place.x, y: place.y };
      }
      return best;
    },
  };
}

/** Like `arcLengthSampler`, for the path as drawn, with its live corners. */
export function drawnPathSampler({ anchors, closed }: Subpath): ArcLengthSampler {
  return arcLengthSampler(applyLiveCorners(anchors, closed), closed);
}

function measured(segment: Segment, start: number): Piece {
  if (isStraightSegment(segment)) {
    const length = Math.hypot(segment[6] - segment[0], segment[7] - segment[1]);
    return { segment, start, length, lengths: null };
  }
  const lengths = new Float64Array(PIECES + 1);
  let before: Point = { x: segment[0], y: segment[1] };
  for (let k = 1; k <= PIECES; k++) {
    const here = cubicPoint(segment, k / PIECES);
    lengths[k] = lengths[k - 1] + Math.hypot(here.x - before.x, here.y - before.y);
    before = here;
  }
  return { segment, start, length: lengths[PIECES], lengths };
}

function placeOn({ segment, start, length, lengths }: Piece, s: number): PathPlace {
  const [x0, y0, , , , , x1, y1] = segment;
  if (!lengths) {
    const part = length ? (s - start) / length : 0;
    return { x: x0 + part * (x1 - x0), y: y0 + part * (y1 - y0), angle: Math.atan2(y1 - y0, x1 - x0) };
  }
  const along = s - start;
  const k = Math.min(PIECES - 1, lowerIndex(lengths, along));
  const size = lengths[k + 1] - lengths[k];
  const t = (k + (size ? (along - lengths[k]) / size : 0)) / PIECES;
  return { ...cubicPoint(segment, t), angle: directionAt(segment, t) };
}

/**
 * Returns the direction of a curve. Without a handle its derivative is zero at that end, so use two points
 * nearby.
 */
function directionAt(segment: Segment, t: number): number {
  const { x, y } = cubicDerivative(segment, t);
  if (Math.hypot(x, y) >= 1e-9) return Math.atan2(y, x);
  const before = cubicPoint(segment, Math.max(0, t - 1e-3));
  const after = cubicPoint(segment, Math.min(1, t + 1e-3));
  return Math.atan2(after.y - before.y, after.x - before.x);
}

function lengthAt(lengths: Float64Array, t: number): number {
  const k = Math.min(PIECES - 1, Math.floor(t * PIECES));
  return lengths[k] + (t * PIECES - k) * (lengths[k + 1] - lengths[k]);
}
