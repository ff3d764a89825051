import { at, bendAt, blossom, slopeAt } from './cubic.as';
import { Floats, Ints } from './growable.as';
import { input, param, shapeCount, subpathsOf } from './input.as';
import { output } from './subpaths.as';
import { countResult, startResults } from './regions.as';

/**
 * Draws the same outlines with fewer segments. Corners stay where they are; between them each new cubic replaces
 * as many old ones as it can without leaving them by more than the tolerance.
 */

/** Places on each old segment that the new curve is held against. */
const SAMPLES = 6;
/** How far one new cubic may bend in all: beyond this it no longer follows a round outline well. */
let largestBend: f64 = 2.4;
/** Whether lines stay as they are, so that only curves are joined. */
let keepsLines: bool = false;

/** The cosine of the angle by which a line may differ from the directions that it replaces. */
const STRAIGHT = 0.9998;

/** The old segments of one subpath, eight coordinates each, and whether a corner stands before each. */
const old = new Floats(1024);
const corner = new Ints(128);
const bends = new Floats(128);

export function runSimplify(): bool {
  startResults();
  const tolerance = max(param(0, 0.1), 0);
  const tangent = param(1, 0.5);
  largestBend = 2.4;
  keepsLines = false;
  const a = input.a;
  for (let s = 0; s < shapeCount; s++) {
    let from = subpathsOf(s);
    const subpaths = a[from - 1] as i32;
    output.push(s);
    output.push(0);
    output.push(0);
    output.push(subpaths);
    for (let k = 0; k < subpaths; k++) {
      const end = from + 2 + 6 * (a[from + 1] as i32);
      if (!simplifyPath(a, from, tolerance, tangent)) {
        for (let i = from; i < end; i++) output.push(unchecked(a[i]));
      }
      from = end;
    }
    countResult();
  }
  return true;
}

const drawn = new Floats(1024);

/**
 * Joins the many short curves that make up the result written from `back` on, wherever one does as well. Lines and
 * corners stay.
 */
export function refitResult(back: i32, tolerance: f64): void {
  largestBend = 1.7;
  keepsLines = true;
  const first = back + 3;
  drawn.n = 0;
  for (let i = first; i < output.n; i++) drawn.push(unchecked(output.a[i]));
  output.n = first + 1;
  const a = drawn.a;
  let from: i32 = 1;
  for (let k = a[0] as i32; k > 0; k--) {
    const end = from + 2 + 6 * (a[from + 1] as i32);
    if (!simplifyPath(a, from, tolerance, 0.05)) {
      for (let i = from; i < end; i++) output.push(unchecked(a[i]));
    }
    from = end;
  }
}

/** Writes a subpath with fewer anchors; false when it has none to spare. */
function simplifyPath(a: Float64Array, from: i32, tolerance: f64, tangent: f64): bool {
  const closed = a[from] != 0;
  const anchors = a[from + 1] as i32;
  const first = from + 2;
  if (anchors < 3) return false;
  old.n = 0;
  const last = closed ? anchors : anchors - 1;
  for (let i = 0; i < last; i++) {
    const p = first + 6 * i;
    const q = i + 1 < anchors ? p + 6 : first;
    // An anchor that was set twice would pass for a corner.
    const size =
      abs(a[q] - a[p]) + abs(a[q + 1] - a[p + 1]) + abs(a[p + 4] - a[p]) + abs(a[p + 5] - a[p + 1]);
    if (size + abs(a[q + 2] - a[q]) + abs(a[q + 3] - a[q + 1]) < 1e-6) continue;
    old.push(a[p]);
    old.push(a[p + 1]);
    old.push(a[p + 4]);
    old.push(a[p + 5]);
    old.push(a[q + 2]);
    old.push(a[q + 3]);
    old.push(a[q]);
    old.push(a[q + 1]);
  }
  const count = old.n >> 3;
  if (count < 2) return false;
  findCorners(count, closed, tangent);
  // A closed outline is taken up at a corner, if it has one.
  let begin: i32 = 0;
  if (closed) {
    while (begin < count && !unchecked(corner.a[begin])) begin++;
    if (begin == count) begin = 0;
    turnList(begin);
  }
  const header = output.n;
  output.push(closed ? 1 : 0);
  output.push(0);
  fitted.n = 0;
  let i: i32 = 0;
  while (i < count) {
    const most = mostFrom(i, count, closed);
    const reach = longestFit(i, most, tolerance);
    for (let k = 0; k < 8; k++) fitted.push(unchecked(best[k]));
    i += reach;
  }
  const kept = fitted.n >> 3;
  if (kept >= last) {
    output.n = header;
    return false;
  }
  const f = fitted.a;
  const written = closed ? kept : kept + 1;
  output.a[header + 1] = written;
  for (let k = 0; k < written; k++) {
    const o = k < kept ? k * 8 : kept * 8 - 2;
    const before = k > 0 ? k * 8 - 4 : closed ? kept * 8 - 4 : 0;
    const after = k < kept ? k * 8 + 2 : kept * 8 - 2;
    output.push(f[o]);
    output.push(f[o + 1]);
    output.push(f[before]);
    output.push(f[before + 1]);
    output.push(f[after]);
    output.push(f[after + 1]);
  }
  return true;
}

