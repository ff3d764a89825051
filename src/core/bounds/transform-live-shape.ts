/*
 * Carries the parameters of a live shape through a matrix, so that it can remain a live shape. A
 * line only gets new end points. Other shapes first get their new center; then rotation, even
 * scaling and mirroring are tried, and scaling along the shape's own axes only if that gives
 * undefined. If neither fits, the result is undefined and the caller has to go on without the
 * shape. The angles of a pie are measured last, because they depend on the finished ellipse.
 */
import { roundTo, wholeTurn } from '../../base/numbers';
import { onlyMoves } from '../../engines/paint/transform-paint';
import {
  applyMatrix,
  cosDegrees,
  decomposeMatrix,
  multiplyMatrix,
  rotateMatrix,
  sinDegrees,
} from '../geometry/matrix';
import { isPieShape } from '../geometry/shapes';
import type { EllipseShape, LiveShape, Matrix, RectShape } from '../geometry/types';
import { normalizeAngle } from './rects';
import type { TransformOptions } from './transform-options';

type CenteredShape = Exclude<LiveShape, { kind: 'line' }>;

/** The angle after which a live shape looks the same again. */
const SHAPE_SYMMETRY_PERIODS: {
  [K in CenteredShape['kind']]: (shape: CenteredShape & { kind: K }) => number;
} = {
  // Half a turn puts each corner in the place of the opposite one, so it only goes unnoticed if
  // the corners are alike.
  rect: shape => (hasDifferentCorners(shape) ? 360 : 180),
  ellipse: () => 180,
  // A polygon with 6 sides repeats every 60 degrees. Fewer than 3 sides count as 3.
  polygon: ({ sides }) => 360 / Math.max(3, Math.round(sides)),
  star: ({ points }) => 360 / Math.max(3, Math.round(points)),
};

/** Returns the live shape after a matrix, or undefined if the result isn't such a shape any more. */
export function liveShapeTransform(
  shape: LiveShape | null | undefined,
  matrix: Readonly<Matrix>,
  options: TransformOptions = {},
): LiveShape | undefined {
  if (!shape) return undefined;
  if (shape.kind === 'line') {
    const start = applyMatrix(matrix, shape.x1, shape.y1);
    const end = applyMatrix(matrix, shape.x2, shape.y2);
    return { ...shape, x1: start.x, y1: start.y, x2: end.x, y2: end.y };
  }
  const center = applyMatrix(matrix, shape.cx, shape.cy);
  const moved = { ...shape, cx: center.x, cy: center.y };
  if (onlyMoves(matrix)) return moved;
  const changed = turnShape(moved, matrix, options) ?? stretchShape(moved, matrix, options);
  // Passes the original shape, not the moved one, because the matrix is still to be applied to
  // points on its rim.
  if (changed?.kind !== 'ellipse' || shape.kind !== 'ellipse' || !isPieShape(shape)) return changed;
  return { ...changed, ...pieAngles(shape, changed, matrix) };
}

/** Applies rotation, uniform scaling and mirroring, which all kinds support. */
function turnShape(
  shape: CenteredShape,
  matrix: Readonly<Matrix>,
  options: TransformOptions,
): CenteredShape | undefined {
  const period = symmetryPeriod(shape);
  const { rotation, sx, sy, skew } = decomposeMatrix(matrix);
  const even = Math.abs(sx - Math.abs(sy)) < 1e-6 * Math.max(1, sx) && Math.abs(skew) < 1e-6;
  if (!period || !even) return undefined;
  const old = shape.angle ?? 0;
  let angle = old + rotation;
  if (sy < 0) {
    angle = rotation - old + (shape.kind === 'polygon' || shape.kind === 'star' ? 180 : 0);
    // Picks the equivalent angle closest to the old one. For a rectangle with equal corners at 30
    // and a rotation of 180, the line above gives 150; 180 × round(120 / 180) = 180 is subtracted,
    // which leaves −30.
    angle -= period * Math.round((angle - old) / period);
  }
  const scaled = scaleShape(shape, sx, sx, options);
  return {
    ...(sy < 0 ? reorderCorners(scaled, [3, 2, 1, 0]) : scaled),
    angle: wholeTurn(normalizeAngle(angle)),
  };
}

