/*
 * Converts between transformation matrices and the arrays that programs use for them, and picks
 * the numbers out of arrays.
 */
import type { Matrix } from '../../core/geometry/types';
import type { PostScriptInterpreter } from './interpreter';
import { PsArray, PsError, type PsObject } from './objects';

/** Reads a matrix from an array. */
export function readMatrix(object: PsObject | undefined): Matrix {
  if (!(object instanceof PsArray && object.len >= 6)) throw new PsError('typecheck', 'matrix');
  return [0, 1, 2, 3, 4, 5].map(i => {
    const value = object.get(i);
    // Elements that aren't numbers count as 0, and those after the sixth are ignored.
    return typeof value === 'number' ? value : 0;
  }) as Matrix;
}

/** Writes a matrix into an array, and pushes the array. */
export function answerMatrix(ps: PostScriptInterpreter, object: PsObject, matrix: Readonly<Matrix>): void {
  // Called only for its check: an unsuitable target raises typecheck before any element is
  // changed.
  readMatrix(object);
  for (const [i, value] of matrix.entries()) (object as PsArray).set(i, value);
  ps.push(object);
}

export const numbersIn = (object: PsObject | undefined): number[] =>
  object instanceof PsArray ? object.list().filter(each => typeof each === 'number') : [];
