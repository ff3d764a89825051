import { bendAt, distance, slopeAt, valueAt } from './cubic';
import { makeAnchor } from './curves';
import type { Anchor, Point, Segment } from './types';

/** A stretch of points still to be fitted, with the directions in which its curve leaves both ends. */
interface Range {
  first: number;
  last: number;
  start: Point;
  end: Point;
}

/**
 * The anchors of an open path that follows sampled points, by Schneider's least-squares method (Graphics
 * Gems, 1990). `tolerance` is a squared distance: 4 lets the path stray by 2 units.
 */
export function fitCurves(samples: readonly Point[], tolerance = 4): Anchor[] {
  const points: Point[] = [];
  for (const point of samples) {
    const last = points.at(-1);
    if (!last || distance(last.x, last.y, point.x, point.y) > 1e-6) points.push(point);
  }
  if (points.length < 2) return points.map(({ x, y }) => makeAnchor(x, y));
  const anchors = [makeAnchor(points[0].x, points[0].y)];
  for (const [, , c1x, c1y, c2x, c2y, x, y] of fitCubics(points, tolerance)) {
    const before = anchors[anchors.length - 1];
    before.ox = c1x;
    before.oy = c1y;
    anchors.push(makeAnchor(x, y, c2x, c2y));
  }
  return anchors;
}

/**
 * The points of a polyline that matter: leaving out the others moves it by at most `tolerance` (the
 * Douglas-Peucker method). They are the same objects in the same order.
 */
export function simplifyPolyline<P extends Point>(points: readonly P[], tolerance: number): P[] {
  if (points.length < 3) return [...points];
  const kept = new Uint8Array(points.length);
  kept[0] = kept[points.length - 1] = 1;
  const spans = [0, points.length - 1];
  while (spans.length) {
    const last = spans.pop()!;
    const first = spans.pop()!;
    let farthest = -1;
    let most = tolerance * tolerance;
    for (let i = first + 1; i < last; i++) {
      const d = squaredDistanceToSpan(points[i], points[first], points[last]);
      if (d > most) {
        most = d;
        farthest = i;
      }
    }
    if (farthest < 0) continue;
    kept[farthest] = 1;
    spans.push(first, farthest, farthest, last);
  }
  return points.filter((_, i) => kept[i]);
}

/** Fits one cubic after the other. A range that one cubic can't follow is cut at its worst point. */
function fitCubics(points: readonly Point[], tolerance: number): Segment[] {
  const cubics: Segment[] = [];
  const end = points.length - 1;
  // A stack of its own, last range first: a hard polyline would exhaust that of the calls.
  const ranges: Range[] = [
    { first: 0, last: end, start: towards(points[0], points[1]), end: towards(points[end], points[end - 1]) },
  ];
  while (ranges.length) {
    const range = ranges.pop()!;
    const fitted = fitCubic(points, range, tolerance);
    if (typeof fitted !== 'number') {
      cubics.push(fitted);
      continue;
    }
    const centre = towards(points[fitted + 1], points[fitted - 1]);
    ranges.push(
      { first: fitted, last: range.last, start: { x: -centre.x, y: -centre.y }, end: range.end },
      { first: range.first, last: fitted, start: range.start, end: centre },
    );
  }
  return cubics;
}

/** The cubic that follows a range within the tolerance, or the index of the point where to cut the range. */
function fitCubic(points: readonly Point[], range: Range, tolerance: number): Segment | number {
  const { first, last } = range;
  if (last - first === 1) {
    const third = distance(points[first].x, points[first].y, points[last].x, points[last].y) / 3;
    return cubicAlong(points, range, third, third);
  }
  const u = chordLengthParameterize(points, first, last);
  let cubic = generateBezier(points, range, u);
  let { error, index } = computeMaxError(points, first, last, cubic, u);
  if (error < tolerance) return cubic;
  if (error < tolerance * 4) {
    for (let round = 0; round < 4; round++) {
      reparameterize(points, first, cubic, u);
      cubic = generateBezier(points, range, u);
      ({ error, index } = computeMaxError(points, first, last, cubic, u));
      if (error < tolerance) return cubic;
    }
  }
  return index;
}

/** A parameter for each point of a range: how much of the polyline's length lies before it. */
function chordLengthParameterize(points: readonly Point[], first: number, last: number): Float64Array {
  const u = new Float64Array(last - first + 1);
  for (let i = 1; i < u.length; i++) {
    const a = points[first + i - 1];
    const b = points[first + i];
    u[i] = u[i - 1] + distance(a.x, a.y, b.x, b.y);
  }
  const total = u[u.length - 1] || 1;
  for (let i = 1; i < u.length; i++) u[i] /= total;
  return u;
}

