import { at, bendAt, blossom, slopeAt } from './cubic.as';
import { Floats, Ints } from './growable.as';
import { FILLED, addLine, addSegment, addShape } from './segments.as';

/**
 * The band that a pen of a given width leaves along a path. Each stretch of the path, each corner and each end
 * is a small shape of its own; the band is their union. So nothing depends on how the sides of a tight bend
 * run through each other.
 */

const MITER = 0;
const ROUND = 1;
const SQUARE = 2;

/** Half the width of the pen. */
let reach: f64 = 0;
let joinKind: i32 = 0;
let capKind: i32 = 0;
let miterLimit: f64 = 10;
let accuracy: f64 = 0.01;

export function setPen(width: f64, join: i32, cap: i32, limit: f64, tolerance: f64): void {
  reach = width / 2;
  joinKind = join;
  capKind = cap;
  miterLimit = max(limit, 1);
  accuracy = min(max(tolerance, 1e-5), 0.1) * 0.5;
}

/** The directions in which each cubic of the path begins and ends. */
const directions = new Floats(256);
/** The same, but one for both cubics where they meet nearly smoothly: the band is cut off square to these. */
const facings = new Floats(256);
/** Whether a corner stands before each cubic, and after the last one. */
const corners = new Ints(64);

let dirX: f64 = 0;
let dirY: f64 = 0;

/** Sets the direction from one point to the first of the others that lies elsewhere. */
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
  // Where two stretches meet nearly smoothly their bands share one end, and no corner is needed.
  corners.fill(count + 1, 0);
  facings.resize(count * 4);
  const f = facings.a;
  for (let i = 0; i < count * 4; i++) unchecked((f[i] = d[i]));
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
    unchecked((corners.a[i] = 1));
    if (i == 0) unchecked((corners.a[count] = 1));
  }
  findBare(path, count, closed);
  for (let i = 0; i < count; i++) {
    const o = i * 8;
    const k = i * 4;
    const before = (i > 0 ? i : count) * 4 - 2;
    if (unchecked(corners.a[i])) addJoin(p[o], p[o + 1], d[before], d[before + 1], d[k], d[k + 1], joinKind);
    isBare = unchecked(bare.a[i]) != 0;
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
  }
  if (closed || count == 0) return;
  const end = count * 8 - 2;
  const last = count * 4 - 2;
  addCap(p[0], p[1], -d[0], -d[1]);
  addCap(p[end], p[end + 1], d[last], d[last + 1]);
}

/** Whether the inner side of a tight bend may show, for each cubic of the path and for the one being swept. */
const bare = new Ints(64);
let isBare: bool = false;

const lengths = new Floats(64);
const turns = new Floats(64);

/**
 * Finds where the inner side of a bend tighter than the pen may show. Mostly the path goes on and covers it; only
 * near both ends of a short stretch it does not.
 */
function findBare(path: Floats, count: i32, closed: bool): void {
  const p = path.a;
  bare.fill(count, 0);
  lengths.resize(count + 1);
  turns.resize(count + 1);
  let start: i32 = 0;
  while (start < count) {
    let end = start;
    let length: f64 = 0;
    let turn: f64 = 0;
    do {
      const o = end * 8;
      unchecked((lengths.a[end] = length));
      unchecked((turns.a[end] = turn));
      length += Math.sqrt(
        (p[o + 6] - p[o]) * (p[o + 6] - p[o]) + (p[o + 7] - p[o + 1]) * (p[o + 7] - p[o + 1]),
      );
      turn += turnOf(p, o);
      end++;
    } while (end < count && !unchecked(corners.a[end]));
    const open = !closed || start > 0 || end < count || unchecked(corners.a[0]) != 0;
    for (let i = start; i < end && open; i++) {
      const before = unchecked(lengths.a[i]) < reach * 4 && abs(unchecked(turns.a[i])) < 3.5;
      const after =
        length - unchecked(i + 1 < end ? lengths.a[i + 1] : length) < reach * 4 &&
        abs(turn - unchecked(i + 1 < end ? turns.a[i + 1] : turn)) < 3.5;
      if (before || after) unchecked((bare.a[i] = 1));
    }
    start = end;
  }
}

