import {
  multiplyMatrix,
  reflectMatrix,
  rotateMatrix,
  scaleMatrix,
  skewMatrix,
  translateMatrix,
} from '../../core/geometry/matrix';
import type { Matrix, Point } from '../../core/geometry/types';
import type { TransformKind } from '../../shell/ui/dialog-types';

/**
 * The values of all transform dialogs. Each one uses some of them. Lengths are in points, angles in degrees.
 */
export interface TransformValues {
  /** A positive `dy` moves down. */
  dx?: number;
  dy?: number;
  /** The same move as length and direction. */
  distance?: number;
  moveAngle?: number;
  /** Counterclockwise. When shearing, positive angles lean vertical edges to the right. */
  angle?: number;
  axis?: 'horizontal' | 'vertical' | 'angle';
  axisAngle?: number;
  mode?: 'uniform' | 'nonuniform' | 'relative' | 'absolute';
  uniformPct?: number;
  sx?: number;
  sy?: number;
  scaleX?: number;
  scaleY?: number;
  width?: number;
  height?: number;
  constrain?: boolean;
  moveX?: number;
  moveY?: number;
  reflectX?: boolean;
  reflectY?: boolean;
  random?: boolean;
  ref?: Point;
  objects?: boolean;
  patterns?: boolean;
  strokes?: boolean;
  corners?: boolean;
  preview?: boolean;
}

/** The initial values of the dialogs: those last applied in this session. */
export const transformDialogValues: Record<TransformKind, TransformValues> = {
  move: { dx: 0, dy: 0, preview: false },
  rotate: { angle: 0, preview: false },
  reflect: { axis: 'vertical', angle: 90, preview: false },
  scale: { mode: 'uniform', uniformPct: 100, sx: 100, sy: 100, preview: false },
  shear: { angle: 0, axis: 'horizontal', axisAngle: 0, preview: false },
  each: {
    mode: 'relative',
    scaleX: 100,
    scaleY: 100,
    constrain: false,
    moveX: 0,
    moveY: 0,
    angle: 0,
    reflectX: false,
    reflectY: false,
    random: false,
    ref: { x: 0.5, y: 0.5 },
    preview: false,
  },
};

/**
 * Returns the matrix for the values of a dialog, about a given point. Transform Each uses a separate matrix
 * for each object.
 */
export function transformDialogMatrix(
  kind: Exclude<TransformKind, 'each'>,
  values: TransformValues,
  { x, y }: Point,
): Matrix {
  const { angle = 0, axis } = values;
  switch (kind) {
    case 'move':
      return translateMatrix(values.dx ?? 0, values.dy ?? 0);
    case 'rotate':
      return rotateMatrix(-angle, x, y);
    case 'reflect':
      return reflectMatrix(x, y, axis === 'horizontal' ? 0 : axis === 'vertical' ? 90 : -angle);
    case 'scale': {
      const { mode, uniformPct = 100, sx = 100, sy = 100 } = values;
      const isUniform = mode === 'uniform';
      return scaleMatrix((isUniform ? uniformPct : sx) / 100, (isUniform ? uniformPct : sy) / 100, x, y);
    }
    case 'shear':
      if (axis === 'vertical') return skewMatrix(0, angle, x, y);
      return shearAlongAxis(angle, axis === 'angle' ? (values.axisAngle ?? 0) : 0, x, y);
  }
}

/**
 * Returns a shear along an axis that is rotated counterclockwise. Vertical edges lean to the right, as in
 * italics.
 */
function shearAlongAxis(angle: number, axisAngle: number, x: number, y: number): Matrix {
  const shear = skewMatrix(-angle, 0, x, y);
  if (!axisAngle) return shear;
  const turned = multiplyMatrix(shear, rotateMatrix(axisAngle, x, y));
  return multiplyMatrix(rotateMatrix(-axisAngle, x, y), turned);
}
