import { at, blossom, slopeAt, solve } from './cubic.as';
import { Floats, Ints } from './growable.as';
import { piecePoints, pieceSegment, pieceWay } from './segments.as';
import { buildTree, visitPairs } from './tree.as';
import { clearVertices, vertexAt } from './vertices.as';

/**
 * Finds every point where two pieces cross or touch.
 *
 * Two pieces that run the same way, both rising or both falling, are seen along their common diagonal, where
 * each is the graph of a function whose slope stays between -1 and 1. Whether they change sides between two
 * places is then a matter of two signs, computed once for both neighbouring stretches, so no crossing is lost
 * or found twice, however flat the angle. Two pieces that run opposite ways cross at most once.
 */

/** The vertices at the ends of each piece. */
export const pieceFrom = new Ints(2048);
export const pieceTo = new Ints(2048);

/** The places where pieces are cut: piece, parameter on it, vertex. */
export const cutPiece = new Ints(2048);
export const cutAt = new Floats(2048);
export const cutVertex = new Ints(2048);

/** How near a point must lie to a curve to lie on it. */
let near: f64 = 1e-7;

/** Outlines that cross more often than this are scribbles; refusing them beats working for minutes. */
const MOST_CUTS = 3000000;

/** Whether the last outlines were given up for that reason, so that trying again is no use. */
export function wasTooMuch(): bool {
  return cutPiece.n >= MOST_CUTS;
}

/** False when there are too many crossings. */
export function findCrossings(nearness: f64): bool {
  near = nearness;
  cutPiece.n = 0;
  cutAt.n = 0;
  cutVertex.n = 0;
  const count = pieceSegment.n;
  clearVertices(nearness, count + (count >> 1));
  pieceFrom.resize(count);
  pieceTo.resize(count);
  const p = piecePoints.a;
  let endX: f64 = Infinity;
  let endY: f64 = 0;
  let end: i32 = -1;
  for (let i = 0; i < count; i++) {
    const o = i << 3;
    const x0 = unchecked(p[o]);
    const y0 = unchecked(p[o + 1]);
    unchecked((pieceFrom.a[i] = x0 == endX && y0 == endY ? end : vertexAt(x0, y0)));
    endX = unchecked(p[o + 6]);
    endY = unchecked(p[o + 7]);
    end = vertexAt(endX, endY);
    unchecked((pieceTo.a[i] = end));
  }
  buildTree(nearness);
  return visitPairs(meet);
}

/** Finds where two pieces meet; false when it all gets too much. */
function meet(i: i32, k: i32): bool {
  const p = piecePoints.a;
  const a = i << 3;
  const b = k << 3;
  const ax0 = unchecked(p[a]);
  const ax3 = unchecked(p[a + 6]);
  const bx0 = unchecked(p[b]);
  const bx3 = unchecked(p[b + 6]);
  const width = min(max(ax0, ax3), max(bx0, bx3)) - max(min(ax0, ax3), min(bx0, bx3));
  if (width < -near) return true;
  const ay0 = unchecked(p[a + 1]);
  const ay3 = unchecked(p[a + 7]);
  const by0 = unchecked(p[b + 1]);
  const by3 = unchecked(p[b + 7]);
  const height = min(max(ay0, ay3), max(by0, by3)) - max(min(ay0, ay3), min(by0, by3));
  if (height < -near) return true;
  const af = unchecked(pieceFrom.a[i]);
  const at = unchecked(pieceTo.a[i]);
  const bf = unchecked(pieceFrom.a[k]);
  const bt = unchecked(pieceTo.a[k]);
  const joined = af == bf || af == bt || at == bf || at == bt;
  const wa = unchecked(pieceWay.a[i]);
  const wb = unchecked(pieceWay.a[k]);
  if (joined && (width <= near || height <= near)) {
    // Only lines along an axis can share more than that one point.
    if (wa != 0 || wb != 0 || (width <= near && height <= near)) return true;
  }
  if (wa * wb < 0) {
    if (!joined) meetOpposite(i, k);
  } else meetAlong(i, k, wa + wb < 0 ? -1 : 1);
  return cutPiece.n < MOST_CUTS;
}