/** By how much a cubic turns in all, to the left or to the right. */
function turnOf(p: Float64Array, o: i32): f64 {
  let sum: f64 = 0;
  let dx: f64 = 0;
  let dy: f64 = 0;
  for (let k = 0; k < 6; k += 2) {
    const nx = p[o + k + 2] - p[o + k];
    const ny = p[o + k + 3] - p[o + k + 1];
    if (nx == 0 && ny == 0) continue;
    if (dx != 0 || dy != 0) sum += Math.atan2(dx * ny - dy * nx, dx * nx + dy * ny);
    dx = nx;
    dy = ny;
  }
  return sum;
}

/** Adds what a pen leaves that is set down without being moved: nothing but its two caps. */
export function sweepDot(x: f64, y: f64, alongX: f64, alongY: f64): void {
  addCap(x, y, alongX, alongY);
  addCap(x, y, -alongX, -alongY);
}

/** Adds the cap of an end at which the path looks in the given direction. */
function addCap(x: f64, y: f64, dx: f64, dy: f64): void {
  if (capKind != ROUND && capKind != SQUARE) return;
  const shape = addShape(FILLED, -1);
  const nx = -dy * reach;
  const ny = dx * reach;
  if (capKind == SQUARE) {
    const ex = dx * reach;
    const ey = dy * reach;
    addLine(shape, x - nx, y - ny, x - nx + ex, y - ny + ey);
    addLine(shape, x - nx + ex, y - ny + ey, x + nx + ex, y + ny + ey);
    addLine(shape, x + nx + ex, y + ny + ey, x + nx, y + ny);
  } else {
    addArc(shape, x, y, -nx, -ny, dx * reach, dy * reach);
    addArc(shape, x, y, dx * reach, dy * reach, nx, ny);
  }
  addLine(shape, x + nx, y + ny, x - nx, y - ny);
}

/** Adds an arc of at most a right angle around (x, y), between two points given from there. */
function addArc(shape: i32, x: f64, y: f64, ax: f64, ay: f64, bx: f64, by: f64): void {
  const radius = reach * reach;
  const cosine = min(max((ax * bx + ay * by) / radius, -1), 1);
  const side: f64 = ax * by - ay * bx < 0 ? -1 : 1;
  // Four thirds of the tangent of a quarter of the angle, from its cosine.
  const half = Math.sqrt((1 + cosine) / 2);
  const k = (side * 4 * Math.sqrt(max((1 - half) / (1 + half), 0))) / 3;
  addSegment(
    shape,
    x + ax,
    y + ay,
    x + ax - k * ay,
    y + ay + k * ax,
    x + bx + k * by,
    y + by - k * bx,
    x + bx,
    y + by,
  );
}

/** Fills the gap on the outer side of a corner. */
function addJoin(x: f64, y: f64, ax: f64, ay: f64, bx: f64, by: f64, kind: i32): void {
  const side: f64 = ax * by - ay * bx > 0 ? -reach : reach;
  const nx = -ay * side;
  const ny = ax * side;
  const mx = -by * side;
  const my = bx * side;
  const ahead = ax * bx + ay * by;
  const shape = addShape(FILLED, -1);
  addLine(shape, x, y, x + nx, y + ny);
  const tip = 2 / (1 + ahead);
  if (kind == ROUND) {
    // The middle of the arc lies between both directions; on the way back it lies straight ahead.
    let cx = nx + mx;
    let cy = ny + my;
    const length = Math.sqrt(cx * cx + cy * cy);
    if (length < reach * 1e-6) {
      cx = ax * reach;
      cy = ay * reach;
    } else {
      cx *= reach / length;
      cy *= reach / length;
    }
    if (ahead > -0.2) addArc(shape, x, y, nx, ny, mx, my);
    else {
      addArc(shape, x, y, nx, ny, cx, cy);
      addArc(shape, x, y, cx, cy, mx, my);
    }
  } else if (kind == MITER && tip <= miterLimit * miterLimit) {
    const tx = x + ((nx + mx) * tip) / 2;
    const ty = y + ((ny + my) * tip) / 2;
    addLine(shape, x + nx, y + ny, tx, ty);
    addLine(shape, tx, ty, x + mx, y + my);
  } else addLine(shape, x + nx, y + ny, x + mx, y + my);
  addLine(shape, x + mx, y + my, x, y);
}

