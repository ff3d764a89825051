/*
 * Checks the matrix helpers on random products of a turn, a mirroring scale and a shear, and on a
 * few fixed cases. The random properties allow an error of up to 1e-6, because products and
 * inverses round, while the quarter turns must match exactly. The generators' ranges keep each
 * random matrix invertible, which the inverse and decomposition checks rely on.
 */
import fc from 'fast-check';
import { expect, it } from 'vitest';
import {
  applyLinear,
  applyMatrix,
  decomposeMatrix,
  IDENTITY_MATRIX,
  identityMatrix,
  invertMatrix,
  isIdentityMatrix,
  matrixScaleFactor,
  multiplyMatrix,
  rotateMatrix,
  scaleMatrix,
  skewMatrix,
  translateMatrix,
} from './matrix';
import type { Matrix } from './types';

const coordinate = fc.integer({ min: -100, max: 100 });
const turns = fc
  .tuple(fc.integer({ min: -179, max: 180 }), coordinate, coordinate)
  .map(t => rotateMatrix(...t));
/**
 * Factors run from 0.25 to 5 and y is negated, so the determinant is negative. The turns and skews
 * have a determinant of 1, so products in `matrices` mirror too, and `sy` must come out negative
 * below.
 */
const scales = fc
  .tuple(fc.integer({ min: 1, max: 20 }), fc.integer({ min: 1, max: 20 }), coordinate, coordinate)
  .map(([sx, sy, x, y]) => scaleMatrix(sx / 4, -sy / 4, x, y));
const skews = fc.integer({ min: -80, max: 80 }).map(degrees => skewMatrix(degrees, 0, 5, 5));
const matrices = fc
  .tuple(turns, scales, skews)
  .map(([turn, scale, skew]) => multiplyMatrix(turn, multiplyMatrix(scale, skew)));

function expectSameMatrix(actual: Matrix, wanted: Readonly<Matrix>): void {
  actual.forEach((value, i) => {
    expect(Math.abs(value - wanted[i])).toBeLessThan(1e-6);
  });
}

it('a product applies its second matrix first, and the inverse undoes it', () => {
  fc.assert(
    fc.property(matrices, matrices, coordinate, coordinate, (a, b, x, y) => {
      const inner = applyMatrix(b, x, y);
      const wanted = applyMatrix(a, inner.x, inner.y);
      const actual = applyMatrix(multiplyMatrix(a, b), x, y);
      expect(Math.hypot(actual.x - wanted.x, actual.y - wanted.y)).toBeLessThan(1e-6);
      expectSameMatrix(multiplyMatrix(a, invertMatrix(a)), IDENTITY_MATRIX);
    }),
  );
});

it('a matrix can be rebuilt from its parts', () => {
  fc.assert(
    fc.property(matrices, m => {
      const { tx, ty, rotation, sx, sy, skew } = decomposeMatrix(m);
      expect(sy).toBeLessThan(0);
      // The skew is the arctangent of (ac + bd) / sx², so `sx` times its tangent gives back the
      // part of the second column that runs along the first.
      const upright: Matrix = [sx, 0, sx * Math.tan((skew * Math.PI) / 180), sy, 0, 0];
      expectSameMatrix(
        multiplyMatrix(translateMatrix(tx, ty), multiplyMatrix(rotateMatrix(rotation), upright)),
        m,
      );
      expect(matrixScaleFactor(m)).toBeCloseTo(Math.sqrt(Math.abs(sx * sy)), 9);
    }),
  );
  expect(decomposeMatrix([0, 0, 0, 0, 3, 4])).toEqual({ tx: 3, ty: 4, rotation: 0, sx: 0, sy: 0, skew: 0 });
});

it('scaling, turning and shearing leave their center where it is', () => {
  for (const m of [scaleMatrix(3, 2, 5, 7), rotateMatrix(33, 5, 7), skewMatrix(20, 10, 5, 7)]) {
    const { x, y } = applyMatrix(m, 5, 7);
    expect([x, y]).toEqual([expect.closeTo(5, 9), expect.closeTo(7, 9)]);
  }
});

it('positive angles turn clockwise on screen, quarter turns exactly', () => {
  expect(applyMatrix(rotateMatrix(90, 10, 10), 20, 10)).toEqual({ x: 10, y: 20 });
  // `toEqual` tells -0 from 0, so the zeros here must be positive as well as exact.
  expect(rotateMatrix(-270)).toEqual([0, 1, -1, 0, 0, 0]);
  expect(rotateMatrix(360)).toEqual([1, 0, 0, 1, 0, 0]);
  expect(applyLinear(rotateMatrix(180, 10, 10), 1, 2)).toEqual({ x: -1, y: -2 });
});

it('a matrix that cannot be undone has the identity for inverse', () => {
  for (const m of [
    [1, 2, 2, 4, 5, 6],
    [0, 0, 0, 0, 0, 0],
    [Number.NaN, 0, 0, 1, 0, 0],
    [1e-160, 0, 0, 1e-160, 0, 0],
  ]) {
    // The last matrix has a determinant of 1e-320. That isn't zero, but dividing 1 by it overflows
    // to infinity, so it counts as not invertible.
    expect(invertMatrix(m as Matrix)).toEqual(identityMatrix());
  }
  expect([isIdentityMatrix(null), isIdentityMatrix([1, 0, 0, 1, 0, 1e-12])]).toEqual([true, false]);
});
