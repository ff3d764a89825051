import type { Point } from '../../../core/geometry/types';

/** A pin that holds the artwork. */
export interface Pin {
  /** Its position in the undeformed artwork. */
  p: Point;
  /** Its current position. */
  q: Point;
  /** Its rotation in radians. */
  angle: number;
}

/** A point of the artwork, its target position, and the strength of the constraint. */
export interface PinConstraint {
  from: Point;
  to: Point;
  weight: number;
}

export type Deformation = (x: number, y: number) => Point;

/** The weight of the two extra constraints of a rotated pin, relative to the pin itself. */
const ARM_WEIGHT = 0.6;
/** The squared distance below which a point coincides with a constraint. */
const SAME = 1e-12;

/** Returns the constraints of the pins. A rotated pin adds two more at a distance of `arm`. */
export function pinConstraints(pins: readonly Pin[], arm: number): PinConstraint[] {
  return pins.flatMap(({ p, q, angle }) => {
    const held = [{ from: p, to: q, weight: 1 }];
    if (!angle) return held;
    for (const e of [0, Math.PI / 2])
      held.push({
        from: { x: p.x + arm * Math.cos(e), y: p.y + arm * Math.sin(e) },
        to: { x: q.x + arm * Math.cos(e + angle), y: q.y + arm * Math.sin(e + angle) },
        weight: ARM_WEIGHT,
      });
    return held;
  });
}

/**
 * Deforms points, given as pairs of coordinates, like a rubber sheet that keeps its size where possible. Uses
 * moving least squares with rigid transformations (Schaefer, McPhail and Warren, 2006).
 */
export function deformPoints(
  constraints: readonly PinConstraint[],
  points: Float64Array,
  result: Float64Array = new Float64Array(points.length),
): Float64Array {
  if (constraints.length < 2) return shiftPoints(constraints[0], points, result);
  const count = constraints.length;
  const px = Float64Array.from(constraints, ({ from }) => from.x);
  const py = Float64Array.from(constraints, ({ from }) => from.y);
  const qx = Float64Array.from(constraints, ({ to }) => to.x);
  const qy = Float64Array.from(constraints, ({ to }) => to.y);
  const weights = Float64Array.from(constraints, ({ weight }) => weight);
  const near = new Float64Array(count);
  for (let k = 0; k < points.length; k += 2) {
    const x = points[k];
    const y = points[k + 1];
    // The weighted centroids of both ends of the constraints. Nearer constraints have more weight.
    let total = 0;
    let fromX = 0;
    let fromY = 0;
    let toX = 0;
    let toY = 0;
    let met = -1;
    for (let i = 0; i < count; i++) {
      const dx = px[i] - x;
      const dy = py[i] - y;
      const squared = dx * dx + dy * dy;
      if (squared < SAME) met = i;
      const weight = weights[i] / squared;
      near[i] = weight;
      total += weight;
      fromX += weight * px[i];
      fromY += weight * py[i];
      toX += weight * qx[i];
      toY += weight * qy[i];
    }
    if (met >= 0) {
      result[k] = qx[met];
      result[k + 1] = qy[met];
      continue;
    }
    fromX /= total;
    fromY /= total;
    toX /= total;
    toY /= total;
    // The rotation of the constraints about their centroids.
    let cos = 0;
    let sin = 0;
    for (let i = 0; i < count; i++) {
      const ax = near[i] * (px[i] - fromX);
      const ay = near[i] * (py[i] - fromY);
      const bx = qx[i] - toX;
      const by = qy[i] - toY;
      cos += ax * bx + ay * by;
      sin += ax * by - ay * bx;
    }
    const size = Math.sqrt(cos * cos + sin * sin);
    cos = size < SAME ? 1 : cos / size;
    sin = size < SAME ? 0 : sin / size;
    const dx = x - fromX;
    const dy = y - fromY;
    result[k] = toX + cos * dx - sin * dy;
    result[k + 1] = toY + sin * dx + cos * dy;
  }
  return result;
}

/** With a single pin, all points move by the same distance. */
function shiftPoints(
  held: PinConstraint | undefined,
  points: Float64Array,
  result: Float64Array,
): Float64Array {
  const dx = held ? held.to.x - held.from.x : 0;
  const dy = held ? held.to.y - held.from.y : 0;
  for (let k = 0; k < points.length; k += 2) {
    result[k] = points[k] + dx;
    result[k + 1] = points[k + 1] + dy;
  }
  return result;
}

/** Returns the deformation as a function for single points. */
export function rigidMlsDeformation(constraints: readonly PinConstraint[]): Deformation {
  return (x, y) => {
    const [toX, toY] = deformPoints(constraints, Float64Array.of(x, y));
    return { x: toX, y: toY };
  };
}

/** Returns the point that a deformation moves to (`x`, `y`). */
export function invertDeformation(deformation: Deformation, x: number, y: number): Point {
  let [u, v] = [x, y];
  for (let round = 0; round < 20; round++) {
    const at = deformation(u, v);
    const [dx, dy] = [x - at.x, y - at.y];
    u += dx;
    v += dy;
    if (Math.abs(dx) + Math.abs(dy) < 1e-6) break;
  }
  return { x: u, y: v };
}
