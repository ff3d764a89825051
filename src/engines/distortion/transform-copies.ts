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
  /** Degrees counter-clockwise on screen. */
  angle: number;
  reflectX: boolean;
  reflectY: boolean;
  /** The point that stays, in shares of the box. */
  origin: readonly number[];
  /** With copies the object itself stays, and each copy goes one step further. */
  copies: number;
  /** Every step goes a random part of the way. */
  random: boolean;
  seed: number;
  scaleStrokes: boolean;
}

/** Outlines moved, scaled and turned, or followed by copies of them. `strokeWidth` is that of unpainted outlines. */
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

/** One step of the effect. The factors say which part of scaling across and down, moving and turning is done. */
function transformEffectMatrix(
  options: TransformEffectOptions,
  { x, y, w, h }: Rect,
  [scaleX, scaleY, moveX, moveY, turn]: readonly number[] = FACTORS,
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

/** A subpath through a matrix. One that was mirrored is turned round, so that holes stay holes. */
export function transformSubpath<S extends Subpath>(subpath: S, matrix: Readonly<Matrix>): S {
  const anchors = transformAnchors(subpath.anchors, matrix);
  const mirrors = matrix[0] * matrix[3] - matrix[1] * matrix[2] < 0;
  return { ...subpath, anchors: mirrors ? reverseAnchors(anchors) : anchors };
}

const FACTORS: readonly number[] = [1, 1, 1, 1, 1];
