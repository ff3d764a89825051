import {
  cubicDerivative,
  cubicPoint,
  isStraightSegment,
  nearestOnSegment,
  splitCubic,
} from '../../../core/geometry/curves';
import type { Rect, Segment } from '../../../core/geometry/types';
import { MAX_SPLIT_DEPTH, SEGMENT_EPS } from './planar-types';

/** Crossings of one pair of segments that lie closer together than this are one. */
const SAME_CROSSING = 0.005;
const PARAMETER_SLACK = 1e-7;
/** Segments that meet more often than this may be one curve for a stretch. */
const FEW_CROSSINGS = 4;
/** A loop between parameters closer together than this is a cusp. */
const SMALLEST_LOOP = 1e-4;

/** Parameters of one place on two segments. */
export type Crossing = [onFirst: number, onSecond: number];

interface Part {
  c: Segment;
  from: number;
  to: number;
}

interface Candidate {
  x: number;
  y: number;
  /** The parts in which the place was found. */
  first: Part;
  second: Part;
}

/** Most outlines stay where they are while one of them is dragged, and their crossings with them. */
const known = new WeakMap<Segment, Map<Segment, readonly Crossing[]>>();
/** A dragged outline leaves crossings behind that nobody asks for again. */
const MOST_KNOWN = 2000;

/** Where two segments meet; remembered for as long as both are the same lists. */
export function crossingsOf(a: Segment, b: Segment): readonly Crossing[] {
  let ofFirst = known.get(a);
  if (!ofFirst) known.set(a, (ofFirst = new Map()));
  let crossings = ofFirst.get(b);
  if (!crossings) {
    if (ofFirst.size >= MOST_KNOWN) ofFirst.clear();
    ofFirst.set(b, (crossings = intersectCubics(a, b)));
  }
  return crossings;
}

/** Where two segments meet. */
export function intersectCubics(a: Segment, b: Segment): Crossing[] {
  // One curve drawn twice meets itself everywhere; its ends are all that matters.
  if (isSameCurve(a, b)) return [];
  let crossings: Crossing[] = [];
  let candidates = findCandidates(a, b, crossings);
  if (candidates.length > FEW_CROSSINGS) {
    crossings = sharedStretch(a, b);
    if (crossings.length) candidates = findCandidates(a, b, crossings);
  }
  const found = crossings.map(([onFirst]) => cubicPoint(a, onFirst));
  for (const candidate of candidates) {
    const crossing = refineCrossing(a, b, candidate);
    const place = cubicPoint(a, crossing[0]);
    if (found.some(other => Math.hypot(other.x - place.x, other.y - place.y) < SAME_CROSSING)) continue;
    found.push(place);
    crossings.push(crossing);
  }
  return crossings;
}

/**
 * The two parameters at which a segment crosses itself, or nothing. Both give the same point, which leaves two linear
 * equations for their sum and product.
 */
export function selfIntersections(c: Segment): number[] {
  if (isStraightSegment(c)) return [];
  const cubed = [0, 1].map(k => c[6 + k] - 3 * c[4 + k] + 3 * c[2 + k] - c[k]);
  const squared = [0, 1].map(k => 3 * (c[4 + k] - 2 * c[2 + k] + c[k]));
  const linear = [0, 1].map(k => 3 * (c[2 + k] - c[k]));
  const cross = (p: number[], q: number[]) => p[0] * q[1] - p[1] * q[0];
  const turn = cross(cubed, squared);
  if (!turn) return [];
  const sum = cross(linear, cubed) / turn;
  const product = sum * sum - cross(squared, linear) / turn;
  const apart = Math.sqrt(sum * sum - 4 * product);
  const first = (sum - apart) / 2;
  const second = (sum + apart) / 2;
  return apart > SMALLEST_LOOP && first >= 0 && second <= 1 ? [first, second] : [];
}

function isSameCurve(a: Segment, b: Segment): boolean {
  const same = (i: number, k: number) => Math.abs(a[i] - b[k]) < 1e-9;
  const places = [0, 1, 2, 3, 4, 5, 6, 7];
  return places.every(i => same(i, i)) || places.every(i => same(i, 6 - i + 2 * (i % 2)));
}

/**
 * The two ends of the stretch along which the segments are one curve, or nothing. Outlines cut from the same drawing
 * often share such a stretch, and along it everything is a crossing.
 */
function sharedStretch(a: Segment, b: Segment): Crossing[] {
  const touches: Crossing[] = [];
  for (const end of [0, 1]) {
    const onB = nearestOnSegment(b, a[6 * end], a[6 * end + 1]);
    if (onB.d <= SEGMENT_EPS) touches.push([end, onB.t]);
    const onA = nearestOnSegment(a, b[6 * end], b[6 * end + 1]);
    if (onA.d <= SEGMENT_EPS) touches.push([onA.t, end]);
  }
  if (touches.length < 2) return [];
  touches.sort(([s], [t]) => s - t);
  const [first] = touches;
  const last = touches[touches.length - 1];
  const start = cubicPoint(a, first[0]);
  for (let k = 1; k < 8; k++) {
    const { x, y } = cubicPoint(a, first[0] + ((last[0] - first[0]) * k) / 8);
    if (k === 4 && Math.hypot(x - start.x, y - start.y) <= SAME_CROSSING) return [];
    if (nearestOnSegment(b, x, y).d > SEGMENT_EPS) return [];
  }
  return [first, last];
}

