import { pointsBounds, rectCenter } from '../../../core/bounds/rects';
import { simplifyPolyline } from '../../../core/geometry/fit-curves';
import { applyMatrix, rotateMatrix } from '../../../core/geometry/matrix';
import { directionOf, distanceBetween, meanPoint } from '../../../core/geometry/points';
import type { Point } from '../../../core/geometry/types';

/** Measures rough strokes: their corners, sharp turns and best-fitting ellipse. */

/** Returns the angle by which the path from `a` to `c` turns at `b`, from −180 to 180 degrees. */
export function turnAngle(a: Point, b: Point, c: Point): number {
  const turn = directionOf(b, c) - directionOf(a, b);
  return turn - 360 * Math.round(turn / 360);
}

/** Returns the difference to the nearest multiple of 90 degrees, or 0 if it is within the tolerance. */
export function snapAngleResidual(angle: number, tolerance = 10): number {
  const residual = angle - 90 * Math.round(angle / 90);
  return Math.abs(residual) <= tolerance ? 0 : residual;
}

/** Counts how often the stroke reverses its direction. */
export function countSharpTurns(points: readonly Point[], size: number): number {
  const line = simplifyPolyline(points, 0.04 * size);
  return line.filter((point, i) => {
    return i > 0 && i < line.length - 1 && Math.abs(turnAngle(line[i - 1], point, line[i + 1])) > 140;
  }).length;
}

/** Neighboring points of a closed line, and the sum of their turns. */
interface Turn {
  points: { point: Point; turn: number }[];
  turn: number;
}

/** Returns the corners of a closed stroke, and the fraction of its total turn that happens in them. */
export function detectCorners(points: readonly Point[], size: number): { corners: Point[]; share: number } {
  const line = simplifyPolyline([...points, points[0]], 0.015 * size);
  const isNear = (a: Point, b: Point, reach: number) => distanceBetween(a, b) <= reach * size;
  if (line.length > 2 && isNear(line[0], line.at(-1)!, 0.05)) line.pop();
  if (line.length < 3) return { corners: [], share: 0 };

  const turns: Turn[] = [];
  let sum = 0;
  line.forEach((point, i) => {
    const before = line.at(i - 1)!;
    const turn = turnAngle(before, point, line[(i + 1) % line.length]);
    sum += turn;
    if (!i || !isNear(before, point, 0.08)) turns.push({ points: [], turn: 0 });
    const current = turns.at(-1)!;
    current.points.push({ point, turn });
    current.turn += turn;
  });
  if (turns.length > 1 && isNear(turns[0].points[0].point, turns.at(-1)!.points.at(-1)!.point, 0.08)) {
    const last = turns.pop()!;
    turns[0].points.unshift(...last.points);
    turns[0].turn += last.turn;
  }

  const sharp = turns.filter(({ turn }) => Math.abs(turn) > 40);
  return {
    corners: sharp.map(group => {
      return group.points.reduce((most, each) => (Math.abs(each.turn) > Math.abs(most.turn) ? each : most))
        .point;
    }),
    share: sharp.reduce((total, { turn }) => total + Math.abs(turn), 0) / Math.max(300, Math.abs(sum)),
  };
}

/**
 * Returns the ellipse that approximates the points. `err` is their average distance from it, relative to its
 * radii.
 */
export function fitEllipseToPoints(points: readonly Point[]) {
  const mean = meanPoint(points);
  let [xx, yy, xy] = [0, 0, 0];
  for (const { x, y } of points) {
    xx += (x - mean.x) ** 2;
    yy += (y - mean.y) ** 2;
    xy += (x - mean.x) * (y - mean.y);
  }
  const angle = (0.5 * Math.atan2(2 * xy, xx - yy) * 180) / Math.PI;
  const upright = turnAbout(points, mean, -angle);
  const box = pointsBounds(upright);
  const [a, b] = [Math.max(1e-6, box.w / 2), Math.max(1e-6, box.h / 2)];
  const center = rectCenter(box);
  const away = upright.map(({ x, y }) => Math.abs(Math.hypot((x - center.x) / a, (y - center.y) / b) - 1));
  const [{ x: cx, y: cy }] = turnAbout([center], mean, angle);
  return {
    err: away.reduce((sum, each) => sum + each, 0) / points.length,
    cx,
    cy,
    w: 2 * a,
    h: 2 * b,
    angle,
  };
}

/** Rotates points about a center, clockwise on screen. */
export function turnAbout(points: readonly Point[], { x: cx, y: cy }: Point, degrees: number): Point[] {
  const turn = rotateMatrix(degrees, cx, cy);
  return points.map(({ x, y }) => applyMatrix(turn, x, y));
}
