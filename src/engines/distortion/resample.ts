import { distance, valueAt } from '../../core/geometry/cubic';
import {
  cubicDerivative,
  cubicPoint,
  isStraightSegment,
  makeAnchor,
  segmentAt,
  segmentCount,
} from '../../core/geometry/curves';
import type { Anchor, Point, Segment } from '../../core/geometry/types';

/** Points on a path with four numbers each: x, y, and the unit normal. */
export type PathSamples = number[];

/**
 * Returns the anchors of a path and additional points between them. `count` returns the number of additional
 * points for a segment, which are spaced evenly. The normal at a corner is the average of both segments.
 */
export function resampleWithNormals(
  anchors: readonly Anchor[],
  closed: boolean,
  count: (segment: Segment) => number,
): PathSamples {
  const samples: PathSamples = [];
  const segments = segmentCount(anchors, closed);
  let arriving = closed && segments ? segmentAt(anchors, segments - 1) : null;
  for (let i = 0; i < anchors.length; i++) {
    const leaving = i < segments ? segmentAt(anchors, i) : null;
    const before = arriving ? unitTangent(arriving, 1) : NO_DIRECTION;
    const after = leaving ? unitTangent(leaving, 0) : NO_DIRECTION;
    addSample(samples, anchors[i].x, anchors[i].y, before.x + after.x, before.y + after.y);
    if (leaving) addPlacesInside(samples, leaving, count(leaving));
    arriving = leaving;
  }
  return samples;
}

/**
 * Creates anchors from points on a path. If `smooth` is set, each handle is parallel to the line between the
 * neighboring points.
 */
export function smoothAnchorsFromPoints(
  samples: PathSamples,
  closed: boolean,
  smooth: boolean,
  factor = 1 / 6,
): Anchor[] {
  const anchors: Anchor[] = [];
  for (let i = 0; i < samples.length; i += 4) anchors.push(makeAnchor(samples[i], samples[i + 1]));
  if (!smooth || anchors.length < 3) return anchors;
  const count = anchors.length;
  for (let i = 0; i < count; i++) {
    const anchor = anchors[i];
    const before = anchors[i ? i - 1 : closed ? count - 1 : 0];
    const after = anchors[i < count - 1 ? i + 1 : closed ? 0 : i];
    // An end has only one neighbor and one handle, so that handle is doubled.
    const reach = before === anchor || after === anchor ? 2 * factor : factor;
    const dx = (after.x - before.x) * reach;
    const dy = (after.y - before.y) * reach;
    if (before !== anchor) [anchor.ix, anchor.iy] = [anchor.x - dx, anchor.y - dy];
    if (after !== anchor) [anchor.ox, anchor.oy] = [anchor.x + dx, anchor.y + dy];
  }
  return anchors;
}

/** Returns the direction of a curve at `t`, even where a missing handle makes the derivative zero. */
function segmentTangent(s: Segment, t: number): Point {
  const slope = cubicDerivative(s, t);
  if (Math.abs(slope.x) + Math.abs(slope.y) > 1e-9) return slope;
  const from = cubicPoint(s, Math.max(0, t - 0.001));
  const to = cubicPoint(s, Math.min(1, t + 0.001));
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  return Math.abs(dx) + Math.abs(dy) > 1e-12 ? { x: dx, y: dy } : { x: s[6] - s[0], y: s[7] - s[1] };
}

const NO_DIRECTION: Point = { x: 0, y: 0 };

function unitTangent(s: Segment, t: number): Point {
  const { x, y } = segmentTangent(s, t);
  const length = Math.sqrt(x * x + y * y) || 1;
  return { x: x / length, y: y / length };
}

/** Adds a point with the normal to a direction vector, which can have any length. */
function addSample(samples: PathSamples, x: number, y: number, dx: number, dy: number): void {
  const length = Math.sqrt(dx * dx + dy * dy) || 1;
  samples.push(x, y, -dy / length, dx / length);
}

function addPlacesInside(samples: PathSamples, s: Segment, count: number): void {
  if (count <= 0) return;
  if (isStraightSegment(s)) {
    const [x, y, , , , , endX, endY] = s;
    const [dx, dy] = [endX - x, endY - y];
    for (let k = 1; k <= count; k++) {
      const share = k / (count + 1);
      addSample(samples, x + dx * share, y + dy * share, dx, dy);
    }
    return;
  }
  const steps = Math.max(16, 8 * count);
  const lengths = new Float64Array(steps + 1);
  let [x, y] = s;
  for (let j = 1; j <= steps; j++) {
    const nextX = valueAt(s[0], s[2], s[4], s[6], j / steps);
    const nextY = valueAt(s[1], s[3], s[5], s[7], j / steps);
    lengths[j] = lengths[j - 1] + distance(x, y, nextX, nextY);
    [x, y] = [nextX, nextY];
  }
  let j = 1;
  for (let k = 1; k <= count; k++) {
    const wanted = (lengths[steps] * k) / (count + 1);
    while (j < steps && lengths[j] < wanted) j++;
    const step = lengths[j] - lengths[j - 1];
    const t = (j - 1 + (step > 0 ? (wanted - lengths[j - 1]) / step : 0)) / steps;
    const tangent = segmentTangent(s, t);
    addSample(
      samples,
      valueAt(s[0], s[2], s[4], s[6], t),
      valueAt(s[1], s[3], s[5], s[7], t),
      tangent.x,
      tangent.y,
    );
  }
}