const fitted = new Floats(512);
const spare = new Floats(512);

/** Makes the list of old segments begin at another one. */
function turnList(begin: i32): void {
  if (begin == 0) return;
  spare.n = 0;
  const n = old.n;
  for (let i = 0; i < n; i++) spare.push(unchecked(old.a[(i + begin * 8) % n]));
  for (let i = 0; i < n; i++) unchecked((old.a[i] = spare.a[i]));
  const count = n >> 3;
  spare.n = 0;
  for (let i = 0; i < count; i++) spare.push(unchecked(corner.a[(i + begin) % count]));
  for (let i = 0; i < count; i++) unchecked((corner.a[i] = spare.a[i] as i32));
  spare.n = 0;
  for (let i = 0; i < count; i++) spare.push(unchecked(bends.a[(i + begin) % count]));
  for (let i = 0; i < count; i++) unchecked((bends.a[i] = spare.a[i]));
}

let dirX: f64 = 0;
let dirY: f64 = 0;

/** Sets the direction in which an old segment begins, or with `end` the one in which it arrives. */
function direct(segment: i32, end: bool): void {
  const p = old.a;
  const o = segment * 8;
  const from = end ? o + 6 : o;
  const step = end ? -2 : 2;
  dirX = 0;
  dirY = 0;
  for (let k = 1; k <= 3; k++) {
    const dx = p[from + step * k] - p[from];
    const dy = p[from + step * k + 1] - p[from + 1];
    const length = Math.sqrt(dx * dx + dy * dy);
    if (length < 1e-9) continue;
    dirX = end ? -dx / length : dx / length;
    dirY = end ? -dy / length : dy / length;
    return;
  }
}

function isLine(segment: i32): bool {
  const p = old.a;
  const o = segment * 8;
  return p[o] == p[o + 2] && p[o + 1] == p[o + 3] && p[o + 4] == p[o + 6] && p[o + 5] == p[o + 7];
}

function findCorners(count: i32, closed: bool, tangent: f64): void {
  corner.resize(count);
  bends.resize(count);
  for (let i = 0; i < count; i++) {
    direct(i, false);
    const ax = dirX;
    const ay = dirY;
    direct(i, true);
    unchecked((bends.a[i] = Math.atan2(abs(ax * dirY - ay * dirX), ax * dirX + ay * dirY)));
    if (i == 0 && !closed) {
      unchecked((corner.a[i] = 1));
      continue;
    }
    direct(i > 0 ? i - 1 : count - 1, true);
    const turn = abs(dirX * ay - dirY * ax);
    const ahead = dirX * ax + dirY * ay;
    const sharp = ahead <= 0 || turn > tangent * ahead;
    unchecked(
      (corner.a[i] = sharp || (keepsLines && (isLine(i) || isLine(i > 0 ? i - 1 : count - 1))) ? 1 : 0),
    );
    unchecked((bends.a[i] += Math.atan2(turn, ahead)));
  }
}