/** The cubic with the range's end directions that lies nearest to its points by least squares. */
function generateBezier(points: readonly Point[], range: Range, u: Float64Array): Segment {
  const { first, last, start, end } = range;
  const p0 = points[first];
  const p3 = points[last];
  let c11 = 0;
  let c12 = 0;
  let c22 = 0;
  let x1 = 0;
  let x2 = 0;
  for (let i = 0; i < u.length; i++) {
    const t = u[i];
    const s = 1 - t;
    const b1 = 3 * t * s * s;
    const b2 = 3 * t * t * s;
    const fromStart = s * s * s + b1;
    const fromEnd = b2 + t * t * t;
    const dx = points[first + i].x - (p0.x * fromStart + p3.x * fromEnd);
    const dy = points[first + i].y - (p0.y * fromStart + p3.y * fromEnd);
    c11 += b1 * b1 * (start.x * start.x + start.y * start.y);
    c12 += b1 * b2 * (start.x * end.x + start.y * end.y);
    c22 += b2 * b2 * (end.x * end.x + end.y * end.y);
    x1 += b1 * (start.x * dx + start.y * dy);
    x2 += b2 * (end.x * dx + end.y * dy);
  }
  const determinant = c11 * c22 - c12 * c12;
  const left = determinant ? (x1 * c22 - x2 * c12) / determinant : 0;
  const right = determinant ? (c11 * x2 - c12 * x1) / determinant : 0;

  const chordX = p3.x - p0.x;
  const chordY = p3.y - p0.y;
  const chord = Math.sqrt(chordX * chordX + chordY * chordY);
  const least = 1e-6 * chord;
  const alongChord = left * (start.x * chordX + start.y * chordY) - right * (end.x * chordX + end.y * chordY);
  const unusable =
    left < least || right < least || left > 2 * chord || right > 2 * chord || alongChord > chord * chord;
  return unusable ? cubicAlong(points, range, chord / 3, chord / 3) : cubicAlong(points, range, left, right);
}

/** The cubic over a range whose handles have the given lengths. */
function cubicAlong(points: readonly Point[], range: Range, left: number, right: number): Segment {
  const { start, end } = range;
  const a = points[range.first];
  const b = points[range.last];
  return [
    a.x,
    a.y,
    a.x + start.x * left,
    a.y + start.y * left,
    b.x + end.x * right,
    b.y + end.y * right,
    b.x,
    b.y,
  ];
}

/** The largest squared distance between a point and the curve at its parameter, and that point's index. */
function computeMaxError(
  points: readonly Point[],
  first: number,
  last: number,
  c: Segment,
  u: Float64Array,
): { error: number; index: number } {
  let error = 0;
  let index = first + ((last - first) >> 1);
  for (let i = 1; i < u.length - 1; i++) {
    const dx = valueAt(c[0], c[2], c[4], c[6], u[i]) - points[first + i].x;
    const dy = valueAt(c[1], c[3], c[5], c[7], u[i]) - points[first + i].y;
    const d = dx * dx + dy * dy;
    if (d >= error) {
      error = d;
      index = first + i;
    }
  }
  return { error, index };
}

/** Moves every parameter one Newton step towards the place on the curve that is nearest to its point. */
function reparameterize(points: readonly Point[], first: number, c: Segment, u: Float64Array): void {
  for (let i = 0; i < u.length; i++) {
    const t = u[i];
    const dx = valueAt(c[0], c[2], c[4], c[6], t) - points[first + i].x;
    const dy = valueAt(c[1], c[3], c[5], c[7], t) - points[first + i].y;
    const vx = slopeAt(c[0], c[2], c[4], c[6], t);
    const vy = slopeAt(c[1], c[3], c[5], c[7], t);
    const bend = dx * bendAt(c[0], c[2], c[4], c[6], t) + dy * bendAt(c[1], c[3], c[5], c[7], t);
    const denominator = vx * vx + vy * vy + bend;
    if (denominator !== 0) u[i] = t - (dx * vx + dy * vy) / denominator;
  }
}

/** The unit vector from one point to another; zero when they coincide. */
function towards(from: Point, to: Point): Point {
  const length = distance(from.x, from.y, to.x, to.y) || 1;
  return { x: (to.x - from.x) / length, y: (to.y - from.y) / length };
}

function squaredDistanceToSpan(point: Point, a: Point, b: Point): number {
  const dx = b.x - a.x;
  const dy = b.y - a.y;
  const squared = dx * dx + dy * dy;
  const t = squared && Math.min(1, Math.max(0, ((point.x - a.x) * dx + (point.y - a.y) * dy) / squared));
  const x = a.x + dx * t - point.x;
  const y = a.y + dy * t - point.y;
  return x * x + y * y;
}
