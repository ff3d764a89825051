import { meetAlong } from './along.as';
import { at, solve } from './cubic.as';
import { EXACT, boundCross, clearCuts, cross, cut, near, pieceFrom, pieceTo, wasTooMuch } from './cuts.as';
import { Floats } from './growable.as';
import { areDrawn } from './joints.as';
import { pieceBoxes, piecePoints, pieceSegment, pieceWay, segLine } from './segments.as';
import { buildTree, forgetTree, leafEnd, leafFirst, visitPairs } from './tree.as';
import { clearVertices, vertexAt } from './vertices.as';

/**
 * Finds every point where two pieces cross or touch.
 * Two pieces that both rise or both fall are examined along their common diagonal, where each is the graph of
 * a function with a slope between -1 and 1. Whether they change sides between two places then depends on two
 * signs, which are computed only once for adjacent stretches. So no crossing is missed or found twice,
 * however small the angle. A rising and a falling piece cross at most once.
 */

/** Returns false if there are too many crossings. */
export function findCrossings(nearness: f64): bool {
  clearCuts(nearness);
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
  if (!areDrawn && count <= FEW) {
    forgetTree();
    return meetAll();
  }
  buildTree(nearness);
  return visitPairs(meetLeaves);
}

/**
 * Up to this many pieces of a stroke are all compared with each other, which takes less time than building
 * the tree. Drawn shapes always use the tree: where they nearly coincide, the result depends on the order in
 * which crossings are found.
 */
const FEW = 800;
/** The number of successive pieces that share a bounding box, which allows skipping them together. */
const GROUP = 16;
const groupBoxes = new Floats(256);

/** Compares all pieces with each other. Returns false if there are too many crossings. */
function meetAll(): bool {
  const count = pieceSegment.n;
  const b = pieceBoxes.a;
  groupBoxes.n = 0;
  for (let first = 0; first < count; first += GROUP) {
    const end = min(first + GROUP, count) * 4;
    let left: f64 = Infinity;
    let top: f64 = Infinity;
    let right: f64 = -Infinity;
    let bottom: f64 = -Infinity;
    for (let o = first * 4; o < end; o += 4) {
      left = min(left, unchecked(b[o]));
      top = min(top, unchecked(b[o + 1]));
      right = max(right, unchecked(b[o + 2]));
      bottom = max(bottom, unchecked(b[o + 3]));
    }
    groupBoxes.push4(left - near, top - near, right + near, bottom + near);
  }
  const g = groupBoxes.a;
  for (let i = 0; i < count; i++) {
    const left = unchecked(b[i * 4]);
    const top = unchecked(b[i * 4 + 1]);
    const right = unchecked(b[i * 4 + 2]);
    const bottom = unchecked(b[i * 4 + 3]);
    for (let first = i - (i % GROUP), o = (first / GROUP) * 4; first < count; first += GROUP, o += 4) {
      if (unchecked(g[o]) > right || unchecked(g[o + 2]) < left) continue;
      if (unchecked(g[o + 1]) > bottom || unchecked(g[o + 3]) < top) continue;
      meetRange(i, max(first, i + 1), min(first + GROUP, count));
    }
    if (wasTooMuch()) return false;
  }
  return true;
}

/** Compares the pieces of two leaves, or of a single one. Returns false if there are too many crossings. */
function meetLeaves(l: i32, r: i32): bool {
  const end = unchecked(leafEnd.a[l]);
  const otherEnd = unchecked(leafEnd.a[r]);
  for (let i = unchecked(leafFirst.a[l]); i < end; i++) {
    meetRange(i, l == r ? i + 1 : unchecked(leafFirst.a[r]), otherEnd);
  }
  return !wasTooMuch();
}

/** Compares a piece with a range of others. */
function meetRange(i: i32, first: i32, end: i32): void {
  const b = pieceBoxes.a;
  const left = unchecked(b[i * 4]) - near;
  const top = unchecked(b[i * 4 + 1]) - near;
  const right = unchecked(b[i * 4 + 2]) + near;
  const bottom = unchecked(b[i * 4 + 3]) + near;
  for (let k = first; k < end; k++) {
    const o = k << 2;
    if (unchecked(b[o]) > right || unchecked(b[o + 2]) < left) continue;
    if (unchecked(b[o + 1]) > bottom || unchecked(b[o + 3]) < top) continue;
    if (i < k) meet(i, k);
    else meet(k, i);
  }
}