const MOST_HALVINGS = 9;

/** One side of the band: its handles, once `fitSide` has found them. */
let sideAX: f64 = 0;
let sideAY: f64 = 0;
let sideBX: f64 = 0;
let sideBY: f64 = 0;

/** Adds the band along one cubic that begins and ends in the given directions. */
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
  splitAt = 0.5;
  let leftAX = lx0;
  let leftAY = ly0;
  let leftBX = lx3;
  let leftBY = ly3;
  let rightAX = rx0;
  let rightAY = ry0;
  let rightBX = rx3;
  let rightBY = ry3;
  if (!line && turnsLittle(x0, y0, x1, y1, x2, y2, x3, y3, ax, ay, bx, by)) {
    const last = depth >= MOST_HALVINGS;
    fits = fitSide(x0, y0, x1, y1, x2, y2, x3, y3, ax, ay, bx, by, ux, uy, vx, vy, reach, depth >= 5);
    leftAX = sideAX;
    leftAY = sideAY;
    leftBX = sideBX;
    leftBY = sideBY;
    if (fits || last) {
      fits =
        fitSide(x0, y0, x1, y1, x2, y2, x3, y3, ax, ay, bx, by, ux, uy, vx, vy, -reach, depth >= 5) && fits;
      rightAX = sideAX;
      rightAY = sideAY;
      rightBX = sideBX;
      rightBY = sideBY;
    }
  }
  if (!fits && depth < MOST_HALVINGS) {
    const t = splitAt;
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
    if (cusp) addJoin(mx, my, cx, cy, dirX, dirY, ROUND);
    else {
      cx = dirX;
      cy = dirY;
    }
    const ex = dirX;
    const ey = dirY;
    sweepCubic(x0, y0, px, py, qx, qy, mx, my, ax, ay, cx, cy, ux, uy, cx, cy, cornerBefore, cusp, depth + 1);
    sweepCubic(mx, my, rx, ry, sx, sy, x3, y3, ex, ey, bx, by, ex, ey, vx, vy, cusp, cornerAfter, depth + 1);
    return;
  }
  // A turn that no halving took apart is as good as a cusp: the pen goes round it.
  if (!fits) addJoin(x3, y3, ax, ay, bx, by, ROUND);
  const shape = addShape(FILLED, -1);
  addSegment(shape, rx0, ry0, rightAX, rightAY, rightBX, rightBY, rx3, ry3);
  addSide(shape, rx3, ry3, x3, y3, lx3, ly3, cornerAfter);
  addSegment(shape, lx3, ly3, leftBX, leftBY, leftAX, leftAY, lx0, ly0);
  addSide(shape, lx0, ly0, x0, y0, rx0, ry0, cornerBefore);
}

/** Adds the line across the band; at a corner it stops at the path, where the corner's own shape begins. */
function addSide(shape: i32, ax: f64, ay: f64, x: f64, y: f64, bx: f64, by: f64, corner: bool): void {
  if (!corner) {
    addLine(shape, ax, ay, bx, by);
    return;
  }
  addLine(shape, ax, ay, x, y);
  addLine(shape, x, y, bx, by);
}

