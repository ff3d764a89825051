/*
 * Applies 45 degree shears to a point 10 above the reference point and checks where it lands for
 * horizontal, vertical and free axes.
 */
import { expect, test } from 'vitest';
import { applyMatrix } from '../../core/geometry/matrix';
import { transformDialogMatrix } from './transform-values';

test.each([
  ['horizontal', 0, [10, -10]],
  ['vertical', 0, [0, -10]],
  ['angle', 90, [0, -10]],
] as const)('a %s shear leans as in the Transform panel', (axis, axisAngle, expected) => {
  const matrix = transformDialogMatrix('shear', { angle: 45, axis, axisAngle }, { x: 0, y: 0 });
  const { x, y } = applyMatrix(matrix, 0, -10);
  expect([x, y]).toEqual(expected.map(value => expect.closeTo(value)));
});
