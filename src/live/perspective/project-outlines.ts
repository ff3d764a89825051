import { clamp } from '../../base/numbers';
import { slopeAt, valueAt } from '../../core/geometry/cubic';
import {
  isStraightSegment,
  makeAnchor,
  segmentAt,
  segmentCount,
  splitCubic,
} from '../../core/geometry/curves';
import type { Anchor, Segment, Subpath } from '../../core/geometry/types';
import { NEAR_DEPTH, type PlaneFrame, planeDepthAt, projectPlanePoint } from './plane-frame';

const MOST_PIECES = 16;

/**
 * Projects flat outlines onto a plane. Straight segments stay straight; curves are split into more pieces the
 * more their depth varies. Parts behind the camera are clipped.
 */
export function projectOutlines(frame: PlaneFrame, subpaths: readonly Subpath[]): Subpath[] {
  return subpaths.flatMap(subpath =>
    beforeTheEye(frame, subpath).map(({ anchors, closed }) => ({
      ...subpath,
      anchors: projectSubpath(frame, anchors, closed),
      closed,
    })),
  );
}

/** Projects an outline that is entirely in front of the camera. */
function projectSubpath(frame: PlaneFrame, anchors: readonly Anchor[], closed: boolean): Anchor[] {
  if (!anchors.length) return [];
  const { x, y } = projectPlanePoint(frame, anchors[0].x, anchors[0].y);
  const result = [makeAnchor(x, y)];
  const count = segmentCount(anchors, closed);
  for (let i = 0; i < count; i++) {
    const segment = segmentAt(anchors, i);
    const end = closed && i === count - 1 ? result[0] : null;
    if (!isStraightSegment(segment)) addCurve(frame, segment, result, end);
    else if (!end) {
      const to = projectPlanePoint(frame, segment[6], segment[7]);
      result.push(makeAnchor(to.x, to.y));
    }
  }
  return result;
}

/**
 * Adds a projected curve in several pieces with exact tangents. The last piece ends at `end` or, without it,
 * at a new anchor. Runs for every curve of all perspective art while a vanishing point is dragged, so it has
 * to be fast.
 */
function addCurve(frame: PlaneFrame, s: Segment, result: Anchor[], end: Anchor | null): void {
  const { H } = frame;
  const count = piecesOf(frame, s);
  const third = 1 / (3 * count);
  for (let i = 0; i <= count; i++) {
    const t = i / count;
    const u = valueAt(s[0], s[2], s[4], s[6], t);
    const v = valueAt(s[1], s[3], s[5], s[7], t);
    const du = slopeAt(s[0], s[2], s[4], s[6], t) * third;
    const dv = slopeAt(s[1], s[3], s[5], s[7], t) * third;
    const depth = H[6] * u + H[7] * v + H[8];
    const nearer = H[6] * du + H[7] * dv;
    const x = (H[0] * u + H[1] * v + H[2]) / depth;
    const y = (H[3] * u + H[4] * v + H[5]) / depth;
    const dx = (H[0] * du + H[1] * dv - x * nearer) / depth;
    const dy = (H[3] * du + H[4] * dv - y * nearer) / depth;
    if (i === 0) {
      const from = result[result.length - 1];
      from.ox = x + dx;
      from.oy = y + dy;
    } else if (i < count) result.push({ x, y, ix: x - dx, iy: y - dy, ox: x + dx, oy: y + dy });
    else if (end) {
      end.ix = x - dx;
      end.iy = y - dy;
    } else result.push({ x, y, ix: x - dx, iy: y - dy, ox: x, oy: y });
  }
}

/** Up to this ratio of the largest to the smallest depth, two pieces are accurate enough. */
const SHALLOW = 1.1;

/**
 * Returns the number of pieces for a curve, which grows with the ratio of its largest to its smallest depth.
 */
function piecesOf(frame: PlaneFrame, [x0, y0, x1, y1, x2, y2, x3, y3]: Segment): number {
  const a = planeDepthAt(frame, x0, y0);
  const b = planeDepthAt(frame, x1, y1);
  const c = planeDepthAt(frame, x2, y2);
  const d = planeDepthAt(frame, x3, y3);
  const nearest = Math.max(NEAR_DEPTH, Math.min(a, b, c, d));
  const ratio = Math.max(a, b, c, d) / nearest;
  return ratio < SHALLOW ? 2 : clamp(Math.ceil(2 * ratio - 1e-9), 2, MOST_PIECES);
}

