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
import { fitSegmentHandles } from '../../core/geometry/fit-cubic';
import type { Anchor, Point, Segment } from '../../core/geometry/types';

const NONE: ReadonlySet<Anchor> = new Set();
const PASSES = 8;
const SAMPLES = 8;
/** Segments shorter than this have no length worth an anchor. */
const TINY = 1e-9;
/** Handles that lie no farther from a line than this don't bend it. */
const STRAIGHT = 0.01;
/** The sine of the largest angle, about 3 degrees, by which the handles of a smooth anchor may turn. */
const SMOOTH = 0.05;

/**
 * Takes out the anchors whose neighbours one segment can join without leaving the outline by more than `tolerance`.
 * Those in `staying` are left alone. Answers the list itself when none can go.
 */
export function mergeAnchorsAfterStroke(
  anchors: Anchor[],
  closed: boolean,
  tolerance: number,
  staying: ReadonlySet<Anchor> = NONE,
): Anchor[] {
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
      const { anchor, index } = kept[i];
      const merged =
        !staying.has(anchors[index]) &&
        tryMergeAnchor(previous.anchor, anchor, next.anchor, tolerance, between(previous.index, next.index));
      if (!merged) {
        i++;
        continue;
      }
      [previous.anchor, next.anchor] = merged;
      kept.splice(i, 1);
    }
    if (kept.length === before) break;
  }
  return kept.length < anchors.length
    ? withoutIdleHandles(
        kept.map(({ anchor }) => anchor),
        closed,
        staying,
      )
    : anchors;
}

/** A straight line needs no handles. */
function withoutIdleHandles(anchors: Anchor[], closed: boolean, staying: ReadonlySet<Anchor>): Anchor[] {
  const result = [...anchors];
  for (let i = 0; i < segmentCount(anchors, closed); i++) {
    const next = (i + 1) % anchors.length;
    if (staying.has(anchors[i]) && staying.has(anchors[next])) continue;
    const segment = segmentAt(anchors, i);
    if (isStraightSegment(segment) || !looksStraight(segment)) continue;
    result[i] = { ...result[i], ox: result[i].x, oy: result[i].y };
    result[next] = { ...result[next], ix: result[next].x, iy: result[next].y };
  }
  return result;
}

function looksStraight([x0, y0, ox, oy, ix, iy, x1, y1]: Segment): boolean {
  const chord = [
    { x: x0, y: y0 },
    { x: x1, y: y1 },
  ];
  return isNear({ x: ox, y: oy }, chord, STRAIGHT) && isNear({ x: ix, y: iy }, chord, STRAIGHT);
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

  const follows = (candidate: [Anchor, Anchor]) => {
    const line = flattenSubpath(candidate, false, tolerance / 4);
    return samples.every(point => isNear(point, line, tolerance));
  };
  if (!hasInHandle(b) && !hasOutHandle(b))
    return firstStraight && secondStraight && follows([a, c]) ? [a, c] : null;
  if (!isSmooth(b)) return null;
  const out = (before + after) / before;
  const into = (before + after) / after;
  const longer: [Anchor, Anchor] = [
    { ...a, ox: a.x + (a.ox - a.x) * out, oy: a.y + (a.oy - a.y) * out },
    { ...c, ix: c.x + (c.ix - c.x) * into, iy: c.y + (c.iy - c.y) * into },
  ];
  if (follows(longer)) return longer;
  const fitted = fitBetween(a, c, samples);
  return fitted && follows(fitted) ? fitted : null;
}

/** Two anchors with handles as long as the samples between them ask for. */
function fitBetween(a: Anchor, c: Anchor, samples: readonly Point[]): [Anchor, Anchor] | null {
  const out = Math.hypot(a.ox - a.x, a.oy - a.y);
  const into = Math.hypot(c.ix - c.x, c.iy - c.y);
  if (out < TINY || into < TINY) return null;
  const start = { x: (a.ox - a.x) / out, y: (a.oy - a.y) / out };
  const end = { x: (c.ix - c.x) / into, y: (c.iy - c.y) / into };
  const [, , ox, oy, ix, iy] = fitSegmentHandles(samples, start, end);
  return [
    { ...a, ox, oy },
    { ...c, ix, iy },
  ];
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