/** Applies scaling along the shape's own axes. */
function stretchShape(
  shape: CenteredShape,
  matrix: Readonly<Matrix>,
  options: TransformOptions,
): CenteredShape | undefined {
  const turn = rotateMatrix(shape.angle ?? 0);
  const back = rotateMatrix(-(shape.angle ?? 0));
  // The matrix as seen along the shape's own axes. For a shape at 90 degrees and a matrix that
  // doubles x, a is 1 and d is 2, so its height grows.
  const [a, b, c, d] = multiplyMatrix(back, multiplyMatrix(matrix, turn));
  const [sx, sy] = [Math.abs(a), Math.abs(d)];
  const tolerance = 1e-9 * Math.max(sx, sy);
  if (Math.abs(b) >= tolerance || Math.abs(c) >= tolerance) return undefined;
  if (shape.kind === 'polygon' || shape.kind === 'star')
    return a > 0 && d > 0 && Math.abs(sx - sy) < 1e-6 ? scaleShape(shape, sx, sy, options) : undefined;
  let scaled = scaleShape(shape, sx, sy, options);
  // Sizes use absolute scales, so mirroring only shows in the order of the corners: radii 4, 0, 0,
  // 0 become 0, 4, 0, 0 here.
  if (a < 0) scaled = reorderCorners(scaled, [1, 0, 3, 2]);
  if (d < 0) scaled = reorderCorners(scaled, [3, 2, 1, 0]);
  return scaled;
}

/**
 * Polygons and stars only use `sx`, so both scales must be equal for them.
 */
function scaleShape(shape: CenteredShape, sx: number, sy: number, options: TransformOptions): CenteredShape {
  switch (shape.kind) {
    case 'polygon':
      return { ...shape, r: shape.r * sx };
    case 'star':
      return { ...shape, r1: shape.r1 * sx, r2: shape.r2 * sx };
    case 'ellipse':
      return { ...shape, w: shape.w * sx, h: shape.h * sy };
    case 'rect': {
      const scaled = { ...shape, w: shape.w * sx, h: shape.h * sy };
      // Stretching by 3 and 2 turns a radius of 5 into 10.
      const factor = Math.min(sx, sy);
      if (!options.scaleCorners || shape.radii === undefined) return scaled;
      const { radii } = shape;
      return { ...scaled, radii: Array.isArray(radii) ? radii.map(r => r * factor) : radii * factor };
    }
  }
}

function reorderCorners(shape: CenteredShape, order: number[]): CenteredShape {
  if (shape.kind !== 'rect') return shape;
  const { radii, cornerTypes } = shape;
  return {
    ...shape,
    ...(Array.isArray(radii) && { radii: order.map(i => radii[i] ?? 0) }),
    ...(cornerTypes && { cornerTypes: order.map(i => cornerTypes[i] ?? 'round') }),
  };
}

/** Returns the angles of a pie on the transformed ellipse. Mirroring swaps them. */
function pieAngles(
  shape: EllipseShape & { pieStart: number; pieEnd: number },
  changed: EllipseShape,
  matrix: Readonly<Matrix>,
): { pieStart: number; pieEnd: number } {
  const turn = rotateMatrix(shape.angle ?? 0, shape.cx, shape.cy);
  const back = rotateMatrix(-(changed.angle ?? 0), changed.cx, changed.cy);
  // Leads from the old ellipse without its rotation to the new one without its rotation, where
  // angles can be read off directly.
  const through = multiplyMatrix(back, multiplyMatrix(matrix, turn));
  const measure = (degrees: number) => {
    const x = shape.cx + (shape.w / 2) * cosDegrees(degrees);
    const y = shape.cy - (shape.h / 2) * sinDegrees(degrees);
    const rim = applyMatrix(through, x, y);
    const up = -(rim.y - changed.cy) / (changed.h / 2 || 1);
    const right = (rim.x - changed.cx) / (changed.w / 2 || 1);
    // The last remainder is needed because 359.9999999 is rounded to 360, which must become 0.
    return roundTo(((Math.atan2(up, right) * 180) / Math.PI + 360) % 360, 6) % 360;
  };
  const [start, end] = [measure(shape.pieStart), measure(shape.pieEnd)];
  const mirrored = matrix[0] * matrix[3] - matrix[1] * matrix[2] < 0;
  // A pie from 0 to 90, mirrored left to right on an ellipse that stays at angle 0, measures 180
  // and 90, so it is stored as 90 to 180.
  return mirrored ? { pieStart: end, pieEnd: start } : { pieStart: start, pieEnd: end };
}

function symmetryPeriod(shape: CenteredShape): number {
  const period = SHAPE_SYMMETRY_PERIODS[shape.kind] as ((shape: CenteredShape) => number) | undefined;
  return period?.(shape) ?? 0;
}

function hasDifferentCorners({ radii, cornerTypes }: RectShape): boolean {
  return (Array.isArray(radii) && new Set(radii).size > 1) || new Set(cornerTypes).size > 1;
}
