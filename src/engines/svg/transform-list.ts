import {
  identityMatrix,
  multiplyMatrix,
  rotateMatrix,
  scaleMatrix,
  skewMatrix,
  translateMatrix,
} from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { LENGTH_UNITS } from './lengths';

const FUNCTION = /(matrix|translate|scale|rotate|skew)(3d|x|y|z)?\s*\(([^()]*)\)/gi;
const ARGUMENT = /([+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?)([a-z%]*)/gi;
const ANGLES: Readonly<Record<string, number>> = { rad: 180 / Math.PI, grad: 0.9, turn: 360 };

/**
 * Parses an SVG or CSS transform list. Percentages refer to the given size. Returns the identity if a number
 * is infinite.
 */
export function parseTransformList(
  text: string | null | undefined,
  { width, height } = { width: 0, height: 0 },
): Matrix {
  let matrix = identityMatrix();
  for (const [, name, axis = '', inside] of (text ?? '').matchAll(FUNCTION)) {
    const sides =
      name.toLowerCase() === 'scale' ? [1, 1] : axis.toLowerCase() === 'y' ? [height] : [width, height];
    const numbers = Array.from(inside.matchAll(ARGUMENT), ([, digits, unit], i) =>
      argument(digits, unit, sides[i]),
    );
    if (!numbers.every(Number.isFinite)) return identityMatrix();
    const next = functionMatrix(name.toLowerCase() + axis.toLowerCase(), numbers);
    if (next) matrix = multiplyMatrix(matrix, next);
  }
  return matrix;
}

function argument(digits: string, unit: string, side = 0): number {
  const key = unit.toLowerCase();
  if (key === '%') return (Number(digits) / 100) * side;
  return Number(digits) * (ANGLES[key] ?? LENGTH_UNITS[key] ?? 1);
}

/** Returns null for functions without an effect in two dimensions, and for those with too few numbers. */
function functionMatrix(name: string, numbers: readonly number[]): Matrix | null {
  const [a, b, c, d, e, f] = numbers;
  const has = (count: number) => numbers.length >= count;
  switch (name) {
    case 'matrix':
      return has(6) ? [a, b, c, d, e, f] : null;
    case 'matrix3d':
      return has(16) ? [a, b, e, f, numbers[12], numbers[13]] : null;
    case 'translate':
    case 'translate3d':
      return has(1) ? translateMatrix(a, b ?? 0) : null;
    case 'translatex':
      return has(1) ? translateMatrix(a, 0) : null;
    case 'translatey':
      return has(1) ? translateMatrix(0, a) : null;
    case 'scale':
      return has(1) ? scaleMatrix(a, b ?? a) : null;
    case 'scale3d':
      return has(2) ? scaleMatrix(a, b) : null;
    case 'scalex':
      return has(1) ? scaleMatrix(a, 1) : null;
    case 'scaley':
      return has(1) ? scaleMatrix(1, a) : null;
    case 'rotate':
    case 'rotatez':
      return has(1) ? rotateMatrix(a, has(3) ? b : 0, has(3) ? c : 0) : null;
    case 'rotate3d':
      return has(4) && !a && !b && c ? rotateMatrix(c < 0 ? -d : d) : null;
    case 'skew':
      return has(1) ? skewMatrix(a, b ?? 0) : null;
    case 'skewx':
      return has(1) ? skewMatrix(a, 0) : null;
    case 'skewy':
      return has(1) ? skewMatrix(0, a) : null;
    default:
      return null;
  }
}
