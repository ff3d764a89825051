import { at, blossom } from './cubic.as';
import { addAcross, addTip, band, endBand, startBand, startPart } from './band.as';
import { Floats, Ints } from './growable.as';
import { addCorner, noteStraight, startCorners } from './corners.as';
import { accuracy, addCap, addTurn, coversCorner, reach } from './pen.as';
import { FILLED, addLine, addSegment, addShape, segLine, segShape } from './segments.as';
import {
  fitSide,
  followCubic,
  followPath,
  sideAX,
  sideAY,
  sideBX,
  sideBY,
  sideRunsBack,
  splitAt,
  turnsLittle,
} from './sides.as';

/**
 * Computes the band that a pen of a given width leaves along a path. Each stretch of the path, each corner
 * and each end is a small shape, and the band is their union. So it doesn't matter how the sides of a tight
 * bend cross each other.
 */

/** The directions in which each cubic of the path starts and ends. */
const directions = new Floats(256);
/** The same, but shared by two cubics that meet almost smoothly. The band's ends are perpendicular to it. */
const facings = new Floats(256);
/** Whether there is a corner before each cubic, and after the last one. */
const corners = new Ints(64);

let dirX: f64 = 0;
let dirY: f64 = 0;

/** Sets the direction from a point to the first of the others that is somewhere else. */
function aim(x0: f64, y0: f64, x1: f64, y1: f64, x2: f64, y2: f64, x3: f64, y3: f64): bool {
  const far = abs(x3 - x0) + abs(y3 - y0) + abs(x2 - x0) + abs(y2 - y0) + abs(x1 - x0) + abs(y1 - y0);
  dirX = x1 - x0;
  dirY = y1 - y0;
  if (abs(dirX) + abs(dirY) <= far * 1e-7) {
    dirX = x2 - x0;
    dirY = y2 - y0;
    if (abs(dirX) + abs(dirY) <= far * 1e-7) {
      dirX = x3 - x0;
      dirY = y3 - y0;
    }
  }
  const length = Math.sqrt(dirX * dirX + dirY * dirY);
  if (length == 0) return false;
  dirX /= length;
  dirY /= length;
  return true;
}

/** Adds the band along `count` cubics, eight numbers each. */
export function sweepPath(path: Floats, count: i32, closed: bool): void {
  const p = path.a;
  directions.resize(count * 4);
  const d = directions.a;
  for (let i = 0; i < count; i++) {
    const o = i * 8;
    const k = i * 4;
    aim(p[o], p[o + 1], p[o + 2], p[o + 3], p[o + 4], p[o + 5], p[o + 6], p[o + 7]);
    unchecked((d[k] = dirX));
    unchecked((d[k + 1] = dirY));
    aim(p[o + 6], p[o + 7], p[o + 4], p[o + 5], p[o + 2], p[o + 3], p[o], p[o + 1]);
    unchecked((d[k + 2] = -dirX));
    unchecked((d[k + 3] = -dirY));
  }
  // Where two stretches meet almost smoothly, their bands share an end, and no corner is needed.
  corners.fill(count + 1, 0);
  facings.resize(count * 4);
  const f = facings.a;
  for (let i = 0; i < count * 4; i++) unchecked((f[i] = d[i]));
  let isPaintedAround = closed;
  for (let i = closed ? 0 : 1; i < count; i++) {
    const before = (i > 0 ? i - 1 : count - 1) * 4 + 2;
    const after = i * 4;
    const turn = d[before] * d[after + 1] - d[before + 1] * d[after];
    const ahead = d[before] * d[after] + d[before + 1] * d[after + 1];
    if (ahead > 0 && abs(turn) < 0.1 && turn * turn * reach <= accuracy * 8) {
      const x = d[before] + d[after];
      const y = d[before + 1] + d[after + 1];
      const length = Math.sqrt(x * x + y * y);
      unchecked((f[before] = x / length));
      unchecked((f[before + 1] = y / length));
      unchecked((f[after] = x / length));
      unchecked((f[after + 1] = y / length));
      continue;
    }
    isPaintedAround = isPaintedAround && coversCorner(ahead);
    unchecked((corners.a[i] = 1));
    if (i == 0) unchecked((corners.a[count] = 1));
  }
  startBand();
  startCorners(count);
  followPath(isPaintedAround);
  for (let i = 0; i < count; i++) {
    const o = i * 8;
    const k = i * 4;
    const first = segShape.n;
    const dx = p[o + 6] - p[o];
    const dy = p[o + 7] - p[o + 1];
    sweepCubic(
      p[o],
      p[o + 1],
      p[o + 2],
      p[o + 3],
      p[o + 4],
      p[o + 5],
      p[o + 6],
      p[o + 7],
      d[k],
      d[k + 1],
      d[k + 2],
      d[k + 3],
      f[k],
      f[k + 1],
      f[k + 2],
      f[k + 3],
      unchecked(corners.a[i]) != 0,
      unchecked(corners.a[i + 1]) != 0,
      0,
    );
    if (segShape.n == first + 2 && unchecked(segLine.a[first])) noteStraight(i, first, Math.sqrt(dx * dx + dy * dy));
    if (i > 0 && unchecked(corners.a[i])) addCorner(i - 1, i, p[o], p[o + 1], d[k - 2], d[k - 1], d[k], d[k + 1]);
  }
  const end = count * 4 - 2;
  if (count > 0 && unchecked(corners.a[0])) addCorner(count - 1, 0, p[0], p[1], d[end], d[end + 1], d[0], d[1]);
  if (!closed && count > 0) {
    addCap(p[end * 2 + 2], p[end * 2 + 3], d[end], d[end + 1]);
    addCap(p[0], p[1], -d[0], -d[1]);
  }
  endBand();
}

