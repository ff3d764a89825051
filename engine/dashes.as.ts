import { blossom, slopeAt } from './cubic.as';
import { Floats } from './growable.as';
import { paramCount, param } from './input.as';
import { sweepDot } from './pen.as';
import { sweepPath } from './sweep.as';

/** Splits a path into its dashes and passes them to the pen. */

/** The index of the first parameter that is a dash length. */
const FIRST_DASH = 6;
/** The maximum number of dashes in a path. More would take too long. */
const MOST_DASHES: f64 = 5000;
/** Patterns that repeat within less than this share of the width, or within this length, look solid. */
const FINEST_SHARE: f64 = 0.005;
const FINEST: f64 = 0.05;

const SMALLEST_GAP: f64 = 0.01;

const SLICES = 16;
/** The distance along a cubic at which each of its slices starts. */
const reached = new StaticArray<f64>(SLICES + 1);

function speed(p: StaticArray<f64>, o: i32, t: f64): f64 {
  const dx = slopeAt(p[o], p[o + 2], p[o + 4], p[o + 6], t);
  const dy = slopeAt(p[o + 1], p[o + 3], p[o + 5], p[o + 7], t);
  return Math.sqrt(dx * dx + dy * dy);
}

/** Returns the length of a part of a cubic, measured at three places. */
function sliceLength(p: StaticArray<f64>, o: i32, a: f64, b: f64): f64 {
  const middle = (a + b) / 2;
  const away = ((b - a) / 2) * 0.7745966692414834;
  return (
    ((b - a) * (5 * speed(p, o, middle - away) + 8 * speed(p, o, middle) + 5 * speed(p, o, middle + away))) /
    18
  );
}

function measureCubic(p: StaticArray<f64>, o: i32): f64 {
  unchecked((reached[0] = 0));
  for (let k = 0; k < SLICES; k++) {
    unchecked(
      (reached[k + 1] = reached[k] + sliceLength(p, o, (k as f64) / SLICES, ((k + 1) as f64) / SLICES)),
    );
  }
  return unchecked(reached[SLICES]);
}

/** Returns the parameter at a distance along the last measured cubic. */
function parameterAt(p: StaticArray<f64>, o: i32, distance: f64): f64 {
  let k: i32 = 0;
  while (k < SLICES - 1 && unchecked(reached[k + 1]) < distance) k++;
  const start = (k as f64) / SLICES;
  const end = ((k + 1) as f64) / SLICES;
  const rest = distance - unchecked(reached[k]);
  const whole = unchecked(reached[k + 1]) - unchecked(reached[k]);
  let t = whole > 0 ? start + (rest / whole) * (end - start) : start;
  for (let step = 0; step < 4; step++) {
    const v = speed(p, o, t);
    if (v <= 0) break;
    t = min(max(t - (sliceLength(p, o, start, t) - rest) / v, start), end);
  }
  return t;
}

/** Whether the parameters contain a pattern with visible gaps. */
function hasGaps(): bool {
  const isOdd = ((paramCount - FIRST_DASH) & 1) != 0;
  let found = false;
  for (let i = FIRST_DASH; i < paramCount; i++) {
    const length = param(i, 0);
    if (!(length >= 0)) return false;
    // In an odd pattern, every length is a gap in every second round.
    if (length > SMALLEST_GAP && (isOdd || ((i - FIRST_DASH) & 1) != 0)) found = true;
  }
  return found;
}

const dash = new Floats(256);
/** The first dash of a closed path. The last one may continue in it. */
const opening = new Floats(256);