/** Finds where two pieces with overlapping boxes meet. */
function meet(i: i32, k: i32): void {
  const af = unchecked(pieceFrom.a[i]);
  const at = unchecked(pieceTo.a[i]);
  const bf = unchecked(pieceFrom.a[k]);
  const bt = unchecked(pieceTo.a[k]);
  const joined = af == bf || af == bt || at == bf || at == bt;
  const wa = unchecked(pieceWay.a[i]);
  const wb = unchecked(pieceWay.a[k]);
  if (joined) {
    const b = pieceBoxes.a;
    const width = min(unchecked(b[i * 4 + 2]), unchecked(b[k * 4 + 2])) - max(unchecked(b[i * 4]), unchecked(b[k * 4]));
    const height =
      min(unchecked(b[i * 4 + 3]), unchecked(b[k * 4 + 3])) - max(unchecked(b[i * 4 + 1]), unchecked(b[k * 4 + 1]));
    // Only horizontal or vertical lines can share more than that one point.
    if (width <= near ? wa != 0 || wb != 0 || height <= near : height <= near && (wa != 0 || wb != 0)) return;
  }
  if (unchecked(segLine.a[pieceSegment.a[i]]) && unchecked(segLine.a[pieceSegment.a[k]])) {
    meetLines(i, k);
    return;
  }
  const a = i << 3;
  const b = k << 3;
  if (!joined && (wa != 0 && wa == wb ? runsBeside(a, b, wa) : liesBeyond(a, b) || liesBeyond(b, a))) return;
  if (wa * wb < 0) {
    if (!joined) meetOpposite(i, k);
  } else meetAlong(i, k, wa + wb < 0 ? -1 : 1);
}

/** Cuts two straight pieces where they cross or one ends on the other. Parallel ones meet only at ends. */
function meetLines(i: i32, k: i32): void {
  const p = piecePoints.a;
  const a = i << 3;
  const b = k << 3;
  const ax = unchecked(p[a]);
  const ay = unchecked(p[a + 1]);
  const bx = unchecked(p[b]);
  const by = unchecked(p[b + 1]);
  const dx = unchecked(p[a + 6]) - ax;
  const dy = unchecked(p[a + 7]) - ay;
  const ex = unchecked(p[b + 6]) - bx;
  const ey = unchecked(p[b + 7]) - by;
  const sizeA = dx * dx + dy * dy;
  const sizeB = ex * ex + ey * ey;
  const gapX = bx - ax;
  const gapY = by - ay;
  const turn = dx * ey - dy * ex;
  // The distance of each end from the other line, multiplied by that line's length.
  const a0 = gapY * ex - gapX * ey;
  const a1 = a0 + turn;
  const b0 = gapX * dy - gapY * dx;
  const b1 = b0 - turn;
  const nearA = near * Math.sqrt(sizeA);
  const nearB = near * Math.sqrt(sizeB);
  if (abs(a0) <= nearB) endOn(k, -(gapX * ex + gapY * ey) / sizeB, unchecked(pieceFrom.a[i]));
  if (abs(a1) <= nearB) endOn(k, ((dx - gapX) * ex + (dy - gapY) * ey) / sizeB, unchecked(pieceTo.a[i]));
  if (abs(b0) <= nearA) endOn(i, (gapX * dx + gapY * dy) / sizeA, unchecked(pieceFrom.a[k]));
  if (abs(b1) <= nearA) endOn(i, ((gapX + ex) * dx + (gapY + ey) * dy) / sizeA, unchecked(pieceTo.a[k]));
  if (a0 < 0 == a1 < 0 || b0 < 0 == b1 < 0) return;
  if (min(abs(a0), abs(a1)) <= nearB * EXACT || min(abs(b0), abs(b1)) <= nearA * EXACT) return;
  const t = a0 / (a0 - a1);
  const vertex = vertexAt(ax + t * dx, ay + t * dy);
  cut(i, t, vertex);
  cut(k, b0 / (b0 - b1), vertex);
}

/** Cuts a straight piece where another one ends on it. */
function endOn(piece: i32, t: f64, vertex: i32): void {
  if (t > 0 && t < 1) cut(piece, t, vertex);
}