function cut(piece: i32, t: f64, vertex: i32): void {
  if (vertex == unchecked(pieceFrom.a[piece]) || vertex == unchecked(pieceTo.a[piece])) return;
  cutPiece.push(piece);
  cutAt.push(t);
  cutVertex.push(vertex);
}

/** Where on each piece the crossing being refined must lie. */
let leastOfFirst: f64 = 0;
let mostOfFirst: f64 = 1;
let leastOfSecond: f64 = 0;
let mostOfSecond: f64 = 1;

/**
 * Puts a crossing near these parameters on both pieces, after a few steps towards the exact point. False when
 * the steps lead out of the given ranges, perhaps to another crossing; with `force` the best point is taken.
 */
function cross(i: i32, k: i32, ti: f64, tk: f64, force: bool): bool {
  const p = piecePoints.a;
  const a = i << 3;
  const b = k << 3;
  const ax0 = unchecked(p[a]);
  const ay0 = unchecked(p[a + 1]);
  const ax1 = unchecked(p[a + 2]);
  const ay1 = unchecked(p[a + 3]);
  const ax2 = unchecked(p[a + 4]);
  const ay2 = unchecked(p[a + 5]);
  const ax3 = unchecked(p[a + 6]);
  const ay3 = unchecked(p[a + 7]);
  const bx0 = unchecked(p[b]);
  const by0 = unchecked(p[b + 1]);
  const bx1 = unchecked(p[b + 2]);
  const by1 = unchecked(p[b + 3]);
  const bx2 = unchecked(p[b + 4]);
  const by2 = unchecked(p[b + 5]);
  const bx3 = unchecked(p[b + 6]);
  const by3 = unchecked(p[b + 7]);
  let s = ti;
  let t = tk;
  let off = Infinity;
  for (let step = 0; step < 8; step++) {
    const dx = at(bx0, bx1, bx2, bx3, t) - at(ax0, ax1, ax2, ax3, s);
    const dy = at(by0, by1, by2, by3, t) - at(ay0, ay1, ay2, ay3, s);
    const gap = abs(dx) + abs(dy);
    if (!(gap < off)) break;
    off = gap;
    ti = s;
    tk = t;
    if (gap < near * 1e-6) break;
    const ux = slopeAt(ax0, ax1, ax2, ax3, s);
    const uy = slopeAt(ay0, ay1, ay2, ay3, s);
    const vx = slopeAt(bx0, bx1, bx2, bx3, t);
    const vy = slopeAt(by0, by1, by2, by3, t);
    const turn = ux * vy - uy * vx;
    if (turn == 0) break;
    s = min(max(s + (dx * vy - dy * vx) / turn, leastOfFirst), mostOfFirst);
    t = min(max(t + (dx * uy - dy * ux) / turn, leastOfSecond), mostOfSecond);
  }
  if (off > near * 0.01 && !force) return false;
  const vertex = vertexAt(at(ax0, ax1, ax2, ax3, ti), at(ay0, ay1, ay2, ay3, ti));
  cut(i, ti, vertex);
  cut(k, tk, vertex);
  return true;
}

// Opposite ways: one crossing at most.

let sideAt: f64 = 0;
let sideBeyond: bool = false;

