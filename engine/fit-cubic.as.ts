import { at } from './cubic.as';
import { Floats } from './growable.as';

/** Fits one cubic to several successive ones, by least squares and with the directions of their ends. */

/** The segments of a subpath, eight coordinates each. */
export const old = new Floats(1024);
/** Their approximate lengths. */
export const oldLengths = new Floats(128);
/** The cubic that `fit` has found. */
export const tried = new StaticArray<f64>(8);

/**
 * The number of points on each old segment that are compared with the new curve, and the minimum in total.
 * With fewer, the curve could swing out between them.
 */
const SAMPLES = 2;
const FEWEST: f64 = 8;
/** The maximum number of rounds in which the curve and the points are matched. */
const MOST_ROUNDS = 12;
/** The minimum cosine of the angle between a line and the directions that it replaces. */
const STRAIGHT = 0.9998;

export let dirX: f64 = 0;
export let dirY: f64 = 0;

/** Sets `dirX` and `dirY` to the direction in which an old segment starts, or ends if `end` is set. */
export function direct(segment: i32, end: bool): void {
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

const pointX = new Floats(512);
const pointY = new Floats(512);
const pointT = new Floats(512);

let rejoins: bool = false;

/** Sets whether `fit` should expect parts of a single curve that was split. */
export function setRejoining(yes: bool): void {
  rejoins = yes;
}

/**
 * Fits one cubic to `count` segments from i on, with their end directions. Returns false if it exceeds the
 * tolerance. `isThorough` improves the result further even if it is within the tolerance.
 */
export function fit(i: i32, count: i32, tolerance: f64, isThorough: bool): bool {
  const p = old.a;
  const x0 = p[i * 8];
  const y0 = p[i * 8 + 1];
  const x3 = p[(i + count) * 8 - 2];
  const y3 = p[(i + count) * 8 - 1];
  const chord = Math.sqrt((x3 - x0) * (x3 - x0) + (y3 - y0) * (y3 - y0));
  if (chord < 1e-9) return false;
  samplePoints(i, count);
  const n = pointT.n;
  direct(i, false);
  const ax = dirX;
  const ay = dirY;
  direct(i + count - 1, true);
  const bx = -dirX;
  const by = -dirY;
  // A line may only replace segments that start and end in its direction. Otherwise, a corner would appear.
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
  let before: f64 = Infinity;
  for (let round = 1; round <= MOST_ROUNDS; round++) {
    solveHandles(x0, y0, x3, y3, ax, ay, bx, by, chord);
    const off = strayed();
    const isNear = off <= tolerance;
    // Stops when a round brings hardly any improvement.
    if (isNear ? !isThorough || off > before * 0.9 : off > before * 0.95 || off > tolerance * 20) return isNear;
    // All rounds improve the result by a similar factor, which shows whether it can still succeed.
    if (!isNear && off * Math.pow(off / before, MOST_ROUNDS - round) > tolerance) return false;
    before = off;
  }
  return before <= tolerance;
}

/**
 * Selects points along the old segments. The initial parameter of each one is its share of the length. For
 * parts of a single curve, it is the share of that curve's parameter range, which restores the curve.
 */
function samplePoints(i: i32, count: i32): void {
  const p = old.a;
  const lengths = oldLengths.a;
  let length: f64 = 0;
  for (let s = i; s < i + count; s++) length += unchecked(lengths[s]);
  length = max(length, 1e-12);
  const most = (SAMPLES + 1) * count + (FEWEST as i32);
  pointX.resize(most);
  pointY.resize(most);
  pointT.resize(most);
  const xs = pointX.a;
  const ys = pointY.a;
  const ts = pointT.a;
  let x = unchecked(p[i * 8]);
  let y = unchecked(p[i * 8 + 1]);
  let way: f64 = 0;
  let time: f64 = 1;
  let arriving: f64 = 0;
  let n: i32 = 0;
  for (let s = i; s < i + count; s++) {
    const o = s * 8;
    if (rejoins) {
      const leaving = handle(p, o, o + 2);
      if (arriving > 0 && leaving > 0) time *= leaving / arriving;
      arriving = handle(p, o + 4, o + 6);
    }
    // Long segments need more points. Otherwise, the new curve could swing out between them.
    const samples = max(SAMPLES, Math.ceil((FEWEST * unchecked(lengths[s])) / length) as i32);
    for (let k = 1; k <= samples; k++, n++) {
      let nx = unchecked(p[o + 6]);
      let ny = unchecked(p[o + 7]);
      if (k < samples) {
        const t = (k as f64) / samples;
        nx = at(unchecked(p[o]), unchecked(p[o + 2]), unchecked(p[o + 4]), nx, t);
        ny = at(unchecked(p[o + 1]), unchecked(p[o + 3]), unchecked(p[o + 5]), ny, t);
      }
      way += rejoins ? time / samples : Math.sqrt((nx - x) * (nx - x) + (ny - y) * (ny - y));
      x = nx;
      y = ny;
      unchecked((xs[n] = x));
      unchecked((ys[n] = y));
      unchecked((ts[n] = way));
    }
  }
  pointT.n = n;
  for (let k = 0; k < n; k++) unchecked((ts[k] /= way));
}

/** Measures the old segments. Call it after all of them were added. */
export function measureOld(): void {
  const p = old.a;
  oldLengths.resize(old.n >> 3);
  for (let i = 0, o = 0; o < old.n; i++, o += 8) {
    unchecked((oldLengths.a[i] = handle(p, o, o + 2) + handle(p, o + 2, o + 4) + handle(p, o + 4, o + 6)));
  }
}

function handle(p: StaticArray<f64>, from: i32, to: i32): f64 {
  const dx = unchecked(p[to]) - unchecked(p[from]);
  const dy = unchecked(p[to + 1]) - unchecked(p[from + 1]);
  return Math.sqrt(dx * dx + dy * dy);
}

/** Finds the handle lengths that bring the cubic closest to all points. */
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
  const xs = pointX.a;
  const ys = pointY.a;
  const ts = pointT.a;
  const n = pointT.n;
  const chordX = x3 - x0;
  const chordY = y3 - y0;
  let uu: f64 = 0;
  let uv: f64 = 0;
  let vv: f64 = 0;
  let ux: f64 = 0;
  let uy: f64 = 0;
  let vx: f64 = 0;
  let vy: f64 = 0;
  for (let k = 0; k < n; k++) {
    const t = unchecked(ts[k]);
    const s = 1 - t;
    const u = 3 * s * s * t;
    const v = 3 * s * t * t;
    // Without handles the curve would run along the chord.
    const far = t * t * (3 - 2 * t);
    const dx = unchecked(xs[k]) - x0 - far * chordX;
    const dy = unchecked(ys[k]) - y0 - far * chordY;
    uu += u * u;
    uv += u * v;
    vv += v * v;
    ux += u * dx;
    uy += u * dy;
    vx += v * dx;
    vy += v * dy;
  }
  const ab = uv * (ax * bx + ay * by);
  const ra = ax * ux + ay * uy;
  const rb = bx * vx + by * vy;
  const turn = uu * vv - ab * ab;
  let a = turn > 1e-12 * uu * vv ? (ra * vv - rb * ab) / turn : 0;
  let b = turn > 1e-12 * uu * vv ? (rb * uu - ra * ab) / turn : 0;
  if (a < chord * 1e-3 || b < chord * 1e-3) {
    a = chord / 3;
    b = chord / 3;
  }
  unchecked((tried[2] = x0 + a * ax));
  unchecked((tried[3] = y0 + a * ay));
  unchecked((tried[4] = x3 + b * bx));
  unchecked((tried[5] = y3 + b * by));
}

