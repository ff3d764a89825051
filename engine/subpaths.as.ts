import { at, blossom, sweepArea } from './cubic.as';
import { Floats, Ints } from './growable.as';
import { anchorAt, areDrawn, hasShared, isBusy, sharedPlace } from './joints.as';
import { loopStart, runFrom, runSegment, runTo, runVertex } from './runs.as';
import { segLine, segPoints } from './segments.as';
import { vertexX, vertexY } from './vertices.as';

/**
 * Writes runs as subpaths: each run becomes a cubic, and each place between two runs an anchor. Whole
 * segments keep their exact anchors and handles.
 */

/** The output of the module. */
export const output = new Floats(16384);

/** The cubics of the loop: eight coordinates each, whether it is a line, and whether other edges meet it. */
const cubics = new Floats(8192);
const cubicLine = new Ints(1024);
const cubicBusy = new Ints(1024);
let cubicCount: i32 = 0;

/** The vertex at which the current open chain ends. */
let chainEnd: i32 = -1;

export function endChain(vertex: i32): void {
  chainEnd = vertex;
}

/**
 * The orientation of the resulting outlines: 1 in the direction of increasing angles, or -1. With 0, each
 * result keeps that of its segments.
 */
let direction: i32 = 0;

export function setDirection(way: i32): void {
  direction = way;
}

/** Writes all collected loops or chains, after their number, and returns that number. */
export function writeRuns(thin: f64, closed: bool): i32 {
  const countAt = output.n;
  output.push(0);
  let written: i32 = 0;
  const back = closed && direction != 0 ? direction < 0 : runsBackwards();
  for (let l = 0; l < loopStart.n; l++) {
    const first = unchecked(loopStart.a[l]);
    const end = l + 1 < loopStart.n ? unchecked(loopStart.a[l + 1]) : runSegment.n;
    if (end > first && writeLoop(first, end, back, closed, thin)) written++;
  }
  unchecked((output.a[countAt] = written));
  return written;
}

/** Whether most of the runs go against the direction of their segments. */
function runsBackwards(): bool {
  let sum: i32 = 0;
  for (let i = 0; i < runSegment.n; i++) sum += unchecked(runTo.a[i]) > unchecked(runFrom.a[i]) ? 1 : -1;
  return sum < 0;
}

function writeLoop(first: i32, end: i32, back: bool, closed: bool, thin: f64): bool {
  loadCubics(first, end, closed);
  if (closed && isSliver(thin)) return false;
  joinCubics(closed);
  if (closed && cubicCount == 1) splitOnly();
  if (back) reverseCubics();
  const c = cubics.a;
  const count = cubicCount;
  output.push(closed ? 1 : 0);
  output.push(closed ? count : count + 1);
  let at = output.n;
  output.resize(at + count * 6);
  const out = output.a;
  for (let i = 0; i < count; i++, at += 6) {
    const o = i * 8;
    const before = (i > 0 ? i - 1 : count - 1) * 8;
    const alone = i == 0 && !closed;
    unchecked((out[at] = c[o]));
    unchecked((out[at + 1] = c[o + 1]));
    unchecked((out[at + 2] = c[alone ? o : before + 4]));
    unchecked((out[at + 3] = c[alone ? o + 1 : before + 5]));
    unchecked((out[at + 4] = c[o + 2]));
    unchecked((out[at + 5] = c[o + 3]));
  }
  if (!closed) {
    const o = count * 8 - 8;
    for (let k = 0; k < 2; k++) {
      output.push(unchecked(c[o + 6 - k * 2]));
      output.push(unchecked(c[o + 7 - k * 2]));
    }
    output.push(unchecked(c[o + 6]));
    output.push(unchecked(c[o + 7]));
  }
  return true;
}