/** Passes a path to the pen, as a whole or dash by dash. */
export function drawPath(path: Floats, count: i32, closed: bool, width: f64): void {
  if (count == 0) return;
  let total: f64 = 0;
  let cycle: f64 = 0;
  const gaps = hasGaps();
  if (gaps) {
    for (let i = 0; i < count; i++) total += measureCubic(path.a, i * 8);
    for (let i = FIRST_DASH; i < paramCount; i++) cycle += param(i, 0);
  }
  const patterns = paramCount - FIRST_DASH;
  const tooFine = cycle < max(FINEST, width * FINEST_SHARE) || (total / cycle) * patterns > MOST_DASHES;
  if (!gaps || tooFine) {
    sweepPath(path, count, closed);
    return;
  }
  // An odd pattern repeats only after two rounds.
  const round = patterns & 1 ? cycle * 2 : cycle;
  let into = param(5, 0) % round;
  if (into < 0) into += round;
  let place: i32 = 0;
  let on = true;
  // A dash without length is a dot, exactly where it starts.
  while (into > 0 && into >= param(FIRST_DASH + place, 0)) {
    into -= param(FIRST_DASH + place, 0);
    place = place + 1 < patterns ? place + 1 : 0;
    on = !on;
  }
  let left = param(FIRST_DASH + place, 0) - into;
  const startsOn = on;
  let isOpening = closed && on;
  dash.n = 0;
  opening.n = 0;
  const p = path.a;
  for (let i = 0; i < count; i++) {
    const o = i * 8;
    const length = measureCubic(p, o);
    let done: f64 = 0;
    let from: f64 = 0;
    while (done + left < length) {
      done += left;
      const to = parameterAt(p, o, done);
      if (on) {
        addPart(p, o, from, to);
        if (isOpening) {
          for (let k = 0; k < dash.n; k++) opening.push(unchecked(dash.a[k]));
          isOpening = false;
        } else finishDash(p, o, to);
        dash.n = 0;
      }
      from = to;
      on = !on;
      place = place + 1 < patterns ? place + 1 : 0;
      left = param(FIRST_DASH + place, 0);
    }
    left -= length - done;
    if (on) addPart(p, o, from, 1);
  }
  if (isOpening) {
    sweepPath(path, count, true);
    return;
  }
  if (closed && startsOn) {
    if (!on) dash.n = 0;
    for (let k = 0; k < opening.n; k++) dash.push(unchecked(opening.a[k]));
    finishDash(p, 0, 0);
  } else if (on && dash.n > 0) sweepPath(dash, dash.n >> 3, false);
}

function finishDash(p: StaticArray<f64>, o: i32, t: f64): void {
  if (dash.n > 0) {
    sweepPath(dash, dash.n >> 3, false);
    return;
  }
  const near = t < 0.5 ? t + 1e-4 : t - 1e-4;
  const dx = slopeAt(p[o], p[o + 2], p[o + 4], p[o + 6], near);
  const dy = slopeAt(p[o + 1], p[o + 3], p[o + 5], p[o + 7], near);
  const length = Math.sqrt(dx * dx + dy * dy);
  const x = blossom(p[o], p[o + 2], p[o + 4], p[o + 6], t, t, t);
  const y = blossom(p[o + 1], p[o + 3], p[o + 5], p[o + 7], t, t, t);
  if (length > 0) sweepDot(x, y, dx / length, dy / length);
  else sweepDot(x, y, 1, 0);
}

/** Adds a part of a cubic to the current dash. Straight parts remain straight. */
function addPart(p: StaticArray<f64>, o: i32, a: f64, b: f64): void {
  if (b - a < 1e-9) return;
  const line = p[o] == p[o + 2] && p[o + 1] == p[o + 3] && p[o + 4] == p[o + 6] && p[o + 5] == p[o + 7];
  const first = dash.n;
  for (let k = 0; k < 8; k++) {
    const c = o + (k & 1);
    const i = k >> 1;
    dash.push(blossom(p[c], p[c + 2], p[c + 4], p[c + 6], i > 2 ? b : a, i > 1 ? b : a, i > 0 ? b : a));
  }
  if (!line) return;
  const d = dash.a;
  for (let k = 0; k < 2; k++) {
    unchecked((d[first + 2 + k] = d[first + k]));
    unchecked((d[first + 4 + k] = d[first + 6 + k]));
  }
}