/** On which side of a piece a point lies and how far along the other diagonal; the piece goes on beyond its ends. */
function sideOf(piece: i32, x: f64, y: f64): f64 {
  const p = piecePoints.a;
  const o = piece << 3;
  const way: f64 = unchecked(pieceWay.a[piece]) < 0 ? -1 : 1;
  const u = x + way * y;
  const u0 = unchecked(p[o]) + way * unchecked(p[o + 1]);
  const u3 = unchecked(p[o + 6]) + way * unchecked(p[o + 7]);
  const v0 = unchecked(p[o]) - way * unchecked(p[o + 1]);
  const v3 = unchecked(p[o + 6]) - way * unchecked(p[o + 7]);
  const v = x - way * y;
  sideBeyond = true;
  if (u0 < u3 ? u <= u0 : u >= u0) return v0 - v;
  if (u0 < u3 ? u >= u3 : u <= u3) return v3 - v;
  sideBeyond = false;
  const x1 = unchecked(p[o + 2]);
  const y1 = unchecked(p[o + 3]);
  const x2 = unchecked(p[o + 4]);
  const y2 = unchecked(p[o + 5]);
  sideAt = solve(u0, x1 + way * y1, x2 + way * y2, u3, u);
  return at(v0, x1 - way * y1, x2 - way * y2, v3, sideAt) - v;
}

/** Like `sideOf`, and cuts the piece at the point when that lies on it. */
function touch(piece: i32, other: i32, end: i32): f64 {
  const p = piecePoints.a;
  const o = (other << 3) + end * 6;
  const side = sideOf(piece, unchecked(p[o]), unchecked(p[o + 1]));
  if (!sideBeyond && abs(side) <= near) {
    cut(piece, sideAt, end ? unchecked(pieceTo.a[other]) : unchecked(pieceFrom.a[other]));
    return 0;
  }
  return side;
}

function meetOpposite(i: i32, k: i32): void {
  const a0 = touch(k, i, 0);
  const a1 = touch(k, i, 1);
  const b0 = touch(i, k, 0);
  const b1 = touch(i, k, 1);
  if (a0 == 0 || a1 == 0 || b0 == 0 || b1 == 0) return;
  if (a0 < 0 == a1 < 0 || b0 < 0 == b1 < 0) return;
  // The chords give the start; where the steps from there fail, halving can't.
  const p = piecePoints.a;
  const a = i << 3;
  const b = k << 3;
  let low: f64 = 0;
  let high: f64 = 1;
  let atLow = a0;
  let atHigh = a1;
  let t: f64 = 0.5;
  const tolerance = near * 1e-3;
  leastOfSecond = 0;
  mostOfSecond = 1;
  for (let step = 0; step < 100; step++) {
    t = low + (high - low) * (step & 1 ? 0.5 : min(max(atLow / (atLow - atHigh), 0.05), 0.95));
    const x = at(unchecked(p[a]), unchecked(p[a + 2]), unchecked(p[a + 4]), unchecked(p[a + 6]), t);
    const y = at(unchecked(p[a + 1]), unchecked(p[a + 3]), unchecked(p[a + 5]), unchecked(p[a + 7]), t);
    const side = sideOf(k, x, y);
    const last = abs(side) <= tolerance || high - low < 1e-14 || step == 99;
    if (last || (step & 3) == 2) {
      leastOfFirst = low;
      mostOfFirst = high;
      if (cross(i, k, t, sideBeyond ? nearerEnd(b, a, t) : sideAt, last)) return;
    }
    if (side < 0 == a0 < 0) {
      low = t;
      atLow = side;
    } else {
      high = t;
      atHigh = side;
    }
  }
}

function nearerEnd(b: i32, a: i32, t: f64): f64 {
  const p = piecePoints.a;
  const x = at(unchecked(p[a]), unchecked(p[a + 2]), unchecked(p[a + 4]), unchecked(p[a + 6]), t);
  return abs(unchecked(p[b]) - x) < abs(unchecked(p[b + 6]) - x) ? 0 : 1;
}

// The same way: any number of crossings, found by halving the common stretch.

/** A stretch to look at: u and v of both parts (8 + 8), their parameter ranges (4), and whether they touch at its ends (2). */
const FRAME = 22;
const frames = new Float64Array(FRAME * 80);

