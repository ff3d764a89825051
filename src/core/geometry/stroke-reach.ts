import { turningPoint } from './cubic';
import { segmentAt, segmentCount, unitVector } from './curves';
import type { Point, Rect, Segment, Subpath } from './types';

/** How a stroke is drawn along a path. */
export interface LineStyle {
  /** Distance that the stroke reaches to each side. */
  reach: number;
  cap?: 'butt' | 'round' | 'square';
  join?: 'miter' | 'round' | 'bevel';
  miterLimit?: number;
}

/** Returns the bounds of a stroke along a path, including its joins and caps, or null if nothing is drawn. */
export function strokeReach({ anchors, closed }: Subpath, line: LineStyle): Rect | null {
  const box: Box = [Infinity, Infinity, -Infinity, -Infinity];
  let first: Point | null = null;
  let last: Point | null = null;
  const count = segmentCount(anchors, closed);
  for (let i = 0; i < count; i++) {
    const s = segmentAt(anchors, i);
    const start = directionAtStart(s);
    const end = directionAtEnd(s);
    if (!start || !end) continue;
    if (last) addJoin(box, s[0], s[1], last, start, line);
    addSides(box, s[0], s[1], start, line.reach);
    addSides(box, s[6], s[7], end, line.reach);
    addTurns(box, s, line.reach);
    first ??= start;
    last = end;
  }
  const [start, end] = [anchors[0], anchors[anchors.length - 1]];
  if (!first || !last) {
    // A line without length is drawn as a dot if it has round or square caps.
    const { reach, cap = 'butt' } = line;
    return count && cap !== 'butt'
      ? { x: start.x - reach, y: start.y - reach, w: 2 * reach, h: 2 * reach }
      : null;
  }
  if (closed) addJoin(box, start.x, start.y, last, first, line);
  else {
    addCap(box, start.x, start.y, { x: -first.x, y: -first.y }, line);
    addCap(box, end.x, end.y, last, line);
  }
  return { x: box[0], y: box[1], w: box[2] - box[0], h: box[3] - box[1] };
}

/** Left, top, right, bottom. */
type Box = [number, number, number, number];

const AXES: readonly Point[] = [
  { x: 1, y: 0 },
  { x: -1, y: 0 },
  { x: 0, y: 1 },
  { x: 0, y: -1 },
];

function add(box: Box, x: number, y: number): void {
  if (x < box[0]) box[0] = x;
  if (y < box[1]) box[1] = y;
  if (x > box[2]) box[2] = x;
  if (y > box[3]) box[3] = y;
}

function addSides(box: Box, x: number, y: number, { x: dx, y: dy }: Point, reach: number): void {
  add(box, x - dy * reach, y + dx * reach);
  add(box, x + dy * reach, y - dx * reach);
}

/** Includes the sides of a curve at its extreme points. */
function addTurns(box: Box, s: Segment, reach: number): void {
  for (const root of [1, -1] as const) {
    const x = turningPoint(s[0], s[2], s[4], s[6], root);
    const y = turningPoint(s[1], s[3], s[5], s[7], root);
    if (isBetween(x, s[0], s[6])) {
      box[0] = Math.min(box[0], x - reach);
      box[2] = Math.max(box[2], x + reach);
    }
    if (isBetween(y, s[1], s[7])) {
      box[1] = Math.min(box[1], y - reach);
      box[3] = Math.max(box[3], y + reach);
    }
  }
}

/**
 * Whether an extreme point differs from both ends. Rounding errors can make the ends of straight lines look
 * like extremes.
 */
function isBetween(turn: number, start: number, end: number): boolean {
  return Math.abs(turn - start) > 1e-9 && Math.abs(turn - end) > 1e-9;
}

function addJoin(box: Box, x: number, y: number, from: Point, to: Point, line: LineStyle): void {
  const { reach, join = 'miter', miterLimit = 10 } = line;
  const cosine = from.x * to.x + from.y * to.y;
  if (join === 'bevel' || cosine > 1 - 1e-9) return;
  const side = from.x * to.y - from.y * to.x > 0 ? 1 : -1;
  // Points out of the corner. The sharper the corner, the shorter it is.
  const out = { x: side * (from.y + to.y), y: -side * (from.x + to.x) };
  if (join === 'round') {
    // Where a line turns back, both sides are 0, apart from rounding errors.
    const least = 1 + cosine - 1e-9;
    for (const axis of AXES)
      if (axis.x * out.x + axis.y * out.y >= least) add(box, x + axis.x * reach, y + axis.y * reach);
  } else if (2 <= miterLimit ** 2 * (1 + cosine)) {
    const length = reach / (1 + cosine);
    add(box, x + out.x * length, y + out.y * length);
  }
}

function addCap(box: Box, x: number, y: number, out: Point, { reach, cap }: LineStyle): void {
  if (cap === 'square') addSides(box, x + out.x * reach, y + out.y * reach, out, reach);
  else if (cap === 'round') {
    for (const axis of AXES)
      if (axis.x * out.x + axis.y * out.y >= 0) add(box, x + axis.x * reach, y + axis.y * reach);
  }
}

/** Returns the direction in which a segment starts, or null if it has no length. */
function directionAtStart([x0, y0, c1x, c1y, c2x, c2y, x1, y1]: Segment): Point | null {
  return unitVector(x0, y0, c1x, c1y) ?? unitVector(x0, y0, c2x, c2y) ?? unitVector(x0, y0, x1, y1);
}

/** Returns the direction in which a segment ends, or null if it has no length. */
function directionAtEnd([x0, y0, c1x, c1y, c2x, c2y, x1, y1]: Segment): Point | null {
  return unitVector(c2x, c2y, x1, y1) ?? unitVector(c1x, c1y, x1, y1) ?? unitVector(x0, y0, x1, y1);
}
