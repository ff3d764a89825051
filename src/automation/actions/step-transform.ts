import { multiplyMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Matrix, Point } from '../../core/geometry/types';
import type { TransformStep } from './action-records';

type Relative = Pick<TransformStep, 'm' | 'd'>;

/** Makes a matrix independent of the center of the selection that it was applied to. */
export function relativeTransform([a, b, c, d, e, f]: Matrix, { x, y }: Point): Relative {
  return { m: [a, b, c, d], d: [a * x + c * y + e - x, b * x + d * y + f - y] };
}

/** Converts it back for a selection with another center, which moves by the same distance. */
export function absoluteTransform({ m: [a, b, c, d], d: [dx, dy] }: Relative, { x, y }: Point): Matrix {
  return multiplyMatrix(
    translateMatrix(x + dx, y + dy),
    multiplyMatrix([a, b, c, d, 0, 0], translateMatrix(-x, -y)),
  );
}