function meetAlong(i: i32, k: i32, way: i32): void {
  const w: f64 = way;
  const f = frames;
  if (!loadPart(i, 0, w) || !loadPart(k, 8, w)) return;
  // Both parts are cut down to the stretch they share.
  const u0 = max(unchecked(f[0]), unchecked(f[8]));
  const u3 = min(unchecked(f[3]), unchecked(f[11]));
  const aFirst = unchecked(f[0]) < unchecked(f[8]);
  const aLast = unchecked(f[3]) > unchecked(f[11]);
  const aStart = startVertex(i, w);
  const aEnd = unchecked(pieceFrom.a[i]) + unchecked(pieceTo.a[i]) - aStart;
  const bStart = startVertex(k, w);
  const bEnd = unchecked(pieceFrom.a[k]) + unchecked(pieceTo.a[k]) - bStart;
  if (u3 < u0) return;
  trimPart(0, 16, u0, u3);
  trimPart(8, 18, u0, u3);
  const gap0 = unchecked(f[4]) - unchecked(f[12]);
  const gap3 = unchecked(f[7]) - unchecked(f[15]);
  const touch0 = abs(gap0) <= near || aStart == bStart;
  const touch3 = abs(gap3) <= near || aEnd == bEnd;
  if (touch0 && aStart != bStart) {
    if (aFirst) cut(i, partParameter(i, w, unchecked(f[16])), bStart);
    else cut(k, partParameter(k, w, unchecked(f[18])), aStart);
  }
  if (touch3 && aEnd != bEnd) {
    if (aLast) cut(i, partParameter(i, w, unchecked(f[17])), bEnd);
    else cut(k, partParameter(k, w, unchecked(f[19])), aEnd);
  }
  if (u3 - u0 <= near) return;
  unchecked((f[20] = touch0 ? 1 : 0));
  unchecked((f[21] = touch3 ? 1 : 0));
  search(i, k, w);
}

/** Whether a piece has its smaller u at its start. */
function runsForward(piece: i32, w: f64): bool {
  const p = piecePoints.a;
  const o = piece << 3;
  return unchecked(p[o]) + w * unchecked(p[o + 1]) < unchecked(p[o + 6]) + w * unchecked(p[o + 7]);
}

function startVertex(piece: i32, w: f64): i32 {
  return runsForward(piece, w) ? unchecked(pieceFrom.a[piece]) : unchecked(pieceTo.a[piece]);
}

function partParameter(piece: i32, w: f64, t: f64): f64 {
  return runsForward(piece, w) ? t : 1 - t;
}

/** Writes a piece into frame 0 as u and v, with u growing; false when it has no length along u. */
function loadPart(piece: i32, slot: i32, w: f64): bool {
  const p = piecePoints.a;
  const o = piece << 3;
  const forward = runsForward(piece, w);
  for (let j = 0; j < 4; j++) {
    const from = o + ((forward ? j : 3 - j) << 1);
    const x = unchecked(p[from]);
    const y = unchecked(p[from + 1]) * w;
    unchecked((frames[slot + j] = x + y));
    unchecked((frames[slot + 4 + j] = x - y));
  }
  return unchecked(frames[slot + 3]) > unchecked(frames[slot]);
}

/** Cuts the part in frame 0 down to what lies between two values of u and notes the parameters. */
function trimPart(slot: i32, range: i32, u0: f64, u3: f64): void {
  const f = frames;
  const p0 = unchecked(f[slot]);
  const p1 = unchecked(f[slot + 1]);
  const p2 = unchecked(f[slot + 2]);
  const p3 = unchecked(f[slot + 3]);
  const a = u0 > p0 ? solve(p0, p1, p2, p3, u0) : 0;
  const b = u3 < p3 ? solve(p0, p1, p2, p3, u3) : 1;
  unchecked((f[range] = a));
  unchecked((f[range + 1] = b));
  if (a == 0 && b == 1) return;
  writePart(0, slot, slot, a, b);
  unchecked((f[slot] = u0));
  unchecked((f[slot + 3] = u3));
}