/** Returns the largest distance of a point from the cubic, and brings the parameters closer to the points. */
function strayed(): f64 {
  // The power form takes half as long as more precise ones.
  const x0 = unchecked(tried[0]);
  const y0 = unchecked(tried[1]);
  const x1 = 3 * (unchecked(tried[2]) - x0);
  const y1 = 3 * (unchecked(tried[3]) - y0);
  const x2 = 3 * (unchecked(tried[4]) - x0) - 2 * x1;
  const y2 = 3 * (unchecked(tried[5]) - y0) - 2 * y1;
  const x3 = unchecked(tried[6]) - x0 - x1 - x2;
  const y3 = unchecked(tried[7]) - y0 - y1 - y2;
  const twiceX2 = 2 * x2;
  const twiceY2 = 2 * y2;
  const xs = pointX.a;
  const ys = pointY.a;
  const ts = pointT.a;
  const n = pointT.n;
  let most: f64 = 0;
  for (let k = 0; k < n; k++) {
    const px = unchecked(xs[k]) - x0;
    const py = unchecked(ys[k]) - y0;
    let t = unchecked(ts[k]);
    let dx = t * (x1 + t * (x2 + t * x3)) - px;
    let dy = t * (y1 + t * (y2 + t * y3)) - py;
    const bendX = 3 * t * x3;
    const bendY = 3 * t * y3;
    const ux = x1 + t * (twiceX2 + bendX);
    const uy = y1 + t * (twiceY2 + bendY);
    const down = ux * ux + uy * uy + dx * (twiceX2 + 2 * bendX) + dy * (twiceY2 + 2 * bendY);
    if (down > 0) {
      t -= (dx * ux + dy * uy) / down;
      if (t < 0) t = 0;
      else if (t > 1) t = 1;
      unchecked((ts[k] = t));
      dx = t * (x1 + t * (x2 + t * x3)) - px;
      dy = t * (y1 + t * (y2 + t * y3)) - py;
    }
    const gap = dx * dx + dy * dy;
    if (gap > most) most = gap;
  }
  return Math.sqrt(most);
}