/** Converts the runs of a loop to cubics. A closed loop starts where its original did. */
function loadCubics(first: i32, end: i32, closed: bool): void {
  const count = end - first;
  let begin = first;
  if (closed) {
    for (let i = first + 1; i < end; i++) {
      const s = unchecked(runSegment.a[i]) - unchecked(runSegment.a[begin]);
      if (s < 0 || (s == 0 && min(runFrom.a[i], runTo.a[i]) < min(runFrom.a[begin], runTo.a[begin])))
        begin = i;
    }
    // In a backward run, the segment starts at the end.
    if (unchecked(runFrom.a[begin]) > unchecked(runTo.a[begin])) begin = begin + 1 < end ? begin + 1 : first;
  }
  cubicCount = count;
  cubics.resize(count * 8);
  cubicLine.resize(count);
  cubicBusy.resize(count);
  const c = cubics.a;
  for (let i = 0; i < count; i++) {
    const k = begin + i < end ? begin + i : begin + i - count;
    const before = i > 0 || closed ? (k > first ? k - 1 : end - 1) : -1;
    const v = unchecked(runVertex.a[k]);
    setJoint(before, k, v);
    unchecked((cubicLine.a[i] = segLine.a[runSegment.a[k]]));
    unchecked((cubicBusy.a[i] = isBusy(v) ? 1 : 0));
    const o = i * 8;
    const p = (i > 0 ? o : count * 8) - 8;
    unchecked((c[o] = jointX));
    unchecked((c[o + 1] = jointY));
    if (before < 0) continue;
    unchecked((c[p + 6] = jointX));
    unchecked((c[p + 7] = jointY));
  }
  if (!closed) {
    setJoint(end - 1, -1, chainEnd);
    unchecked((c[count * 8 - 2] = jointX));
    unchecked((c[count * 8 - 1] = jointY));
  }
  for (let i = 0; i < count; i++) {
    const k = begin + i < end ? begin + i : begin + i - count;
    setHandles(i * 8, unchecked(runSegment.a[k]), unchecked(runFrom.a[k]), unchecked(runTo.a[k]));
  }
}

let jointX: f64 = 0;
let jointY: f64 = 0;

/** Finds the point between two runs. If one of them ends at an original anchor, that is used. */
function setJoint(before: i32, after: i32, vertex: i32): void {
  const p = segPoints.a;
  if (hasShared) {
    const place = sharedPlace(vertex);
    const anchor = unchecked(anchorAt.a[place]);
    if (place != vertex) {
      const o = (anchor >> 1) * 8 + (anchor & 1 ? 6 : 0);
      jointX = anchor < 0 ? unchecked(vertexX.a[place]) : unchecked(p[o]);
      jointY = anchor < 0 ? unchecked(vertexY.a[place]) : unchecked(p[o + 1]);
      return;
    }
  }
  if (after >= 0) {
    const t = unchecked(runFrom.a[after]);
    if (t == 0 || t == 1) {
      const o = unchecked(runSegment.a[after]) * 8 + (t == 1 ? 6 : 0);
      jointX = unchecked(p[o]);
      jointY = unchecked(p[o + 1]);
      return;
    }
  }
  if (before >= 0) {
    const t = unchecked(runTo.a[before]);
    if (t == 0 || t == 1) {
      const o = unchecked(runSegment.a[before]) * 8 + (t == 1 ? 6 : 0);
      jointX = unchecked(p[o]);
      jointY = unchecked(p[o + 1]);
      return;
    }
  }
  jointX = unchecked(vertexX.a[vertex]);
  jointY = unchecked(vertexY.a[vertex]);
}

/** Sets the handles for a segment's part from a to b. Missing handles stay missing. */
function setHandles(o: i32, segment: i32, a: f64, b: f64): void {
  const c = cubics.a;
  const p = segPoints.a;
  const s = segment * 8;
  const noStart = unchecked(p[s]) == unchecked(p[s + 2]) && unchecked(p[s + 1]) == unchecked(p[s + 3]);
  const noEnd = unchecked(p[s + 6]) == unchecked(p[s + 4]) && unchecked(p[s + 7]) == unchecked(p[s + 5]);
  const line = noStart && noEnd;
  for (let k = 0; k < 2; k++) {
    const p0 = unchecked(p[s + k]);
    const p1 = unchecked(p[s + 2 + k]);
    const p2 = unchecked(p[s + 4 + k]);
    const p3 = unchecked(p[s + 6 + k]);
    // Handles move together with anchors that share a place with others.
    const startOff = hasShared ? unchecked(c[o + k]) - blossom(p0, p1, p2, p3, a, a, a) : 0;
    const endOff = hasShared ? unchecked(c[o + 6 + k]) - blossom(p0, p1, p2, p3, b, b, b) : 0;
    if (line || (noStart && a == 0) || (noEnd && a == 1)) unchecked((c[o + 2 + k] = c[o + k]));
    else if (a == 0 && b == 1) unchecked((c[o + 2 + k] = p1 + startOff));
    else if (a == 1 && b == 0) unchecked((c[o + 2 + k] = p2 + startOff));
    else unchecked((c[o + 2 + k] = blossom(p0, p1, p2, p3, a, a, b) + startOff));
    if (line || (noStart && b == 0) || (noEnd && b == 1)) unchecked((c[o + 4 + k] = c[o + 6 + k]));
    else if (a == 0 && b == 1) unchecked((c[o + 4 + k] = p2 + endOff));
    else if (a == 1 && b == 0) unchecked((c[o + 4 + k] = p1 + endOff));
    else unchecked((c[o + 4 + k] = blossom(p0, p1, p2, p3, a, b, b) + endOff));
  }
}

