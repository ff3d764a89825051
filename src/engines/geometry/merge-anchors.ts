import { distance } from '../../core/geometry/cubic';
import {
  cubicPoint,
  hasInHandle,
  hasOutHandle,
  isSmoothAnchor,
  isStraightSegment,
  segmentAt,
} from '../../core/geometry/curves';
import {
  approachSamples,
  chordParameters,
  cubicAlong,
  directionBetween,
  handleLengths,
  largestError,
  type Samples,
  type Stretch,
} from '../../core/geometry/fit-cubic';
import { fitCubic, squaredDistanceToSpan } from '../../core/geometry/fit-curves';
import { withoutIdleHandles } from '../../core/geometry/idle-handles';
import type { Anchor, Point, Segment } from '../../core/geometry/types';

const NONE: ReadonlySet<Anchor> = new Set();
/** Samples per old segment that a new segment has to match. */
const STEPS = 8;
/** Sine of the largest angle, about 3 degrees, between the handles of a smooth anchor. */
const SMOOTH = 0.05;
const ROUNDS = 8;

/**
 * Removes anchors whose neighbors can be joined by one segment within `tolerance` of the outline. Keeps
 * corners and the anchors in `staying`. Returns the same array if none can be removed.
 */
export function mergeAnchorsAfterStroke(
  anchors: Anchor[],
  closed: boolean,
  tolerance: number,
  staying: ReadonlySet<Anchor> = NONE,
): Anchor[] {
  if (anchors.length < 3 || !(tolerance > 0)) return anchors;
  const stays = anchors.map((anchor, i) => {
    const isEnd = !closed && (i === 0 || i === anchors.length - 1);
    return isEnd || staying.has(anchor) || !canGo(anchors, i);
  });
  // Closed outlines are treated as a line that starts and ends at the same kept anchor.
  const start = closed ? Math.max(0, stays.indexOf(true)) : 0;
  const turned = [...anchors.keys()].map(i => (i + start) % anchors.length);
  if (closed) turned.push(start);
  const line = turned.map(i => anchors[i]);
  const cuts = [...turned.keys()].filter(k => k === 0 || k === line.length - 1 || stays[turned[k]]);

  let merged = mergeLine(line, cuts, tolerance, line.length);
  // Prevents outlines smaller than the tolerance from collapsing to a line.
  if (closed && merged.length < 4) merged = mergeLine(line, cuts, tolerance, Math.floor(anchors.length / 3));
  if (merged.length === line.length) return anchors;
  if (closed) {
    const { ix, iy } = merged.pop()!;
    merged[0] = { ...merged[0], ix, iy };
  }
  return withoutIdleHandles(merged, closed, { staying });
}

/** Whether an anchor can be removed: it is within a smooth curve or a straight line. */
function canGo(anchors: readonly Anchor[], i: number): boolean {
  const anchor = anchors[i];
  if (hasInHandle(anchor) || hasOutHandle(anchor)) return isSmoothAnchor(anchor, SMOOTH);
  const before = anchors[i - 1] ?? anchors[anchors.length - 1];
  const after = anchors[i + 1] ?? anchors[0];
  return !hasOutHandle(before) && !hasInHandle(after);
}

/**
 * Replaces the segments between the kept anchors in `cuts` with as few as possible. A new segment replaces at
 * most `most` old ones.
 */
function mergeLine(
  line: readonly Anchor[],
  cuts: readonly number[],
  tolerance: number,
  most: number,
): Anchor[] {
  const samples = sampleLine(line);
  const merged = [line[0]];
  for (let k = 1; k < cuts.length; k++) {
    for (let from = cuts[k - 1]; from < cuts[k]; ) {
      const { to, segment } = longestSegment(
        line,
        samples,
        from,
        Math.min(cuts[k], from + most),
        tolerance ** 2,
      );
      const end = { ...line[to] };
      if (segment) {
        const last = merged.length - 1;
        merged[last] = { ...merged[last], ox: segment[2], oy: segment[3] };
        [, , , , end.ix, end.iy] = segment;
      }
      merged.push(segment ? end : line[to]);
      from = to;
    }
  }
  return merged;
}

