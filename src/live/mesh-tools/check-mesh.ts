/*
 * Decides whether a mesh read from a file can be used. Damage to the grid, its coordinates or its
 * colors rejects the whole mesh, while a bad color link only costs the point that link.
 */
import { isFiniteNumber } from '../../base/numbers';
import { isHexColor } from '../../engines/paint/color';
import { isPaint } from '../../files/format/check-paints';
import { hasNumbers, isRecord, isText, type Raw } from '../../files/format/check-values';

const [ACROSS, DOWN] = [
  ['x', 'lx', 'rx', 'ux', 'dx'],
  ['y', 'ly', 'ry', 'uy', 'dy'],
];
const PLACES = [...ACROSS, ...DOWN];

/** Maximum size in points, larger than any artboard. Larger patches would take minutes to draw. */
const MAX_LENGTH = 2e6;

/**
 * Measures handles along with the points, since they shape the patches too. The casts hold because
 * the caller has already checked that these values are numbers.
 */
function isWithinReach(points: readonly Raw[]): boolean {
  return [ACROSS, DOWN].every(keys => {
    let [least, most] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
    for (const point of points)
      for (const key of keys) {
        least = Math.min(least, point[key] as number);
        most = Math.max(most, point[key] as number);
      }
    return most - least <= MAX_LENGTH;
  });
}

/** Validates an imported mesh. Returns null unless there is a valid point for every crossing of its grid. */
export function checkMesh(node: Raw): Raw | null {
  const { rows, cols, points } = node;
  const isSize = (value: unknown): value is number => Number.isInteger(value) && (value as number) >= 1;
  if (!isSize(rows) || !isSize(cols) || !Array.isArray(points)) return null;
  // `hasNumbers` comes first, as the lookups after it need the point to be a record.
  const isSound = (point: unknown) =>
    hasNumbers(point, ['a']) &&
    PLACES.every(key => isFiniteNumber(point[key])) &&
    isText(point.c) &&
    isHexColor(point.c);
  // A grid has one more line than cells each way: 4 rows and 4 columns need 25 points. The reach
  // is tested last because it calculates with the coordinates.
  if (points.length !== (rows + 1) * (cols + 1) || !points.every(isSound) || !isWithinReach(points))
    return null;
  const isLinked = ({ link }: Raw) =>
    link === undefined || (isRecord(link) && isPaint({ ...link, type: 'solid' }));
  // Copies the node only if a link has to go. The point keeps its own color `c`, which has been
  // validated above.
  return points.every(isLinked)
    ? node
    : { ...node, points: points.map(point => (isLinked(point) ? point : { ...point, link: undefined })) };
}
