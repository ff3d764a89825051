import { at, bendAt, slopeAt } from './cubic.as';
import { accuracy, reach } from './pen.as';

/** Computes the curves on both sides of a stroke. */

/** The handles of the last side that `fitSide` has computed. */
export let sideAX: f64 = 0;
export let sideAY: f64 = 0;
export let sideBX: f64 = 0;
export let sideBY: f64 = 0;
/** Whether that side runs in the opposite direction to the cubic. */
export let sideRunsBack: bool = false;
/** Where to split the cubic if the side didn't fit. */
export let splitAt: f64 = 0.5;

let paintsWithinReach: bool = false;

/**
 * Sets whether everything within reach of the next path is painted anyway, as around a closed path with
 * mitered or round corners. Then the exact sides of its tight bends are invisible.
 */
export function followPath(isPaintedAround: bool): void {
  paintsWithinReach = isPaintedAround;
}

/** The cubic that the sides follow, and its directions at both ends. */
let x0: f64 = 0;
let y0: f64 = 0;
let x1: f64 = 0;
let y1: f64 = 0;
let x2: f64 = 0;
let y2: f64 = 0;
let x3: f64 = 0;
let y3: f64 = 0;
let ax: f64 = 0;
let ay: f64 = 0;
let bx: f64 = 0;
let by: f64 = 0;

/** Sets the cubic, with the unit directions in which it starts and ends. */
export function followCubic(
  fromX: f64,
  fromY: f64,
  outX: f64,
  outY: f64,
  inX: f64,
  inY: f64,
  toX: f64,
  toY: f64,
  leavingX: f64,
  leavingY: f64,
  arrivingX: f64,
  arrivingY: f64,
): void {
  x0 = fromX;
  y0 = fromY;
  x1 = outX;
  y1 = outY;
  x2 = inX;
  y2 = inY;
  x3 = toX;
  y3 = toY;
  ax = leavingX;
  ay = leavingY;
  bx = arrivingX;
  by = arrivingY;
}

/** Whether the cubic turns by little more than a right angle in total, counting both directions. */
export function turnsLittle(): bool {
  const mx = x2 - x1;
  const my = y2 - y1;
  const m = Math.sqrt(mx * mx + my * my);
  const far = abs(x3 - x0) + abs(y3 - y0);
  if (m <= far * 1e-9) return ax * bx + ay * by > -0.05;
  const first = (ax * mx + ay * my) / m;
  const second = (bx * mx + by * my) / m;
  return (
    first > 0.1 &&
    second > 0.1 &&
    first * second - Math.sqrt((1 - min(first * first, 1)) * (1 - min(second * second, 1))) > -0.05
  );
}

/**
 * Finds the handles of the curve at a distance from the cubic, so that its middle is at the right place. It
 * starts and ends perpendicular to the directions u and v. Where the cubic bends more tightly than the
 * distance, the curve runs backward. Returns false if it deviates elsewhere. With `coarse`, a side that runs
 * both ways becomes a straight line.
 */
