import { blossom, solve } from './cubic.as';
import { EXACT, boundCross, cross, cut, near, pieceFrom, pieceTo } from './cuts.as';
import { piecePoints } from './segments.as';

/**
 * Finds where two pieces that run in the same direction meet. They can meet any number of times, so the
 * shared stretch is halved until one piece lies beside the other or is steeper throughout.
 */

/** A stretch to examine: u and v of both parts (8 + 8), their parameters (4), and touching ends (2). */
const FRAME = 22;
const frames = new StaticArray<f64>(FRAME * 80);

/** Cuts two pieces that run in the same direction (1 or -1) wherever they meet. */
export function meetAlong(i: i32, k: i32, way: i32): void {
  const w: f64 = way;
  const f = frames;
  if (!loadPart(i, 0, w) || !loadPart(k, 8, w)) return;
  // Trims both parts to the stretch that they share.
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
  // Coinciding curves are cut only at their ends. Differences in between are rounding errors.
  if (u3 - u0 <= near || (touch0 && touch3 && coincide(0))) return;
  unchecked((f[20] = abs(gap0) <= near * EXACT ? 1 : 0));
  unchecked((f[21] = abs(gap3) <= near * EXACT ? 1 : 0));
  search(i, k, w);
}

/** Whether u increases along the piece. */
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

/** Writes a piece into frame 0 as u and v, with u increasing. Returns false if it has no length along u. */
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

/** Trims the part in frame 0 to the range between two values of u, and stores its parameter range. */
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

/** Copies a part's stretch from a to b to another place. */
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

/** Finds the places where the pieces change sides, by halving frame 0 repeatedly. */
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
      boundCross(a0, a1, b0, b1);
      if (cross(i, k, a0 + share * (a1 - a0), b0 + share * (b1 - b0), small)) continue;
    }
    halve(o);
    depth += 2;
    // If they meet exactly in the middle, the signs don't reveal it.
    if (abs(unchecked(f[o + 4]) - unchecked(f[o + 12])) > near * EXACT) continue;
    const a = partParameter(i, w, unchecked(f[o + 16]));
    const b = partParameter(k, w, unchecked(f[o + 18]));
    boundCross(a, a, b, b);
    cross(i, k, a, b, true);
    unchecked((f[o + 20] = 1));
    unchecked((f[o + FRAME + 21] = 1));
  }
}

/** Replaces the frame at o with its right half, and adds its left half after it. */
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

/** Whether all control points of one part are on the same side of the other, relative to its chord. */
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
 * Like `apart`, for parts that are nearly parallel, such as an outline and its rounded copy. Comparing points
 * at equal parameters separates them long before their boxes do.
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

/** Whether one part is steeper than the other throughout, so that they change sides at most once. */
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