const MOST_HALVINGS = 9;

/** Adds the band along a cubic that starts and ends in the given directions. */
function sweepCubic(
  x0: f64,
  y0: f64,
  x1: f64,
  y1: f64,
  x2: f64,
  y2: f64,
  x3: f64,
  y3: f64,
  ax: f64,
  ay: f64,
  bx: f64,
  by: f64,
  ux: f64,
  uy: f64,
  vx: f64,
  vy: f64,
  cornerBefore: bool,
  cornerAfter: bool,
  depth: i32,
): void {
  const lx0 = x0 - uy * reach;
  const ly0 = y0 + ux * reach;
  const lx3 = x3 - vy * reach;
  const ly3 = y3 + vx * reach;
  const rx0 = x0 + uy * reach;
  const ry0 = y0 - ux * reach;
  const rx3 = x3 + vy * reach;
  const ry3 = y3 - vx * reach;
  const line = x1 == x0 && y1 == y0 && x2 == x3 && y2 == y3;
  let fits = line;
  let t: f64 = 0.5;
  let leftAX = lx0;
  let leftAY = ly0;
  let leftBX = lx3;
  let leftBY = ly3;
  let rightAX = rx0;
  let rightAY = ry0;
  let rightBX = rx3;
  let rightBY = ry3;
  let leftRunsBack = false;
  let rightRunsBack = false;
  if (!line) followCubic(x0, y0, x1, y1, x2, y2, x3, y3, ax, ay, bx, by);
  if (!line && turnsLittle()) {
    const last = depth >= MOST_HALVINGS;
    fits = fitSide(ux, uy, vx, vy, reach, depth >= 5);
    leftAX = sideAX;
    leftAY = sideAY;
    leftBX = sideBX;
    leftBY = sideBY;
    leftRunsBack = sideRunsBack;
    if (fits || last) {
      fits = fitSide(ux, uy, vx, vy, -reach, depth >= 5) && fits;
      rightAX = sideAX;
      rightAY = sideAY;
      rightBX = sideBX;
      rightBY = sideBY;
      rightRunsBack = sideRunsBack;
    }
    t = splitAt;
  }
  if (!fits && depth < MOST_HALVINGS) {
    const mx = at(x0, x1, x2, x3, t);
    const my = at(y0, y1, y2, y3, t);
    const px = blossom(x0, x1, x2, x3, 0, 0, t);
    const py = blossom(y0, y1, y2, y3, 0, 0, t);
    const qx = blossom(x0, x1, x2, x3, 0, t, t);
    const qy = blossom(y0, y1, y2, y3, 0, t, t);
    const rx = blossom(x0, x1, x2, x3, t, t, 1);
    const ry = blossom(y0, y1, y2, y3, t, t, 1);
    const sx = blossom(x0, x1, x2, x3, t, 1, 1);
    const sy = blossom(y0, y1, y2, y3, t, 1, 1);
    if (!aim(mx, my, qx, qy, px, py, x0, y0)) return;
    let cx = -dirX;
    let cy = -dirY;
    if (!aim(mx, my, rx, ry, sx, sy, x3, y3)) return;
    const cusp = cx * dirX + cy * dirY < 0.99;
    const tx = cx;
    const ty = cy;
    if (!cusp) {
      cx = dirX;
      cy = dirY;
    }
    const ex = dirX;
    const ey = dirY;
    sweepCubic(x0, y0, px, py, qx, qy, mx, my, ax, ay, cx, cy, ux, uy, cx, cy, cornerBefore, cusp, depth + 1);
    if (cusp) addTurn(mx, my, tx, ty, ex, ey);
    sweepCubic(mx, my, rx, ry, sx, sy, x3, y3, ex, ey, bx, by, ex, ey, vx, vy, cusp, cornerAfter, depth + 1);
    return;
  }
  // A turn that remains after all halving is treated like a cusp: the pen turns in place.
  if (!fits) addTurn(x3, y3, ax, ay, bx, by);
  startPart();
  if (!fits) {
    const shape = addShape(FILLED, -1);
    addSegment(shape, rx0, ry0, rightAX, rightAY, rightBX, rightBY, rx3, ry3);
    addSide(shape, rx3, ry3, x3, y3, lx3, ly3, cornerAfter);
    addSegment(shape, lx3, ly3, leftBX, leftBY, leftAX, leftAY, lx0, ly0);
    addSide(shape, lx0, ly0, x0, y0, rx0, ry0, cornerBefore);
    return;
  }
  if (rightRunsBack && findApex(x3 - x0, y3 - y0, ux, uy, vx, vy, -reach)) {
    addSegment(band, rx3, ry3, rightBX, rightBY, rightAX, rightAY, rx0, ry0);
    addTip(x0 + apexX, y0 + apexY, rx0, ry0, rx3, ry3, false);
  } else addSegment(band, rx0, ry0, rightAX, rightAY, rightBX, rightBY, rx3, ry3);
  if (leftRunsBack && findApex(x3 - x0, y3 - y0, ux, uy, vx, vy, reach)) {
    addSegment(band, lx0, ly0, leftAX, leftAY, leftBX, leftBY, lx3, ly3);
    addTip(x0 + apexX, y0 + apexY, lx0, ly0, lx3, ly3, true);
  } else addSegment(band, lx3, ly3, leftBX, leftBY, leftAX, leftAY, lx0, ly0);
  if (cornerBefore) {
    addAcross(lx0, ly0, x0, y0);
    addAcross(x0, y0, rx0, ry0);
  } else addAcross(lx0, ly0, rx0, ry0);
  if (cornerAfter) {
    addAcross(rx3, ry3, x3, y3);
    addAcross(x3, y3, lx3, ly3);
  } else addAcross(rx3, ry3, lx3, ly3);
}

let apexX: f64 = 0;
let apexY: f64 = 0;

/**
 * Finds the intersection of the perpendiculars at both ends of a part, relative to its start. Returns false
 * if it isn't between the path and its side at this distance. In that case, the side doesn't cross the
 * perpendiculars.
 */
function findApex(dx: f64, dy: f64, ux: f64, uy: f64, vx: f64, vy: f64, distance: f64): bool {
  const turn = ux * vy - uy * vx;
  if (abs(turn) < 1e-6) return false;
  const first = (dx * vx + dy * vy) / turn;
  const last = (dx * ux + dy * uy) / turn;
  apexX = -uy * first;
  apexY = ux * first;
  return isBetween(first / distance) && isBetween(last / distance);
}

function isBetween(share: f64): bool {
  return share > 0 && share < 1;
}

/** Adds the line across the band. At a corner, it passes through the path, where the corner shape starts. */
function addSide(shape: i32, ax: f64, ay: f64, x: f64, y: f64, bx: f64, by: f64, corner: bool): void {
  if (!corner) {
    addLine(shape, ax, ay, bx, by);
    return;
  }
  addLine(shape, ax, ay, x, y);
  addLine(shape, x, y, bx, by);
}
