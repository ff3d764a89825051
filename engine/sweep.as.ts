import { at, blossom, slopeAt } from './cubic.as';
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
  // Where two stretches meet nearly smoothly they share one direction, and no corner is needed.
  corners.fill(count + 1, 0);
  for (let i = closed ? 0 : 1; i < count; i++) {
    const before = (i > 0 ? i - 1 : count - 1) * 4 + 2;
    const after = i * 4;
    const turn = d[before] * d[after + 1] - d[before + 1] * d[after];
    const ahead = d[before] * d[after] + d[before + 1] * d[after + 1];
    if (ahead > 0 && abs(turn) * reach <= accuracy) {
      const x = d[before] + d[after];
      const y = d[before + 1] + d[after + 1];
      const length = Math.sqrt(x * x + y * y);
      unchecked((d[before] = x / length));
      unchecked((d[before + 1] = y / length));
      unchecked((d[after] = x / length));
      unchecked((d[after + 1] = y / length));
      continue;
    }
    unchecked((corners.a[i] = 1));
    if (i == 0) unchecked((corners.a[count] = 1));
    addJoin(p[i * 8], p[i * 8 + 1], d[before], d[before + 1], d[after], d[after + 1], joinKind);
  }
  for (let i = 0; i < count; i++) {
    const o = i * 8;
    const k = i * 4;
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
  cornerBefore: bool,
  cornerAfter: bool,
  depth: i32,
): void {
  const lx0 = x0 - ay * reach;
  const ly0 = y0 + ax * reach;
  const lx3 = x3 - by * reach;
  const ly3 = y3 + bx * reach;
  const rx0 = x0 + ay * reach;
  const ry0 = y0 - ax * reach;
  const rx3 = x3 + by * reach;
  const ry3 = y3 - bx * reach;
  const line = x1 == x0 && y1 == y0 && x2 == x3 && y2 == y3;
  let fits = line;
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
    fits = fitSide(x0, y0, x1, y1, x2, y2, x3, y3, ax, ay, bx, by, reach, depth >= 5);
    leftAX = sideAX;
    leftAY = sideAY;
    leftBX = sideBX;
    leftBY = sideBY;
    if (fits || last) {
      fits = fitSide(x0, y0, x1, y1, x2, y2, x3, y3, ax, ay, bx, by, -reach, depth >= 5) && fits;
      rightAX = sideAX;
      rightAY = sideAY;
      rightBX = sideBX;
      rightBY = sideBY;
    }
  }
  if (!fits && depth < MOST_HALVINGS) {
    const mx = at(x0, x1, x2, x3, 0.5);
    const my = at(y0, y1, y2, y3, 0.5);
    const px = blossom(x0, x1, x2, x3, 0, 0, 0.5);
    const py = blossom(y0, y1, y2, y3, 0, 0, 0.5);
    const qx = blossom(x0, x1, x2, x3, 0, 0.5, 0.5);
    const qy = blossom(y0, y1, y2, y3, 0, 0.5, 0.5);
    const rx = blossom(x0, x1, x2, x3, 0.5, 0.5, 1);
    const ry = blossom(y0, y1, y2, y3, 0.5, 0.5, 1);
    const sx = blossom(x0, x1, x2, x3, 0.5, 1, 1);
    const sy = blossom(y0, y1, y2, y3, 0.5, 1, 1);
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
    sweepCubic(x0, y0, px, py, qx, qy, mx, my, ax, ay, cx, cy, cornerBefore, cusp, depth + 1);
    sweepCubic(mx, my, rx, ry, sx, sy, x3, y3, ex, ey, bx, by, cusp, cornerAfter, depth + 1);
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
  distance: f64,
  coarse: bool,
): bool {
  const px = x0 - ay * distance;
  const py = y0 + ax * distance;
  const qx = x3 - by * distance;
  const qy = y3 + bx * distance;
  sideAX = px;
  sideAY = py;
  sideBX = qx;
  sideBY = qy;
  const chordX = x3 - x0;
  const chordY = y3 - y0;
  if ((qx - px) * chordX + (qy - py) * chordY <= 0) return true;
  const turn = ax * by - ay * bx;
  let a: f64 = 0;
  let b: f64 = 0;
  if (abs(turn) > 1e-3) {
    setOffset(x0, y0, x1, y1, x2, y2, x3, y3, 0.5, distance);
    const vx = (8 * offsetX - 4 * px - 4 * qx) / 3;
    const vy = (8 * offsetY - 4 * py - 4 * qy) / 3;
    a = (vx * by - vy * bx) / turn;
    b = (vx * ay - vy * ax) / turn;
  } else {
    const share = Math.sqrt(
      ((qx - px) * (qx - px) + (qy - py) * (qy - py)) / (chordX * chordX + chordY * chordY),
    );
    a = share * Math.sqrt((x1 - x0) * (x1 - x0) + (y1 - y0) * (y1 - y0));
    b = share * Math.sqrt((x3 - x2) * (x3 - x2) + (y3 - y2) * (y3 - y2));
  }
  if (a < 0 || b < 0) return coarse && turn * distance > 0;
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
