import type { ClaimAnchors, PaintedSubpath } from '../../core/document/styled-outlines';
import { reverseAnchors, transformAnchors } from '../../core/geometry/curves';
import {
  matrixScaleFactor,
  multiplyMatrix,
  rotateMatrix,
  scaleMatrix,
  translateMatrix,
} from '../../core/geometry/matrix';
import type { Matrix, Rect, Subpath } from '../../core/geometry/types';
import { hashNoise } from './noise';

export interface TransformEffectOptions {
  scaleH: number;
  scaleV: number;
  moveH: number;
  moveV: number;
  /** In degrees, counterclockwise on screen. */
  angle: number;
  reflectX: boolean;
  reflectY: boolean;
  /** The point that doesn't move, as fractions of the bounding box. */
  origin: readonly number[];
  /**
   * Number of copies. If there are any, the original stays in place and each copy is transformed one step
   * further.
   */
  copies: number;
  /** Whether each step uses random fractions of the transformation. */
  random: boolean;
  seed: number;
  scaleStrokes: boolean;
}

/**
 * Transforms outlines, or adds transformed copies. `strokeWidth` applies to outlines without their own paint.
 */
export function transformEffectSubpaths(
  subpaths: PaintedSubpath[],
  options: TransformEffectOptions,
  bounds: Rect,
  strokeWidth = 0,
  claim?: ClaimAnchors,
): PaintedSubpath[] {
  const { copies, random, seed, scaleStrokes } = options;
  const stepMatrix = (step: number) => {
    const factors = random ? FACTORS.map((_, m) => (hashNoise(seed, step, m) + 1) / 2) : FACTORS;
    return transformEffectMatrix(options, bounds, factors);
  };
  const transformed = (matrix: Matrix) =>
    subpaths.map(subpath => {
      const result = transformSubpath(subpath, matrix);
      const { moved } = subpath;
      result.moved = {
        matrix: moved ? multiplyMatrix(matrix, moved.matrix) : matrix,
        bounds: moved?.bounds ?? bounds,
      };
      const width = Number(subpath.paint?.strokeWidth ?? strokeWidth);
      if (scaleStrokes && width > 0)
        result.paint = { ...subpath.paint, strokeWidth: width * matrixScaleFactor(matrix) };
      return result;
    });
  if (!copies) return transformed(stepMatrix(0));
  claim?.(copies * subpaths.reduce((sum, { anchors }) => sum + anchors.length, 0));
  const result = [...subpaths];
  let matrix: Matrix | null = null;
  for (let step = 1; step <= copies; step++) {
    matrix = matrix ? multiplyMatrix(stepMatrix(step), matrix) : stepMatrix(step);
    for (const subpath of transformed(matrix)) result.push(subpath);
  }
  return result;
}

/**
 * Returns the matrix of one step. The factors are the fractions of horizontal and vertical scaling,
 * horizontal and vertical movement, and rotation.
 */
function transformEffectMatrix(
  options: TransformEffectOptions,
  { x, y, w, h }: Rect,
  [scaleX, scaleY, moveX, moveY, turn]: readonly number[],
): Matrix {
  const sx = (1 + (options.scaleH - 1) * scaleX) * (options.reflectX ? -1 : 1);
  const sy = (1 + (options.scaleV - 1) * scaleY) * (options.reflectY ? -1 : 1);
  const [originX, originY] = [x + w * options.origin[0], y + h * options.origin[1]];
  const reshape = multiplyMatrix(
    rotateMatrix(-options.angle * turn, originX, originY),
    scaleMatrix(sx, sy, originX, originY),
  );
  return multiplyMatrix(translateMatrix(options.moveH * moveX, options.moveV * moveY), reshape);
}

/** Transforms a subpath. Reverses it after a reflection, so that holes stay holes. */
export function transformSubpath<S extends Subpath>(subpath: S, matrix: Readonly<Matrix>): S {
  const anchors = transformAnchors(subpath.anchors, matrix);
  const mirrors = matrix[0] * matrix[3] - matrix[1] * matrix[2] < 0;
  return { ...subpath, anchors: mirrors ? reverseAnchors(anchors) : anchors };
}

const FACTORS: readonly number[] = [1, 1, 1, 1, 1];
