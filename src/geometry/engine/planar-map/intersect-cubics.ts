import { cubicDerivative, cubicPoint, isStraightSegment, splitCubic } from '../../../core/geometry/curves';
import type { Segment } from '../../../core/geometry/types';
import { MAX_SPLIT_DEPTH, SEGMENT_EPS } from './planar-types';

/** Crossings of one pair of segments that lie closer together than this are one. */
const SAME_CROSSING = 0.005;
const PARAMETER_SLACK = 1e-7;
/** Below this the two halves of a segment meet where it was halved, not where it crosses itself. */
const HALVES_MEET = 1e-4;

/** Parameters of one place on two segments. */
export type Crossing = [onFirst: number, onSecond: number];

interface Part {
  c: Segment;
  from: number;
  to: number;
}

interface Candidate {
  a: number;
  b: number;
  x: number;
  y: number;
  /** The parts in which the place was found. */
  first: Part;
  second: Part;
}

/** Where two segments meet. */
export function intersectCubics(a: Segment, b: Segment): Crossing[] {
  // One curve drawn twice meets itself everywhere; its ends are all that matters.
  if (isSameCurve(a, b)) return [];
  const candidates: Candidate[] = [];
  search({ c: a, from: 0, to: 1 }, { c: b, from: 0, to: 1 }, 0, candidates);
  const crossings: Crossing[] = [];
  const found: { x: number; y: number }[] = [];
  for (const { a: s, b: t, x, y, first, second } of candidates) {
    const onFirst = refineParameter(a, x, y, s, first.from, first.to);
    const place = cubicPoint(a, onFirst);
    if (found.some(other => Math.hypot(other.x - place.x, other.y - place.y) < SAME_CROSSING)) continue;
    found.push(place);
    crossings.push([onFirst, refineParameter(b, x, y, t, second.from, second.to)]);
  }
  return crossings;
}

/** The parameters at which a segment crosses itself. */
export function selfIntersections(c: Segment): number[] {
  if (isStraightSegment(c)) return [];
  const [first, second] = splitCubic(c, 0.5);
  return intersectCubics(first, second)
    .map(([s, u]) => [s / 2, 0.5 + u / 2])
    .filter(([s, u]) => Math.abs(s - u) > HALVES_MEET)
    .flat();
}

function isSameCurve(a: Segment, b: Segment): boolean {
  const same = (i: number, k: number) => Math.abs(a[i] - b[k]) < 1e-9;
  const places = [0, 1, 2, 3, 4, 5, 6, 7];
  return places.every(i => same(i, i)) || places.every(i => same(i, 6 - i + 2 * (i % 2)));
}

function search(a: Part, b: Part, depth: number, found: Candidate[]): void {
  const boxA = controlBox(a.c);
  const boxB = controlBox(b.c);
  if (!boxesMeet(boxA, boxB, SEGMENT_EPS)) return;
  const flatA = flatness(a.c) <= SEGMENT_EPS;
  const flatB = flatness(b.c) <= SEGMENT_EPS;
  if ((flatA && flatB) || depth >= MAX_SPLIT_DEPTH) {
    intersectChords(a, b, found);
    return;
  }
  const extentA = flatA ? 0 : Math.max(boxA[2] - boxA[0], boxA[3] - boxA[1]);
  const extentB = flatB ? 0 : Math.max(boxB[2] - boxB[0], boxB[3] - boxB[1]);
  if (extentA >= extentB) for (const half of halves(a)) search(half, b, depth + 1, found);
  else for (const half of halves(b)) search(a, half, depth + 1, found);
}

function halves({ c, from, to }: Part): Part[] {
  const [first, second] = splitCubic(c, 0.5);
  const middle = (from + to) / 2;
  return [
    { c: first, from, to: middle },
    { c: second, from: middle, to },
  ];
}

/** Left, top, right and bottom of the control points. */
export function controlBox(c: Segment): [number, number, number, number] {
  return [
    Math.min(c[0], c[2], c[4], c[6]),
    Math.min(c[1], c[3], c[5], c[7]),
    Math.max(c[0], c[2], c[4], c[6]),
    Math.max(c[1], c[3], c[5], c[7]),
  ];
}