/** Whether both parts lie within the stretch that their segments share. */
function isShared(a: Part, b: Part, [first, last]: readonly Crossing[]): boolean {
  if (!first || a.from < first[0] || a.to > last[0]) return false;
  return b.from >= Math.min(first[1], last[1]) && b.to <= Math.max(first[1], last[1]);
}

function findCandidates(a: Segment, b: Segment, shared: readonly Crossing[]): Candidate[] {
  const found: Candidate[] = [];
  search({ c: a, from: 0, to: 1 }, { c: b, from: 0, to: 1 }, 0, found, shared);
  return found;
}

function search(a: Part, b: Part, depth: number, found: Candidate[], shared: readonly Crossing[]): void {
  if (isShared(a, b, shared)) return;
  const boxA = controlBox(a.c);
  const boxB = controlBox(b.c);
  if (!controlBoxesMeet(boxA, boxB, SEGMENT_EPS)) return;
  const flatA = flatness(a.c) <= SEGMENT_EPS;
  const flatB = flatness(b.c) <= SEGMENT_EPS;
  if ((flatA && flatB) || depth >= MAX_SPLIT_DEPTH) {
    intersectChords(a, b, found);
    return;
  }
  const extentA = flatA ? 0 : Math.max(boxA[2] - boxA[0], boxA[3] - boxA[1]);
  const extentB = flatB ? 0 : Math.max(boxB[2] - boxB[0], boxB[3] - boxB[1]);
  if (extentA >= extentB) for (const half of halves(a)) search(half, b, depth + 1, found, shared);
  else for (const half of halves(b)) search(a, half, depth + 1, found, shared);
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

export function controlRect(c: Segment): Rect {
  const [left, top, right, bottom] = controlBox(c);
  return { x: left, y: top, w: right - left, h: bottom - top };
}

/** Whether two boxes overlap once each has grown by `slack`. */
export function boxesMeet(a: Rect, b: Rect, slack: number): boolean {
  const reach = 2 * slack;
  return (
    a.x <= b.x + b.w + reach &&
    b.x <= a.x + a.w + reach &&
    a.y <= b.y + b.h + reach &&
    b.y <= a.y + a.h + reach
  );
}

function controlBoxesMeet(a: readonly number[], b: readonly number[], slack: number): boolean {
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
    found.push({ x: px + onA * ax, y: py + onA * ay, first: a, second: b });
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

/**
 * The parameters of a candidate: the places nearest to it, and from there a few steps to where the curves really
 * cross, so that both are cut at the same point.
 */
function refineCrossing(a: Segment, b: Segment, { x, y, first, second }: Candidate): Crossing {
  let best: Crossing = [
    refineParameter(a, x, y, first.from, first.to),
    refineParameter(b, x, y, second.from, second.to),
  ];
  let [s, t] = best;
  let least = Number.POSITIVE_INFINITY;
  for (let step = 0; step < 8; step++) {
    const p = cubicPoint(a, s);
    const q = cubicPoint(b, t);
    const gap = Math.hypot(q.x - p.x, q.y - p.y);
    if (!(gap < least)) break;
    least = gap;
    best = [s, t];
    const u = cubicDerivative(a, s);
    const v = cubicDerivative(b, t);
    const turn = u.x * v.y - u.y * v.x;
    if (!turn) break;
    s += ((q.x - p.x) * v.y - (q.y - p.y) * v.x) / turn;
    t += ((q.x - p.x) * u.y - (q.y - p.y) * u.x) / turn;
    if (
      s < first.from - NEARBY ||
      s > first.to + NEARBY ||
      t < second.from - NEARBY ||
      t > second.to + NEARBY
    )
      break;
    s = Math.min(1, Math.max(0, s));
    t = Math.min(1, Math.max(0, t));
  }
  return best;
}

const STEPS = 8;
/** How far beyond the parts in which it was found a place may lie. */
const NEARBY = 0.001;

/**
 * The parameter, within a little of [from, to], at which the segment comes nearest to a point. Halving finds it also
 * near the ends of straight segments, where the curve stands still and its slope says nothing.
 */
function refineParameter(c: Segment, x: number, y: number, from: number, to: number): number {
  const low = Math.max(0, from - NEARBY);
  const high = Math.min(1, to + NEARBY);
  const step = (high - low) / STEPS;
  let nearest = low;
  let least = Number.POSITIVE_INFINITY;
  for (let k = 0; k <= STEPS; k++) {
    const point = cubicPoint(c, low + step * k);
    const gap = (point.x - x) ** 2 + (point.y - y) ** 2;
    if (gap >= least) continue;
    least = gap;
    nearest = low + step * k;
  }
  let before = Math.max(low, nearest - step);
  let after = Math.min(high, nearest + step);
  for (let k = 0; k < 20; k++) {
    const middle = (before + after) / 2;
    const point = cubicPoint(c, middle);
    const slope = cubicDerivative(c, middle);
    if ((point.x - x) * slope.x + (point.y - y) * slope.y < 0) before = middle;
    else after = middle;
  }
  return (before + after) / 2;
}
