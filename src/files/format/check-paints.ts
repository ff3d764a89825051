import { isFiniteNumber } from '../../base/numbers';
import { hasNumbers, isMatrix, isNumberList, isRecord, isText, type Raw } from './check-values';

/**
 * Whether a value is a color as the program writes it. Colors are inserted into CSS, where arbitrary text
 * could load resources from other servers. The same applies to the numbers beside them.
 */
export const isColor = (value: unknown): value is string =>
  isText(value) && /^#?(?:[0-9a-f]{3,4}|[0-9a-f]{6}|[0-9a-f]{8})$/i.test(value);

/** Whether a value is a valid fill, stroke, or swatch paint. Null means no paint. */
export function isPaint(value: unknown): boolean {
  if (value === null) return true;
  if (!isRecord(value)) return false;
  switch (value.type) {
    case 'solid':
      return isColored(value);
    case 'linear':
    case 'radial':
      return (
        Array.isArray(value.stops) &&
        value.stops.every(isStop) &&
        hasNumbers(value, ['angle', 'x1', 'y1', 'x2', 'y2', 'aspect', 'focalRadius']) &&
        (value.focal == null || isNumberList(value.focal))
      );
    case 'freeform':
      return (
        Array.isArray(value.points) &&
        value.points.every(isFreeformPoint) &&
        (value.frame === undefined || isMatrix(value.frame))
      );
    case 'pattern':
      return isText(value.id) && (value.transform === undefined || isMatrix(value.transform));
    default:
      return isText(value.type);
  }
}

const isColored = (value: Raw) => isColor(value.color) && hasNumbers(value, ['opacity', 'tint']);

const isStop = (value: unknown) =>
  isRecord(value) && isFiniteNumber(value.offset) && isColored(value) && hasNumbers(value, ['midpoint']);

const isFreeformPoint = (value: unknown) =>
  isRecord(value) &&
  isFiniteNumber(value.x) &&
  isFiniteNumber(value.y) &&
  isColored(value) &&
  hasNumbers(value, ['spread']);