/** Whether two boxes overlap once each has grown by `slack`. */
export function boxesMeet(a: readonly number[], b: readonly number[], slack: number): boolean {
  const reach = 2 * slack;
  return a[0] <= b[2] + reach && b[0] <= a[2] + reach && a[1] <= b[3] + reach && b[1] <= a[3] + reach;
}

function flatness([x0, y0, x1, y1, x2, y2, x3, y3]: Segment): number {
  const dx = x3 - x0;
  const dy = y3 - y0;
  const chord = Math.hypot(dx, dy);
  if (chord < 1e-12) return Math.max(Math.hypot(x1 - x0, y1 - y0), Math.hypot(x2 - x0, y2 - y0));
  const first = Math.abs((x1 - x0) * dy - (y1 - y0) * dx);
  const second = Math.abs((x2 - x0) * dy - (y2 - y0) * dx);
  return Math.max(first, second) / chord;
}

function intersectChords(a: Part, b: Part, found: Candidate[]): void {
  const [px, py, , , , , px1, py1] = a.c;
  const [qx, qy, , , , , qx1, qy1] = b.c;
  const ax = px1 - px;
  const ay = py1 - py;
  const bx = qx1 - qx;
  const by = qy1 - qy;
  const lengthA = Math.hypot(ax, ay);
  const lengthB = Math.hypot(bx, by);
  const slackA = lengthA ? PARAMETER_SLACK + SEGMENT_EPS / lengthA : 0;
  const slackB = lengthB ? PARAMETER_SLACK + SEGMENT_EPS / lengthB : 0;
  const add = (s: number, u: number) => {
    if (s < -slackA || s > 1 + slackA || u < -slackB || u > 1 + slackB) return;
    const onA = Math.min(1, Math.max(0, s));
    const onB = Math.min(1, Math.max(0, u));
    found.push({
      a: a.from + (a.to - a.from) * onA,
      b: b.from + (b.to - b.from) * onB,
      x: px + onA * ax,
      y: py + onA * ay,
      first: a,
      second: b,
    });
  };
  const dx = qx - px;
  const dy = qy - py;
  const cross = ax * by - ay * bx;
  if (Math.abs(cross) > 1e-12 * Math.max(1, lengthA * lengthB)) {
    add((dx * by - dy * bx) / cross, (dx * ay - dy * ax) / cross);
    return;
  }
  if (lengthA < 1e-12 || lengthB < 1e-12) return;
  if (Math.abs(dx * ay - dy * ax) / lengthA > SEGMENT_EPS) return;
  const onA = (x: number, y: number) => ((x - px) * ax + (y - py) * ay) / (lengthA * lengthA);
  const onB = (x: number, y: number) => ((x - qx) * bx + (y - qy) * by) / (lengthB * lengthB);
  add(onA(qx, qy), 0);
  add(onA(qx1, qy1), 1);
  add(0, onB(px, py));
  add(1, onB(px1, py1));
}

/** The parameter near `start`, within a little of [from, to], at which the segment comes nearest to a point. */
function refineParameter(c: Segment, x: number, y: number, start: number, from: number, to: number): number {
  const low = Math.max(0, from - 0.001);
  const high = Math.min(1, to + 0.001);
  let t = start;
  let least = Number.POSITIVE_INFINITY;
  for (let k = 0; k <= 8; k++) {
    const at = low + ((high - low) * k) / 8;
    const point = cubicPoint(c, at);
    const gap = (point.x - x) ** 2 + (point.y - y) ** 2;
    if (gap >= least) continue;
    least = gap;
    t = at;
  }
  for (let step = 0; step < 12; step++) {
    const point = cubicPoint(c, t);
    const slope = cubicDerivative(c, t);
    const speed = slope.x * slope.x + slope.y * slope.y;
    if (speed < 1e-18) break;
    const move = ((point.x - x) * slope.x + (point.y - y) * slope.y) / speed;
    const next = Math.min(high, Math.max(low, t - move));
    const done = Math.abs(next - t) < 1e-12;
    t = next;
    if (done) break;
  }
  return t;
}