/** Writes the stretch from a to b of a part into another place. */
function writePart(source: i32, slot: i32, target: i32, a: f64, b: f64): void {
  const f = frames;
  for (let j = 0; j < 8; j += 4) {
    const o = source + slot + j;
    const p0 = unchecked(f[o]);
    const p1 = unchecked(f[o + 1]);
    const p2 = unchecked(f[o + 2]);
    const p3 = unchecked(f[o + 3]);
    unchecked((f[target + j] = blossom(p0, p1, p2, p3, a, a, a)));
    unchecked((f[target + j + 1] = blossom(p0, p1, p2, p3, a, a, b)));
    unchecked((f[target + j + 2] = blossom(p0, p1, p2, p3, a, b, b)));
    unchecked((f[target + j + 3] = blossom(p0, p1, p2, p3, b, b, b)));
  }
}

/** Looks for changes of side in frame 0 and all the frames that come from halving it. */
function search(i: i32, k: i32, w: f64): void {
  const f = frames;
  let depth: i32 = 1;
  while (depth > 0) {
    depth--;
    const o = depth * FRAME;
    const gap0 = unchecked(f[o + 4]) - unchecked(f[o + 12]);
    const gap3 = unchecked(f[o + 7]) - unchecked(f[o + 15]);
    const loose = unchecked(f[o + 20]) + unchecked(f[o + 21]) > 0;
    const changes = !loose && gap0 < 0 != gap3 < 0;
    if (!changes && apart(o)) continue;
    const u0 = unchecked(f[o]);
    const u3 = unchecked(f[o + 3]);
    const small = u3 - u0 <= near || depth >= 60 || coincide(o);
    if (small || steady(o)) {
      if (!changes) continue;
      const share = gap0 / (gap0 - gap3);
      const a0 = partParameter(i, w, unchecked(f[o + 16]));
      const a1 = partParameter(i, w, unchecked(f[o + 17]));
      const b0 = partParameter(k, w, unchecked(f[o + 18]));
      const b1 = partParameter(k, w, unchecked(f[o + 19]));
      leastOfFirst = min(a0, a1);
      mostOfFirst = max(a0, a1);
      leastOfSecond = min(b0, b1);
      mostOfSecond = max(b0, b1);
      if (cross(i, k, a0 + share * (a1 - a0), b0 + share * (b1 - b0), small)) continue;
    }
    halve(o);
    depth += 2;
    // Where they meet in the very middle, no sign would tell.
    if (abs(unchecked(f[o + 4]) - unchecked(f[o + 12])) > near * 0.5) continue;
    const a = partParameter(i, w, unchecked(f[o + 16]));
    const b = partParameter(k, w, unchecked(f[o + 18]));
    leastOfFirst = a;
    mostOfFirst = a;
    leastOfSecond = b;
    mostOfSecond = b;
    cross(i, k, a, b, true);
    unchecked((f[o + 20] = 1));
    unchecked((f[o + FRAME + 21] = 1));
  }
}

/** Replaces the frame at o by its right half and puts its left half after it. */
function halve(o: i32): void {
  const f = frames;
  const n = o + FRAME;
  const middle = (unchecked(f[o]) + unchecked(f[o + 3])) * 0.5;
  for (let slot = 0; slot <= 8; slot += 8) {
    const range = slot == 0 ? 16 : 18;
    const q = o + slot;
    const t = solve(unchecked(f[q]), unchecked(f[q + 1]), unchecked(f[q + 2]), unchecked(f[q + 3]), middle);
    const a = unchecked(f[o + range]);
    const b = unchecked(f[o + range + 1]);
    const m = a + (b - a) * t;
    writePart(o, slot, n + slot, 0, t);
    writePart(o, slot, q, t, 1);
    unchecked((f[n + slot + 3] = middle));
    unchecked((f[q] = middle));
    unchecked((f[n + slot + 7] = f[q + 4]));
    unchecked((f[n + range] = a));
    unchecked((f[n + range + 1] = m));
    unchecked((f[o + range] = m));
  }
  unchecked((f[n + 20] = f[o + 20]));
  unchecked((f[n + 21] = 0));
  unchecked((f[o + 20] = 0));
}