/** Whether a loop is negligible: long and thinner than `thin`, or a speck that isn't part of the drawing. */
function isSliver(thin: f64): bool {
  const c = cubics.a;
  const x = unchecked(c[0]);
  const y = unchecked(c[1]);
  let area: f64 = 0;
  let length: f64 = 0;
  let size: f64 = 0;
  let made = !areDrawn;
  for (let o = 0; o < cubicCount * 8; o += 8) {
    if (unchecked(cubicBusy.a[o >> 3])) made = true;
    const x0 = unchecked(c[o]) - x;
    const y0 = unchecked(c[o + 1]) - y;
    const x3 = unchecked(c[o + 6]) - x;
    const y3 = unchecked(c[o + 7]) - y;
    area += sweepArea(x0, y0, c[o + 2] - x, c[o + 3] - y, c[o + 4] - x, c[o + 5] - y, x3, y3);
    length += Math.sqrt((x3 - x0) * (x3 - x0) + (y3 - y0) * (y3 - y0));
    for (let k = 2; k < 8; k += 2) size = max(size, abs(c[o + k] - x) + abs(c[o + k + 1] - y));
  }
  area = abs(area);
  if (area < 1e-12 || (made && size < thin)) return true;
  return made && 2 * area < thin * length && area < 0.005 * length * length && !hasBody(thin);
}

const SLICES = 8;
const corners = new Floats(1024);

/** Whether any place in a loop is thicker than a sliver, as in a disc with long hairs. */
function hasBody(thin: f64): bool {
  const c = cubics.a;
  corners.n = 0;
  for (let o = 0; o < cubicCount * 8; o += 8) {
    const slices = unchecked(cubicLine.a[o >> 3]) ? 1 : SLICES;
    for (let k = 0; k < slices; k++) {
      const t = (k as f64) / slices;
      corners.push(at(c[o], c[o + 2], c[o + 4], c[o + 6], t));
      corners.push(at(c[o + 1], c[o + 3], c[o + 5], c[o + 7], t));
    }
  }
  const p = corners.a;
  const n = corners.n;
  // Very long loops are checked only at some places, since checking all would take too long.
  const step = (2 + 2 * (((n as f64) * n) / 1e7)) as i32;
  for (let i = 0; i < n; i += step) {
    const k = i + 2 < n ? i + 2 : 0;
    const dx = p[k] - p[i];
    const dy = p[k + 1] - p[i + 1];
    const length = Math.sqrt(dx * dx + dy * dy);
    if (length == 0) continue;
    const x = (p[i] + p[k]) / 2;
    const y = (p[i + 1] + p[k + 1]) / 2;
    const reach = (thin * 2) / length;
    if (isWithin(x - dy * reach, y + dx * reach) || isWithin(x + dy * reach, y - dx * reach)) return true;
  }
  return false;
}

/** Whether a point is inside the polygon of the loop's corners. */
function isWithin(x: f64, y: f64): bool {
  const p = corners.a;
  const n = corners.n;
  let inside = false;
  for (let i = 0, k = n - 2; i < n; k = i, i += 2) {
    const y0 = unchecked(p[k + 1]);
    const y1 = unchecked(p[i + 1]);
    if (y0 > y == y1 > y) continue;
    if (unchecked(p[k]) + ((y - y0) * (unchecked(p[i]) - unchecked(p[k]))) / (y1 - y0) > x) inside = !inside;
  }
  return inside;
}