export function fitSide(ux: f64, uy: f64, vx: f64, vy: f64, distance: f64, coarse: bool): bool {
  splitAt = 0.5;
  const px = x0 - uy * distance;
  const py = y0 + ux * distance;
  const qx = x3 - vy * distance;
  const qy = y3 + vx * distance;
  sideAX = px;
  sideAY = py;
  sideBX = qx;
  sideBY = qy;
  const chordX = x3 - x0;
  const chordY = y3 - y0;
  const back = (qx - px) * chordX + (qy - py) * chordY <= 0;
  sideRunsBack = back;
  const turn = ax * by - ay * bx;
  let a: f64 = 0;
  let b: f64 = 0;
  if (abs(turn) > 1e-3) {
    setOffset(0.5, distance);
    const dx = (8 * offsetX - 4 * px - 4 * qx) / 3;
    const dy = (8 * offsetY - 4 * py - 4 * qy) / 3;
    a = (dx * by - dy * bx) / turn;
    b = (dx * ay - dy * ax) / turn;
  } else {
    const size = Math.sqrt(
      ((qx - px) * (qx - px) + (qy - py) * (qy - py)) / (chordX * chordX + chordY * chordY),
    );
    const share = back ? -size : size;
    a = share * Math.sqrt((x1 - x0) * (x1 - x0) + (y1 - y0) * (y1 - y0));
    b = share * Math.sqrt((x3 - x2) * (x3 - x2) + (y3 - y2) * (y3 - y2));
  }
  if (back ? max(a, b) > accuracy : min(a, b) < -accuracy) {
    if (coarse && turn * distance > 0) return true;
    splitAt = findTurn(distance);
    return false;
  }
  if (back && !meetsInOne()) return false;
  // A slight movement in the other direction at one end is invisible, but would make the side turn back
  // twice.
  a = back ? min(a, 0) : max(a, 0);
  b = back ? min(b, 0) : max(b, 0);
  const cx = px + a * ax;
  const cy = py + a * ay;
  const dx = qx - b * bx;
  const dy = qy - b * by;
  for (let k = 1; k <= 3; k++) {
    const t = 0.25 * k;
    setOffset(t, distance);
    const gapX = at(px, cx, dx, qx, t) - offsetX;
    const gapY = at(py, cy, dy, qy, t) - offsetY;
    if (abs(gapX * normalX + gapY * normalY) > accuracy) return false;
    // The limit along the curve is higher, since only the parameter differs there.
    if (abs(gapX * normalY - gapY * normalX) > reach + 100 * accuracy) return false;
  }
  sideAX = cx;
  sideAY = cy;
  sideBX = dx;
  sideBY = dy;
  return true;
}

/** Returns where a side turns back because the cubic bends more tightly than the pen, or else the middle. */
function findTurn(distance: f64): f64 {
  const first = runsAhead(0, distance);
  if (runsAhead(1, distance) == first) return 0.5;
  let low: f64 = 0;
  let high: f64 = 1;
  for (let step = 0; step < 30; step++) {
    const t = (low + high) * 0.5;
    if (runsAhead(t, distance) == first) low = t;
    else high = t;
  }
  return low < 0.01 || high > 0.99 ? 0.5 : low;
}

/** Whether the curve at a distance from the cubic runs in the same direction. */
function runsAhead(t: f64, distance: f64): bool {
  const dx = slopeAt(x0, x1, x2, x3, t);
  const dy = slopeAt(y0, y1, y2, y3, t);
  const speed = Math.sqrt(dx * dx + dy * dy);
  return speed * speed * speed > distance * (dx * bendAt(y0, y1, y2, y3, t) - dy * bendAt(x0, x1, x2, x3, t));
}

/**
 * Whether the perpendiculars of the cubic, which bends more tightly than the pen, meet in what looks like a
 * single point. If so, the straight ends of the band form its border there.
 */
function meetsInOne(): bool {
  const turn = ax * by - ay * bx;
  if (abs(turn) < 1e-6) return true;
  // The intersection of the perpendiculars at both ends.
  const u = x0 * ax + y0 * ay;
  const v = x3 * bx + y3 * by;
  const x = (u * by - v * ay) / turn;
  const y = (v * ax - u * bx) / turn;
  setOffset(0.5, 0);
  const dx = x - offsetX;
  const dy = y - offsetY;
  const seen = max(accuracy * 4, reach * 0.001);
  const unseen = paintsWithinReach ? 0.1 * (reach - Math.sqrt(dx * dx + dy * dy)) : 0;
  return abs(dx * normalY - dy * normalX) <= max(seen, unseen);
}

let offsetX: f64 = 0;
let offsetY: f64 = 0;
let normalX: f64 = 0;
let normalY: f64 = 0;

/** Sets the point at a distance from the cubic, and the direction in which it lies. */
function setOffset(t: f64, distance: f64): void {
  const dx = slopeAt(x0, x1, x2, x3, t);
  const dy = slopeAt(y0, y1, y2, y3, t);
  const length = Math.sqrt(dx * dx + dy * dy);
  normalX = length > 0 ? -dy / length : 0;
  normalY = length > 0 ? dx / length : 0;
  offsetX = at(x0, x1, x2, x3, t) + normalX * distance;
  offsetY = at(y0, y1, y2, y3, t) + normalY * distance;
}