/** Whether both parts have the same control points, so that they are one curve. */
function coincide(o: i32): bool {
  const f = frames;
  for (let j = 0; j < 8; j++) {
    if (abs(unchecked(f[o + j]) - unchecked(f[o + 8 + j])) > near) return false;
  }
  return true;
}

/** Whether no control point of one part lies between those of the other, seen along the first one's chord. */
function apart(o: i32): bool {
  const f = frames;
  const u0 = unchecked(f[o]);
  const v0 = unchecked(f[o + 4]);
  const m = (unchecked(f[o + 7]) - v0) / (unchecked(f[o + 3]) - u0);
  const a1 = unchecked(f[o + 5]) - v0 - m * (unchecked(f[o + 1]) - u0);
  const a2 = unchecked(f[o + 6]) - v0 - m * (unchecked(f[o + 2]) - u0);
  const b0 = unchecked(f[o + 12]) - v0;
  const b1 = unchecked(f[o + 13]) - v0 - m * (unchecked(f[o + 9]) - u0);
  const b2 = unchecked(f[o + 14]) - v0 - m * (unchecked(f[o + 10]) - u0);
  const b3 = unchecked(f[o + 15]) - unchecked(f[o + 7]);
  const slack = near * 0.5;
  if (min(min(b0, b1), min(b2, b3)) > max(max(a1, a2), 0) - slack) return true;
  if (max(max(b0, b1), max(b2, b3)) < min(min(a1, a2), 0) + slack) return true;
  return parallel(o, m, slack);
}

/**
 * The same question for two parts that run nearly alike, such as an outline and its rounded copy: compared point
 * by point at equal parameters, they come apart long before their boxes do.
 */
function parallel(o: i32, m: f64, slack: f64): bool {
  const f = frames;
  let shift: f64 = 0;
  let low: f64 = Infinity;
  let high: f64 = -Infinity;
  for (let j = 0; j < 4; j++) {
    const du = unchecked(f[o + 8 + j]) - unchecked(f[o + j]);
    const gap = unchecked(f[o + 12 + j]) - unchecked(f[o + 4 + j]) - m * du;
    shift = max(shift, abs(du));
    low = min(low, gap);
    high = max(high, gap);
  }
  if (low <= 0 && high >= 0 && low < -slack && high > slack) return false;
  if (!slopes(o)) return false;
  shift *= max(slopeHigh - m, m - slopeLow);
  return low - shift > -slack || high + shift < slack;
}

/** Whether one part is steeper than the other all along, so that they change sides at most once. */
function steady(o: i32): bool {
  if (!slopes(o)) return false;
  const low = slopeLow;
  const high = slopeHigh;
  if (!slopes(o + 8)) return false;
  return slopeLow > high || slopeHigh < low;
}

let slopeLow: f64 = 0;
let slopeHigh: f64 = 0;

function slopes(o: i32): bool {
  const f = frames;
  slopeLow = Infinity;
  slopeHigh = -Infinity;
  for (let j = 0; j < 3; j++) {
    const du = unchecked(f[o + j + 1]) - unchecked(f[o + j]);
    const dv = unchecked(f[o + j + 5]) - unchecked(f[o + j + 4]);
    if (du <= 0) {
      if (du == 0 && dv == 0) continue;
      return false;
    }
    const m = dv / du;
    slopeLow = min(slopeLow, m);
    slopeHigh = max(slopeHigh, m);
  }
  return true;
}