/** Whether piece b lies entirely beyond the chord of piece a, on the side opposite its bulge. */
function liesBeyond(a: i32, b: i32): bool {
  const p = piecePoints.a;
  const x = unchecked(p[a]);
  const y = unchecked(p[a + 1]);
  const dx = unchecked(p[a + 6]) - x;
  const dy = unchecked(p[a + 7]) - y;
  const least = near * (abs(dx) + abs(dy));
  const first = (unchecked(p[a + 2]) - x) * dy - (unchecked(p[a + 3]) - y) * dx;
  const second = (unchecked(p[a + 4]) - x) * dy - (unchecked(p[a + 5]) - y) * dx;
  const low = min(min(first, second), 0) - least;
  const high = max(max(first, second), 0) + least;
  const b0 = (unchecked(p[b]) - x) * dy - (unchecked(p[b + 1]) - y) * dx;
  const b1 = (unchecked(p[b + 2]) - x) * dy - (unchecked(p[b + 3]) - y) * dx;
  const b2 = (unchecked(p[b + 4]) - x) * dy - (unchecked(p[b + 5]) - y) * dx;
  const b3 = (unchecked(p[b + 6]) - x) * dy - (unchecked(p[b + 7]) - y) * dx;
  return min(min(b0, b1), min(b2, b3)) > high || max(max(b0, b1), max(b2, b3)) < low;
}

/**
 * Whether one of two pieces that run in the same direction (1 or -1) certainly stays on one side of the
 * other. Compares pairs of control points, which is enough for most rings, offsets and copies.
 */
function runsBeside(a: i32, b: i32, way: i32): bool {
  const p = piecePoints.a;
  const turned = unchecked(p[a]) < unchecked(p[a + 6]) != unchecked(p[b]) < unchecked(p[b + 6]);
  const step = turned ? -2 : 2;
  const from = turned ? b + 6 : b;
  const to = turned ? b : b + 6;
  let side: f64 = 0;
  for (let i = a, o = from; i < a + 8; i += 2, o += step) {
    const dx = unchecked(p[o]) - unchecked(p[i]);
    const dy = way * (unchecked(p[i + 1]) - unchecked(p[o + 1]));
    if (side == 0) side = dx + dy < 0 ? -1 : 1;
    if (dx * side < 0 || dy * side < 0) return false;
  }
  // They may still almost touch near their ends, if one starts toward the end of the other.
  return isAside(a, a + 2, from) && isAside(from, from + step, a) && isAside(a + 6, a + 4, to) && isAside(to, to - step, a + 6);
}

/** Whether a point is clear of the line in which a piece leaves its end. */
function isAside(end: i32, handle: i32, point: i32): bool {
  const p = piecePoints.a;
  const dx = unchecked(p[handle]) - unchecked(p[end]);
  const dy = unchecked(p[handle + 1]) - unchecked(p[end + 1]);
  const off = (unchecked(p[point]) - unchecked(p[end])) * dy - (unchecked(p[point + 1]) - unchecked(p[end + 1])) * dx;
  return abs(off) > near * (abs(dx) + abs(dy));
}

// Pieces that run in opposite directions: at most one crossing.

let sideAt: f64 = 0;
let sideBeyond: bool = false;

/** Returns on which side of a piece a point lies, with the piece extended beyond its ends. */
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

/** Like `sideOf`, but also cuts the piece if the point lies on it. */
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
  // Steps by the slopes converge quickly or not at all. Halving always converges.
  const p = piecePoints.a;
  const a = i << 3;
  const b = k << 3;
  let low: f64 = 0;
  let high: f64 = 1;
  let atLow = a0;
  let atHigh = a1;
  let t: f64 = 0.5;
  const tolerance = near * 1e-3;
  for (let step = 0; step < 100; step++) {
    t = low + (high - low) * (step & 1 ? 0.5 : min(max(atLow / (atLow - atHigh), 0.05), 0.95));
    const x = at(unchecked(p[a]), unchecked(p[a + 2]), unchecked(p[a + 4]), unchecked(p[a + 6]), t);
    const y = at(unchecked(p[a + 1]), unchecked(p[a + 3]), unchecked(p[a + 5]), unchecked(p[a + 7]), t);
    const side = sideOf(k, x, y);
    const last = abs(side) <= tolerance || high - low < 1e-14 || step == 99;
    if (last || (step & 3) == 2) {
      boundCross(low, high, 0, 1);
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

/** Returns the end of a piece that is closer to a place on another one. */
function nearerEnd(b: i32, a: i32, t: f64): f64 {
  const p = piecePoints.a;
  const x = at(unchecked(p[a]), unchecked(p[a + 2]), unchecked(p[a + 4]), unchecked(p[a + 6]), t);
  return abs(unchecked(p[b]) - x) < abs(unchecked(p[b + 6]) - x) ? 0 : 1;
}