/** How many segments from i on could be one at most: up to the next corner, and never a whole closed outline. */
function mostFrom(i: i32, count: i32, closed: bool): i32 {
  let most: i32 = 1;
  let bend: f64 = unchecked(bends.a[i]);
  const limit = closed ? min(count - i, count - 1) : count - i;
  while (most < limit && !unchecked(corner.a[i + most])) {
    bend += unchecked(bends.a[i + most]);
    if (bend > largestBend) break;
    most++;
  }
  return most;
}

/** The cubic for the longest stretch found so far. */
const best = new Float64Array(8);
const tried = new Float64Array(8);

/** Finds how many segments from i on one cubic can replace, by doubling and then halving; leaves it in `best`. */
function longestFit(i: i32, most: i32, tolerance: f64): i32 {
  for (let k = 0; k < 8; k++) unchecked((best[k] = old.a[i * 8 + k]));
  let good: i32 = 1;
  let bad: i32 = most + 1;
  let next: i32 = 2;
  while (next < bad) {
    if (fit(i, next, tolerance)) {
      for (let k = 0; k < 8; k++) unchecked((best[k] = tried[k]));
      good = next;
      next = bad > most ? min(next * 2, most) : (good + bad) >> 1;
      if (next == good) break;
    } else {
      bad = next;
      next = (good + bad) >> 1;
      if (next == good) break;
    }
  }
  return good;
}

const pointX = new Floats(512);
const pointY = new Floats(512);
const pointT = new Floats(512);

/** Fits one cubic to `count` segments from i on, with their end directions; false when it leaves them. */
function fit(i: i32, count: i32, tolerance: f64): bool {
  const p = old.a;
  const x0 = p[i * 8];
  const y0 = p[i * 8 + 1];
  const x3 = p[(i + count) * 8 - 2];
  const y3 = p[(i + count) * 8 - 1];
  const chord = Math.sqrt((x3 - x0) * (x3 - x0) + (y3 - y0) * (y3 - y0));
  if (chord < 1e-9) return false;
  samplePoints(i, count);
  const n = pointX.n;
  direct(i, false);
  const ax = dirX;
  const ay = dirY;
  direct(i + count - 1, true);
  const bx = -dirX;
  const by = -dirY;
  // A line may only stand in for what sets out and arrives along it, or a corner would appear.
  let straight =
    (ax * (x3 - x0) + ay * (y3 - y0)) / chord > STRAIGHT &&
    -(bx * (x3 - x0) + by * (y3 - y0)) / chord > STRAIGHT;
  for (let k = 0; k < n && straight; k++) {
    const dx = unchecked(pointX.a[k]) - x0;
    const dy = unchecked(pointY.a[k]) - y0;
    const along = (dx * (x3 - x0) + dy * (y3 - y0)) / chord;
    straight =
      abs(dx * (y3 - y0) - dy * (x3 - x0)) <= chord * tolerance * 0.2 &&
      along > -tolerance &&
      along < chord + tolerance;
  }
  unchecked((tried[0] = x0));
  unchecked((tried[1] = y0));
  unchecked((tried[6] = x3));
  unchecked((tried[7] = y3));
  if (straight) {
    unchecked((tried[2] = x0));
    unchecked((tried[3] = y0));
    unchecked((tried[4] = x3));
    unchecked((tried[5] = y3));
    return true;
  }
  for (let round = 0; round < 6; round++) {
    solveHandles(x0, y0, x3, y3, ax, ay, bx, by, chord);
    const off = strayed();
    if (off <= tolerance) return true;
    if (off > tolerance * 20) return false;
  }
  return false;
}

