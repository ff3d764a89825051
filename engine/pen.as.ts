import { addAcross, band, endBand, startBand } from './band.as';
import { addLine, addSegment } from './segments.as';

/** The pen that draws a stroke: what it leaves at corners and ends. */

const MITER = 0;
const ROUND = 1;
const SQUARE = 2;

/** Half the width of the pen. */
export let reach: f64 = 0;
export let joinKind: i32 = 0;
let capKind: i32 = 0;
let miterLimit: f64 = 10;
/** How far a side of the stroke may stray. */
export let accuracy: f64 = 0.01;

export function setPen(width: f64, join: i32, cap: i32, limit: f64, tolerance: f64): void {
  reach = width / 2;
  joinKind = join;
  capKind = cap;
  miterLimit = max(limit, 1);
  accuracy = min(max(tolerance, 1e-5), 0.1) * 0.5;
}

/** Adds what a pen leaves that is set down without being moved: nothing but its two caps. */
export function sweepDot(x: f64, y: f64, alongX: f64, alongY: f64): void {
  startBand();
  addCap(x, y, alongX, alongY);
  addCap(x, y, -alongX, -alongY);
  endBand();
}

/** Adds the cap of an end at which the path looks in the given direction. */
export function addCap(x: f64, y: f64, dx: f64, dy: f64): void {
  if (capKind != ROUND && capKind != SQUARE) return;
  const nx = -dy * reach;
  const ny = dx * reach;
  if (capKind == SQUARE) {
    const ex = dx * reach;
    const ey = dy * reach;
    addLine(band, x - nx, y - ny, x - nx + ex, y - ny + ey);
    addLine(band, x - nx + ex, y - ny + ey, x + nx + ex, y + ny + ey);
    addLine(band, x + nx + ex, y + ny + ey, x + nx, y + ny);
  } else {
    addArc(x, y, -nx, -ny, dx * reach, dy * reach);
    addArc(x, y, dx * reach, dy * reach, nx, ny);
  }
  addAcross(x + nx, y + ny, x - nx, y - ny);
}

/** Adds an arc of at most a right angle around (x, y), between two points given from there. */
function addArc(x: f64, y: f64, ax: f64, ay: f64, bx: f64, by: f64): void {
  const radius = reach * reach;
  const cosine = min(max((ax * bx + ay * by) / radius, -1), 1);
  const side: f64 = ax * by - ay * bx < 0 ? -1 : 1;
  // Four thirds of the tangent of a quarter of the angle, from its cosine.
  const half = Math.sqrt((1 + cosine) / 2);
  const k = (side * 4 * Math.sqrt(max((1 - half) / (1 + half), 0))) / 3;
  addSegment(
    band,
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

/** Whether a corner ends in a point, given the cosine by which the path turns there. */
export function hasTip(ahead: f64): bool {
  return joinKind == MITER && 2 / (1 + ahead) <= miterLimit * miterLimit;
}

/** Whether everything within reach of a corner is painted there. */
export function coversCorner(ahead: f64): bool {
  return joinKind == ROUND || hasTip(ahead);
}

/** Fills the gap on the outer side of a corner. */
export function addJoin(x: f64, y: f64, ax: f64, ay: f64, bx: f64, by: f64, kind: i32): void {
  // The corner is bordered the same way round as the rest of the stroke, whichever way the path turns.
  const turnsLeft = ax * by - ay * bx > 0;
  const side = turnsLeft ? -reach : reach;
  const nx = -(turnsLeft ? ay : by) * side;
  const ny = (turnsLeft ? ax : bx) * side;
  const mx = -(turnsLeft ? by : ay) * side;
  const my = (turnsLeft ? bx : ax) * side;
  const ahead = ax * bx + ay * by;
  addAcross(x, y, x + nx, y + ny);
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
    if (ahead > -0.2) addArc(x, y, nx, ny, mx, my);
    else {
      addArc(x, y, nx, ny, cx, cy);
      addArc(x, y, cx, cy, mx, my);
    }
  } else if (kind == MITER && tip <= miterLimit * miterLimit) {
    const tx = x + ((nx + mx) * tip) / 2;
    const ty = y + ((ny + my) * tip) / 2;
    addLine(band, x + nx, y + ny, tx, ty);
    addLine(band, tx, ty, x + mx, y + my);
  } else addLine(band, x + nx, y + ny, x + mx, y + my);
  addAcross(x + mx, y + my, x, y);
}

/** Adds what the pen leaves where it turns on the spot. Both of its ends swing round; the path itself covers one. */
export function addTurn(x: f64, y: f64, ax: f64, ay: f64, bx: f64, by: f64): void {
  addJoin(x, y, ax, ay, bx, by, ROUND);
}