/**
 * Clips an outline to the part in front of the camera. A closed outline stays one closed outline; an open one
 * may become several.
 */
function beforeTheEye(frame: PlaneFrame, subpath: Subpath): Subpath[] {
  const { anchors, closed } = subpath;
  const isNear = (u: number, v: number) => planeDepthAt(frame, u, v) < NEAR_DEPTH;
  if (!anchors.some(({ x, y, ix, iy, ox, oy }) => isNear(x, y) || isNear(ix, iy) || isNear(ox, oy)))
    return [subpath];
  const pieces: Anchor[][] = [];
  let run: Anchor[] | null = null;
  const count = segmentCount(anchors, closed);
  if (!count) return isNear(anchors[0].x, anchors[0].y) ? [] : [subpath];
  for (let i = 0; i < count; i++) {
    for (const piece of cutAtNearDepth(frame, segmentAt(anchors, i))) {
      const [x0, y0, x1, y1, x2, y2, x3, y3] = piece;
      const middle = splitCubic(piece, 0.5)[1];
      if (isStraightSegment(piece) ? isNear((x0 + x3) / 2, (y0 + y3) / 2) : isNear(middle[0], middle[1])) {
        run = null;
        continue;
      }
      if (!run) pieces.push((run = [makeAnchor(x0, y0)]));
      const from = run[run.length - 1];
      [from.ox, from.oy] = [x1, y1];
      run.push(makeAnchor(x3, y3, x2, y2));
    }
  }
  if (!closed) return pieces.map(part => ({ anchors: part, closed: false }));
  return pieces.length ? [{ anchors: joined(pieces), closed: true }] : [];
}

/** Joins the parts of a closed outline. Merges the first and last anchors if they coincide. */
function joined(pieces: readonly Anchor[][]): Anchor[] {
  const anchors = pieces.flat();
  const [first, last] = [anchors[0], anchors[anchors.length - 1]];
  if (anchors.length < 2 || Math.hypot(first.x - last.x, first.y - last.y) > 1e-9) return anchors;
  [first.ix, first.iy] = [last.ix, last.iy];
  return anchors.slice(0, -1);
}

/** Splits a segment where it crosses the near clipping depth. */
function cutAtNearDepth(frame: PlaneFrame, segment: Segment): Segment[] {
  const depth = (u: number, v: number) => planeDepthAt(frame, u, v) - NEAR_DEPTH;
  const [x0, y0, , , , , x3, y3] = segment;
  if (isStraightSegment(segment)) {
    const [from, to] = [depth(x0, y0), depth(x3, y3)];
    if (from < 0 === to < 0) return [segment];
    const t = from / (from - to);
    const [x, y] = [x0 + t * (x3 - x0), y0 + t * (y3 - y0)];
    return [
      [x0, y0, x0, y0, x, y, x, y],
      [x, y, x, y, x3, y3, x3, y3],
    ];
  }
  const pieces: Segment[] = [];
  let rest = segment;
  let passed = 0;
  for (const t of crossings(segment, depth)) {
    const [piece, further] = splitCubic(rest, (t - passed) / (1 - passed));
    pieces.push(piece);
    rest = further;
    passed = t;
  }
  return [...pieces, rest];
}

/** The number of intervals searched for crossings. Each interval is assumed to contain at most one. */
const LOOKS = 24;

function crossings(segment: Segment, depth: (u: number, v: number) => number): number[] {
  // The depth along a cubic curve is itself a cubic function.
  const depths = [0, 2, 4, 6].map(i => depth(segment[i], segment[i + 1]));
  const at = (t: number): number => {
    const s = 1 - t;
    return (
      s * s * s * depths[0] + 3 * s * s * t * depths[1] + 3 * s * t * t * depths[2] + t * t * t * depths[3]
    );
  };
  const found: number[] = [];
  for (let i = 0; i < LOOKS; i++) {
    let [low, high] = [i / LOOKS, (i + 1) / LOOKS];
    const isNearBefore = at(low) < 0;
    if (isNearBefore === at(high) < 0) continue;
    for (let k = 0; k < 40; k++) {
      const middle = (low + high) / 2;
      if (at(middle) < 0 === isNearBefore) low = middle;
      else high = middle;
    }
    if (high > 0 && high < 1) found.push(high);
  }
  return found;
}