/** Whether a cubic bends by little more than a right angle in all, counting both ways. */
function turnsLittle(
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
): bool {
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
 * Finds the handles of the curve at a distance from a cubic, so that it passes the middle at the right place.
 * False when it strays elsewhere. A side that runs backwards lies inside the band of its neighbours; with
 * `coarse` it becomes a straight line.
 */
function fitSide(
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
  distance: f64,
  coarse: bool,
): bool {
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
  if (back && !isBare) return true;
  const turn = ax * by - ay * bx;
  let a: f64 = 0;
  let b: f64 = 0;
  if (abs(turn) > 1e-3) {
    setOffset(x0, y0, x1, y1, x2, y2, x3, y3, 0.5, distance);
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
    if (isBare) splitAt = findTurn(x0, y0, x1, y1, x2, y2, x3, y3, distance);
    return false;
  }
  if (back && !meetsInOne(x0, y0, x1, y1, x2, y2, x3, y3, ax, ay, bx, by)) return false;
  const cx = px + a * ax;
  const cy = py + a * ay;
  const dx = qx - b * bx;
  const dy = qy - b * by;
  for (let k = 1; k <= 3; k++) {
    const t = 0.25 * k;
    setOffset(x0, y0, x1, y1, x2, y2, x3, y3, t, distance);
    const gapX = at(px, cx, dx, qx, t) - offsetX;
    const gapY = at(py, cy, dy, qy, t) - offsetY;
    if (abs(gapX * normalX + gapY * normalY) > accuracy) return false;
    // Along the curve more is allowed, since there only the parameter differs.
    if (abs(gapX * normalY - gapY * normalX) > reach + 100 * accuracy) return false;
  }
  sideAX = cx;
  sideAY = cy;
  sideBX = dx;
  sideBY = dy;
  return true;
}

/** Where to take a cubic apart of which one side didn't fit. */
let splitAt: f64 = 0.5;

/** The place where one side of the band turns back, since the cubic bends more tightly than the pen; else its middle. */
function findTurn(
  x0: f64,
  y0: f64,
  x1: f64,
  y1: f64,
  x2: f64,
  y2: f64,
  x3: f64,
  y3: f64,
  distance: f64,
): f64 {
  let low: f64 = 0;
  let high: f64 = 1;
  let first = false;
  for (let step = -2; step < 30; step++) {
    const t: f64 = step == -2 ? 0 : step == -1 ? 1 : (low + high) * 0.5;
    const dx = slopeAt(x0, x1, x2, x3, t);
    const dy = slopeAt(y0, y1, y2, y3, t);
    const speed = Math.sqrt(dx * dx + dy * dy);
    const bend = dx * bendAt(y0, y1, y2, y3, t) - dy * bendAt(x0, x1, x2, x3, t);
    const ahead = speed * speed * speed > distance * bend;
    if (step == -2) first = ahead;
    else if (step == -1) {
      if (ahead == first) return 0.5;
    } else if (ahead == first) low = t;
    else high = t;
  }
  return low < 0.01 || high > 0.99 ? 0.5 : low;
}

/** Whether the pen's middle line stays in one point where it turns back, as far as can be seen. */
function meetsInOne(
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
): bool {
  const turn = ax * by - ay * bx;
  if (abs(turn) < 1e-6) return true;
  // The crossing of the lines across the path at both ends.
  const u = x0 * ax + y0 * ay;
  const v = x3 * bx + y3 * by;
  const x = (u * by - v * ay) / turn;
  const y = (v * ax - u * bx) / turn;
  setOffset(x0, y0, x1, y1, x2, y2, x3, y3, 0.5, 0);
  return abs((x - offsetX) * normalY - (y - offsetY) * normalX) <= max(accuracy * 4, reach * 0.001);
}

let offsetX: f64 = 0;
let offsetY: f64 = 0;
let normalX: f64 = 0;
let normalY: f64 = 0;

/** Sets the point at a distance from a cubic, and the direction in which it lies. */
function setOffset(
  x0: f64,
  y0: f64,
  x1: f64,
  y1: f64,
  x2: f64,
  y2: f64,
  x3: f64,
  y3: f64,
  t: f64,
  distance: f64,
): void {
  const dx = slopeAt(x0, x1, x2, x3, t);
  const dy = slopeAt(y0, y1, y2, y3, t);
  const length = Math.sqrt(dx * dx + dy * dy);
  normalX = length > 0 ? -dy / length : 0;
  normalY = length > 0 ? dx / length : 0;
  offsetX = at(x0, x1, x2, x3, t) + normalX * distance;
  offsetY = at(y0, y1, y2, y3, t) + normalY * distance;
}