/** Takes points along the old segments, with the share of the length at each as a first parameter. */
function samplePoints(i: i32, count: i32): void {
  const p = old.a;
  pointX.n = 0;
  pointY.n = 0;
  pointT.n = 0;
  let x = p[i * 8];
  let y = p[i * 8 + 1];
  let length: f64 = 0;
  for (let s = i; s < i + count; s++) {
    const o = s * 8;
    for (let k = 1; k <= SAMPLES; k++) {
      const t = (k as f64) / SAMPLES;
      const nx = blossom(p[o], p[o + 2], p[o + 4], p[o + 6], t, t, t);
      const ny = blossom(p[o + 1], p[o + 3], p[o + 5], p[o + 7], t, t, t);
      length += Math.sqrt((nx - x) * (nx - x) + (ny - y) * (ny - y));
      x = nx;
      y = ny;
      pointX.push(x);
      pointY.push(y);
      pointT.push(length);
    }
  }
  for (let k = 0; k < pointT.n; k++) unchecked((pointT.a[k] /= length));
}

/** Finds the handle lengths that bring the cubic nearest to the points in all. */
function solveHandles(
  x0: f64,
  y0: f64,
  x3: f64,
  y3: f64,
  ax: f64,
  ay: f64,
  bx: f64,
  by: f64,
  chord: f64,
): void {
  let aa: f64 = 0;
  let ab: f64 = 0;
  let bb: f64 = 0;
  let ra: f64 = 0;
  let rb: f64 = 0;
  for (let k = 0; k < pointT.n; k++) {
    const t = unchecked(pointT.a[k]);
    const s = 1 - t;
    const u = 3 * s * s * t;
    const v = 3 * s * t * t;
    const near = s * s * s + u;
    const far = v + t * t * t;
    const dx = unchecked(pointX.a[k]) - near * x0 - far * x3;
    const dy = unchecked(pointY.a[k]) - near * y0 - far * y3;
    aa += u * u;
    bb += v * v;
    ab += u * v * (ax * bx + ay * by);
    ra += u * (ax * dx + ay * dy);
    rb += v * (bx * dx + by * dy);
  }
  const turn = aa * bb - ab * ab;
  let a = turn > 1e-12 * aa * bb ? (ra * bb - rb * ab) / turn : 0;
  let b = turn > 1e-12 * aa * bb ? (rb * aa - ra * ab) / turn : 0;
  if (a < chord * 1e-3 || b < chord * 1e-3) {
    a = chord / 3;
    b = chord / 3;
  }
  unchecked((tried[2] = x0 + a * ax));
  unchecked((tried[3] = y0 + a * ay));
  unchecked((tried[4] = x3 + b * bx));
  unchecked((tried[5] = y3 + b * by));
}

/** The largest distance of a point from the cubic; moves every parameter to the place nearest to its point. */
function strayed(): f64 {
  const x0 = unchecked(tried[0]);
  const y0 = unchecked(tried[1]);
  const x1 = unchecked(tried[2]);
  const y1 = unchecked(tried[3]);
  const x2 = unchecked(tried[4]);
  const y2 = unchecked(tried[5]);
  const x3 = unchecked(tried[6]);
  const y3 = unchecked(tried[7]);
  let most: f64 = 0;
  for (let k = 0; k < pointT.n; k++) {
    const px = unchecked(pointX.a[k]);
    const py = unchecked(pointY.a[k]);
    let t = unchecked(pointT.a[k]);
    for (let step = 0; step < 2; step++) {
      const dx = at(x0, x1, x2, x3, t) - px;
      const dy = at(y0, y1, y2, y3, t) - py;
      const ux = slopeAt(x0, x1, x2, x3, t);
      const uy = slopeAt(y0, y1, y2, y3, t);
      const down = ux * ux + uy * uy + dx * bendAt(x0, x1, x2, x3, t) + dy * bendAt(y0, y1, y2, y3, t);
      if (down <= 0) break;
      t = min(max(t - (dx * ux + dy * uy) / down, 0), 1);
    }
    unchecked((pointT.a[k] = t));
    const dx = at(x0, x1, x2, x3, t) - px;
    const dy = at(y0, y1, y2, y3, t) - py;
    most = max(most, dx * dx + dy * dy);
  }
  return Math.sqrt(most);
}
