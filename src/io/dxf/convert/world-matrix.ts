import type { Matrix } from '../../../core/geometry/types';
import { type DxfRecord, dxfNumber, hasDxfCode } from '../read/records';

/**
 * Returns the matrix from an object's plane to the drawing seen from above; null for the default plane.
 * Objects that were mirrored in space have a plane that is seen from behind.
 */
export function planeMatrix(record: DxfRecord): Matrix | null {
  if (!hasDxfCode(record, 230)) return null;
  const normal = [dxfNumber(record, 210), dxfNumber(record, 220), dxfNumber(record, 230, 1)];
  const length = Math.hypot(...normal);
  const [x, y, z] = normal.map(value => value / length);
  if (!(z < 1 - 1e-12)) return null;
  // The format derives the axes of a plane from its normal (arbitrary axis algorithm).
  const isNearlyLevel = Math.abs(x) < 1 / 64 && Math.abs(y) < 1 / 64;
  const across = isNearlyLevel ? [z, 0, -x] : [-y, x, 0];
  const [ax, ay, az] = across.map(value => value / Math.hypot(...across));
  const height = dxfNumber(record, 38, dxfNumber(record, 30));
  return [ax, ay, y * az - z * ay, z * ax - x * az, x * height, y * height];
}
