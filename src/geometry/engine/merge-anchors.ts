import {
  cubicPoint,
  flattenSubpath,
  hasInHandle,
  hasOutHandle,
  isStraightSegment,
  segmentAt,
  segmentCount,
  segmentLength,
} from '../../core/geometry/curves';
import type { Anchor, Point } from '../../core/geometry/types';

const PASSES = 8;
const SAMPLES = 8;
/** Segments shorter than this have no length worth an anchor. */
const TINY = 1e-9;
/** The sine of the largest angle, about 3 degrees, by which the handles of a smooth anchor may turn. */
const SMOOTH = 0.05;

/**
 * Takes out the anchors whose neighbours one segment can join without leaving the outline by more than `tolerance`.
 * Answers the list itself when none can go.
 */
export function mergeAnchorsAfterStroke(anchors: Anchor[], closed: boolean, tolerance: number): Anchor[] {
  if (anchors.length < 3 || !(tolerance > 0)) return anchors;
  const count = segmentCount(anchors, closed);
  const samples = Array.from({ length: count }, (_, i) => {
    const segment = segmentAt(anchors, i);
    return Array.from({ length: SAMPLES + 1 }, (_, k) => cubicPoint(segment, k / SAMPLES));
  });
  /** The samples of the old segments from one old anchor to another. */
  const between = (from: number, to: number) => {
    const points: Point[] = [];
    for (let i = from; i !== to; i = (i + 1) % anchors.length) points.push(...samples[i]);
    return points;
  };

  const kept = anchors.map((anchor, index) => ({ anchor, index }));
  const least = closed ? 3 : 2;
  for (let pass = 0; pass < PASSES; pass++) {
    const before = kept.length;
    let i = closed ? 0 : 1;
    while (kept.length > least && i < kept.length - (closed ? 0 : 1)) {
      const previous = kept[i > 0 ? i - 1 : kept.length - 1];
      const next = kept[i + 1 < kept.length ? i + 1 : 0];
      const points = between(previous.index, next.index);
      const merged = tryMergeAnchor(previous.anchor, kept[i].anchor, next.anchor, tolerance, points);
      if (!merged) {
        i++;
        continue;
      }
      [previous.anchor, next.anchor] = merged;
      kept.splice(i, 1);
    }
    if (kept.length === before) break;
  }
  return kept.length < anchors.length ? kept.map(({ anchor }) => anchor) : anchors;
}

/**
 * The neighbours `a` and `c` as they are once `b` has gone, or null when `b` must stay: at a corner, or where the new
 * segment would leave one of the `samples` by more than the tolerance.
 */
export function tryMergeAnchor(
  a: Anchor,
  b: Anchor,
  c: Anchor,
  tolerance: number,
  samples: readonly Point[],
): [Anchor, Anchor] | null {
  const first = segmentAt([a, b], 0);
  const second = segmentAt([b, c], 0);
  const firstStraight = isStraightSegment(first);
  const secondStraight = isStraightSegment(second);
  const before = firstStraight ? Math.hypot(b.x - a.x, b.y - a.y) : segmentLength(first, tolerance / 4);
  const after = secondStraight ? Math.hypot(c.x - b.x, c.y - b.y) : segmentLength(second, tolerance / 4);
  if (before < TINY || after < TINY) return [a, c];

  let candidate: [Anchor, Anchor] = [a, c];
  if (hasInHandle(b) || hasOutHandle(b)) {
    if (!isSmooth(b)) return null;
    const out = (before + after) / before;
    const into = (before + after) / after;
    candidate = [
      { ...a, ox: a.x + (a.ox - a.x) * out, oy: a.y + (a.oy - a.y) * out },
      { ...c, ix: c.x + (c.ix - c.x) * into, iy: c.y + (c.iy - c.y) * into },
    ];
  } else if (!firstStraight || !secondStraight) return null;

  const line = flattenSubpath(candidate, false, tolerance / 4);
  return samples.every(point => isNear(point, line, tolerance)) ? candidate : null;
}

function isSmooth(anchor: Anchor): boolean {
  if (!hasInHandle(anchor) || !hasOutHandle(anchor)) return false;
  const { x, y, ix, iy, ox, oy } = anchor;
  const size = Math.hypot(x - ix, y - iy) * Math.hypot(ox - x, oy - y);
  const turn = (x - ix) * (oy - y) - (y - iy) * (ox - x);
  const ahead = (x - ix) * (ox - x) + (y - iy) * (oy - y);
  return Math.abs(turn) <= SMOOTH * size && ahead >= 0;
}

function isNear({ x, y }: Point, line: readonly Point[], distance: number): boolean {
  const limit = distance * distance;
  for (let i = 1; i < line.length; i++) {
    const { x: x0, y: y0 } = line[i - 1];
    const dx = line[i].x - x0;
    const dy = line[i].y - y0;
    const size = dx * dx + dy * dy;
    const t = size ? Math.min(1, Math.max(0, ((x - x0) * dx + (y - y0) * dy) / size)) : 0;
    const gapX = x0 + t * dx - x;
    const gapY = y0 + t * dy - y;
    if (gapX * gapX + gapY * gapY <= limit) return true;
  }
  return false;
}
