/*
 * Cleans raw perspective data of nodes and grids, so that later code meets only fields of the
 * expected kind. A broken plane or position costs the group its live data, while a broken grid
 * field costs only that field. Both functions return the very object they were given when nothing
 * is wrong, and the node check relies on this to see whether it must copy.
 */
import { isFiniteNumber } from '../../base/numbers';
import { isColor } from '../../files/format/check-paints';
import { isMatrix, isRecord, isText, type Raw } from '../../files/format/check-values';
import { isPerspectivePlane, isPerspectiveType, PERSPECTIVE_PLANES } from './perspective-grid';

/** Turns perspective groups with invalid fields into plain groups. */
export function withSoundAttachment(node: Raw): Raw {
  const live = node.live as Raw | undefined;
  if (live?.kind !== 'perspective') return node;
  const { plane, offset, ox, oy } = live;
  const isSound =
    isPerspectivePlane(plane) &&
    isFiniteNumber(ox) &&
    isFiniteNumber(oy) &&
    (offset === undefined || isFiniteNumber(offset));
  if (!isSound) return { ...node, live: undefined };
  const grid = live.grid && soundPerspective(live.grid);
  // A page matrix is kept only beside a usable grid; without one it is dropped too.
  const page = grid && isMatrix(live.page) ? live.page : undefined;
  return grid === live.grid && page === live.page ? node : { ...node, live: { ...live, grid, page } };
}

const NUMBERS = ['ox', 'oy', 'horizon', 'cell', 'opacity', 'scale', 'every', 'vx', 'dist', 'px', 'vl', 'vr'];

const isNumbers = (value: unknown): boolean => isRecord(value) && Object.values(value).every(isFiniteNumber);

/**
 * Removes invalid fields of a stored grid, which then get their defaults. Numbers out of range are kept,
 * because they are clamped when they are read.
 */
export function soundPerspective(value: unknown): unknown {
  if (!isRecord(value) || !isPerspectiveType(value.type)) return undefined;
  const checks: [string, (value: unknown) => boolean][] = [
    ...NUMBERS.map((key): [string, typeof isFiniteNumber] => [key, isFiniteNumber]),
    ['extent', isNumbers],
    ['planes', isNumbers],
    ['v3', isNumbers],
    ['units', isText],
    ['name', isText],
    [
      'colors',
      colors => isRecord(colors) && PERSPECTIVE_PLANES.every(plane => isColor(colors[plane] ?? '#000000')),
    ],
  ];
  // A missing field passes, and one bad value removes its whole field: a single invalid color
  // drops all of `colors`.
  const bad = checks.filter(([key, isSound]) => value[key] !== undefined && !isSound(value[key]));
  if (!bad.length) return value;
  const sound = { ...value };
  for (const [key] of bad) delete sound[key];
  return sound;
}
