import { cubicPoint, isEffectivelyStraight, segmentAt, segmentCount, unitVector } from './curves';
import { directionBetween, fitSegmentHandles, samplesOf } from './fit-cubic';
import type { Anchor, Point, Segment } from './types';

/** Number of samples on each old segment for fitting a new one. */
const STEPS = 16;

/**
 * Removes the anchors at `indexes` and fits new curves to the gaps, so that the path changes as little as
 * possible. The ends of an open path always stay. Returns the same list if nothing is removed, and null if
 * fewer than two anchors would remain.
 */
export function removeAnchorsAndRefit(
  anchors: readonly Anchor[],
  closed: boolean,
  indexes: ReadonlySet<number>,
): readonly Anchor[] | null {
  const kept = [...anchors.keys()].filter(
    i => !indexes.has(i) || (!closed && (i === 0 || i === anchors.length - 1)),
  );
  if (kept.length === anchors.length) return anchors;
  if (kept.length < 2) return null;
  const left = kept.map(i => ({ ...anchors[i] }));
  for (let k = 0; k < segmentCount(left, closed); k++) {
    const next = (k + 1) % kept.length;
    if ((kept[k] + 1) % anchors.length === kept[next]) continue;
    const [, , ox, oy, ix, iy] = segmentAcross(anchors, kept[k], kept[next], closed);
    Object.assign(left[k], { ox, oy });
    Object.assign(left[next], { ix, iy });
  }
  return left;
}

/** Returns one segment that replaces all segments between two anchors. It keeps the directions at both. */
function segmentAcross(anchors: readonly Anchor[], from: number, to: number, closed: boolean): Segment {
  const span = sampleSpan(anchors, from, to, closed);
  const samples = samplesOf(span);
  const last = span.length - 1;
  const [a, b] = [anchors[from], anchors[to]];
  const start = unitVector(a.x, a.y, a.ox, a.oy) ?? directionBetween(samples, 0, 1);
  const end = unitVector(b.x, b.y, b.ix, b.iy) ?? directionBetween(samples, last, last - 1);
  const fitted = fitSegmentHandles(span, start, end);
  if (!isEffectivelyStraight(fitted)) return fitted;
  // A straight line needs no handles.
  return [a.x, a.y, a.x, a.y, b.x, b.y, b.x, b.y];
}

/**
 * Returns samples along the segments from one anchor to another. In a closed path, this can continue from the
 * last anchor to the first.
 */
export function sampleSpan(anchors: readonly Anchor[], from: number, to: number, closed: boolean): Point[] {
  const points: Point[] = [];
  const count = segmentCount(anchors, closed);
  for (let i = from, segments = 0; segments < count; segments++) {
    const segment = segmentAt(anchors, i);
    for (let k = segments ? 1 : 0; k <= STEPS; k++) points.push(cubicPoint(segment, k / STEPS));
    i = (i + 1) % anchors.length;
    if (i === to) break;
  }
  return points;
}
