import { isFiniteNumber } from '../../base/numbers';
import { isNumberList, isRecord, type Raw } from '../../files/format/check-values';

const PLACES = ['x', 'y', 'lx', 'ly', 'rx', 'ry', 'ux', 'uy', 'dx', 'dy'];

/** Turns envelopes with an invalid mesh or frame into plain groups of their contents. */
export function withSoundEnvelope(node: Raw): Raw {
  const live = node.live as Raw | undefined;
  if (live?.kind !== 'envelope') return node;
  const { mode, mesh, frame, warp, options } = live;
  const isSound =
    (mode === 'mesh' ? isMesh(mesh) : mode === 'warp') &&
    (frame == null || (isNumberList(frame) && frame.length >= 4)) &&
    [warp, options].every(part => part === undefined || isRecord(part));
  return isSound ? node : { ...node, live: undefined };
}

function isMesh(mesh: unknown): boolean {
  if (!isRecord(mesh)) return false;
  const { rows, cols, points, colStops, rowStops } = mesh;
  const isCount = (value: unknown): value is number => Number.isInteger(value) && (value as number) >= 1;
  return (
    isCount(rows) &&
    isCount(cols) &&
    Array.isArray(points) &&
    points.length === (rows + 1) * (cols + 1) &&
    points.every(point => isRecord(point) && PLACES.every(key => isFiniteNumber(point[key]))) &&
    [colStops, rowStops].every(stops => stops == null || isNumberList(stops))
  );
}