/** Finds the farthest anchor up to `limit` that one segment can reach. Null keeps the old segment. */
function longestSegment(
  line: readonly Anchor[],
  samples: Samples,
  from: number,
  limit: number,
  tolerance: number,
): { to: number; segment: Segment | null } {
  let to = from + 1;
  let found: Segment | null = null;
  // Doubles the step until it fails, then halves it.
  for (let step = 1, isGrowing = true; step >= 1; ) {
    const next = Math.min(limit, to + step);
    const joined = next > to ? joinSegments(line, samples, from, next, tolerance) : null;
    if (joined) {
      to = next;
      found = joined;
    } else isGrowing = false;
    step = isGrowing ? step * 2 : Math.floor(step / 2);
  }
  const segment = found && settled(samples, stretchBetween(line, samples, from, to), found, tolerance);
  return { to, segment };
}

/** Returns one segment between two anchors, or null if it would leave the outline. */
function joinSegments(
  line: readonly Anchor[],
  samples: Samples,
  from: number,
  to: number,
  tolerance: number,
): Segment | null {
  const [a, b] = [line[from], line[to]];
  if (!hasInHandle(line[from + 1])) {
    // Straight segments are only replaced by a straight one.
    const between = line.slice(from + 1, to);
    const isStraight = between.every(point => squaredDistanceToSpan(point, a, b) <= tolerance);
    return isStraight ? [a.x, a.y, a.x, a.y, b.x, b.y, b.x, b.y] : null;
  }
  const found = fitCubic(samples, stretchBetween(line, samples, from, to), tolerance);
  return typeof found === 'number' ? null : found;
}

/** The samples between two anchors and the directions of the outline at both ends. */
function stretchBetween(line: readonly Anchor[], samples: Samples, from: number, to: number): Stretch {
  const [a, b] = [line[from], line[to]];
  const [first, last] = [from * STEPS, to * STEPS];
  const start = hasOutHandle(a) ? towards(a, a.ox, a.oy) : directionBetween(samples, first, first + 1);
  const end = hasInHandle(b) ? towards(b, b.ix, b.iy) : directionBetween(samples, last, last - 1);
  return { first, last, start, end };
}

/**
 * Moves a fitted cubic as close to the outline as possible. This restores a curve exactly if its anchors only
 * split it.
 */
function settled(samples: Samples, stretch: Stretch, found: Segment, tolerance: number): Segment {
  const { first, last } = stretch;
  if (isStraightSegment(found)) return found;
  const u = chordParameters(samples, first, last);
  let cubic = found;
  for (let round = 0; round < ROUNDS; round++) {
    approachSamples(samples, first, cubic, u);
    const [left, right] = handleLengths(samples, stretch, u);
    if (!(left > 0 && right > 0)) return found;
    cubic = cubicAlong(samples, stretch, left, right);
  }
  return largestError(samples, first, last, cubic, u).error < tolerance ? cubic : found;
}

/** Samples a line at equal parameter steps in each segment. */
function sampleLine(line: readonly Anchor[]): Samples {
  const count = (line.length - 1) * STEPS + 1;
  const samples = { x: new Float64Array(count), y: new Float64Array(count) };
  for (let i = 0; i < count; i++) {
    const segment = Math.min(Math.floor(i / STEPS), line.length - 2);
    const { x, y } = cubicPoint(segmentAt(line, segment), i / STEPS - segment);
    samples.x[i] = x;
    samples.y[i] = y;
  }
  return samples;
}

function towards({ x, y }: Point, toX: number, toY: number): Point {
  const length = distance(x, y, toX, toY);
  return { x: (toX - x) / length, y: (toY - y) / length };
}
