import { addAcross, band, endBand, startBand } from './band.as';
import { addLine, addSegment } from './segments.as';

/** The pen that draws a stroke: its joins and caps. */

const MITER = 0;
const ROUND = 1;
const SQUARE = 2;

/** Half the width of the pen. */
export let reach: f64 = 0;
export let joinKind: i32 = 0;
let capKind: i32 = 0;
let miterLimit: f64 = 10;
/** The maximum deviation of a stroke's sides. */
export let accuracy: f64 = 0.01;

export function setPen(width: f64, join: i32, cap: i32, limit: f64, tolerance: f64): void {
  reach = width / 2;
  joinKind = join;
  capKind = cap;
  miterLimit = max(limit, 1);
  accuracy = min(max(tolerance, 1e-5), 0.1) * 0.5;
}

/** Adds a dot, which is just the two caps of the pen. */
export function sweepDot(x: f64, y: f64, alongX: f64, alongY: f64): void {
  startBand();
  addCap(x, y, alongX, alongY);
  addCap(x, y, -alongX, -alongY);
  endBand();
}

/** Adds the cap at an end of the path. (dx, dy) is the direction of the path there, away from the stroke. */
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

/** Adds an arc of at most 90 degrees around (x, y). Its ends are relative to that point. */
function addArc(x: f64, y: f64, ax: f64, ay: f64, bx: f64, by: f64): void {
  const radius = reach * reach;
  const cosine = min(max((ax * bx + ay * by) / radius, -1), 1);
  const side: f64 = ax * by - ay * bx < 0 ? -1 : 1;
  // This is four thirds of the tangent of a quarter of the angle, computed from the cosine.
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

/** Whether a corner has a sharp miter. `ahead` is the cosine of the angle by which the path turns. */
export function hasTip(ahead: f64): bool {
  return joinKind == MITER && 2 / (1 + ahead) <= miterLimit * miterLimit;
}

/** Whether a corner paints everything within the pen's reach. */
export function coversCorner(ahead: f64): bool {
  return joinKind == ROUND || hasTip(ahead);
}

/** Fills the gap on the outer side of a corner. */
export function addJoin(x: f64, y: f64, ax: f64, ay: f64, bx: f64, by: f64, kind: i32): void {
  // The corner has the same orientation as the rest of the stroke, whichever way the path turns.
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
    // The middle of the arc is between both directions. If the path turns back, it is straight ahead.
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

/** Adds the area covered when the pen turns in place. Both of its ends swing; the path covers one side. */
export function addTurn(x: f64, y: f64, ax: f64, ay: f64, bx: f64, by: f64): void {
  addJoin(x, y, ax, ay, bx, by, ROUND);
}