/** Removes the anchors between parts of a single line or curve, where nothing else meets them any more. */
function joinCubics(closed: bool): void {
  const c = cubics.a;
  let kept: i32 = 1;
  for (let i = 1; i < cubicCount; i++) {
    if (unchecked(cubicBusy.a[i]) && joined((kept - 1) * 8, i * 8, cubicLine.a[kept - 1], cubicLine.a[i])) {
      for (let k = 2; k < 8; k++) unchecked((c[(kept - 1) * 8 + k] = joint[k]));
      continue;
    }
    for (let k = 0; k < 8; k++) unchecked((c[kept * 8 + k] = c[i * 8 + k]));
    unchecked((cubicLine.a[kept] = cubicLine.a[i]));
    kept++;
  }
  if (closed && kept > 2 && unchecked(cubicBusy.a[0])) {
    const last = kept - 1;
    if (joined(last * 8, 0, cubicLine.a[last], cubicLine.a[0])) {
      for (let k = 0; k < 8; k++) unchecked((c[k] = joint[k]));
      kept--;
    }
  }
  cubicCount = kept;
}

const joint = new StaticArray<f64>(8);

/** Whether two successive cubics are parts of a single one, which is then stored in `joint`. */
function joined(o: i32, q: i32, oLine: i32, qLine: i32): bool {
  if (oLine != qLine) return false;
  const c = cubics.a;
  const ax = unchecked(c[o + 6]) - unchecked(c[oLine ? o : o + 4]);
  const ay = unchecked(c[o + 7]) - unchecked(c[oLine ? o + 1 : o + 5]);
  const bx = unchecked(c[qLine ? q + 6 : q + 2]) - unchecked(c[q]);
  const by = unchecked(c[qLine ? q + 7 : q + 3]) - unchecked(c[q + 1]);
  const a = Math.sqrt(ax * ax + ay * ay);
  const b = Math.sqrt(bx * bx + by * by);
  if (a == 0 || b == 0 || ax * bx + ay * by <= 0) return false;
  if (abs(ax * by - ay * bx) > 1e-6 * (a + b)) return false;
  const t = a / (a + b);
  for (let k = 0; k < 2; k++) {
    const p0 = unchecked(c[o + k]);
    const p3 = unchecked(c[q + 6 + k]);
    unchecked((joint[k] = p0));
    unchecked((joint[6 + k] = p3));
    if (oLine) {
      unchecked((joint[2 + k] = p0));
      unchecked((joint[4 + k] = p3));
      continue;
    }
    const p1 = p0 + (unchecked(c[o + 2 + k]) - p0) / t;
    const p2 = p3 + (unchecked(c[q + 4 + k]) - p3) / (1 - t);
    if (abs(blossom(p0, p1, p2, p3, 0, t, t) - unchecked(c[o + 4 + k])) > 1e-6) return false;
    if (abs(blossom(p0, p1, p2, p3, t, t, t) - unchecked(c[q + k])) > 1e-6) return false;
    if (abs(blossom(p0, p1, p2, p3, t, t, 1) - unchecked(c[q + 2 + k])) > 1e-6) return false;
    unchecked((joint[2 + k] = p1));
    unchecked((joint[4 + k] = p2));
  }
  return true;
}

/** Adds a second anchor to a loop of a single cubic, since most programs reject outlines with only one. */
function splitOnly(): void {
  cubics.resize(16);
  const c = cubics.a;
  for (let k = 0; k < 2; k++) {
    const p0 = unchecked(c[k]);
    const p1 = unchecked(c[2 + k]);
    const p2 = unchecked(c[4 + k]);
    const p3 = unchecked(c[6 + k]);
    const middle = blossom(p0, p1, p2, p3, 0.5, 0.5, 0.5);
    unchecked((c[2 + k] = blossom(p0, p1, p2, p3, 0, 0, 0.5)));
    unchecked((c[4 + k] = blossom(p0, p1, p2, p3, 0, 0.5, 0.5)));
    unchecked((c[6 + k] = middle));
    unchecked((c[8 + k] = middle));
    unchecked((c[10 + k] = blossom(p0, p1, p2, p3, 0.5, 0.5, 1)));
    unchecked((c[12 + k] = blossom(p0, p1, p2, p3, 0.5, 1, 1)));
    unchecked((c[14 + k] = p3));
  }
  cubicCount = 2;
}

function reverseCubics(): void {
  const c = cubics.a;
  let i = 0;
  let k = cubicCount * 8 - 2;
  while (i < k) {
    const x = unchecked(c[i]);
    const y = unchecked(c[i + 1]);
    unchecked((c[i] = c[k]));
    unchecked((c[i + 1] = c[k + 1]));
    unchecked((c[k] = x));
    unchecked((c[k + 1] = y));
    i += 2;
    k -= 2;
  }
}
