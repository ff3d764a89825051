import { isFiniteNumber } from '../../base/numbers';
import {
  type Field,
  hasNumbers,
  isMatrix,
  isRecord,
  isText,
  mended,
  type Raw,
} from '../../files/format/check-values';
import { readArt } from '../../files/format/read-pattern';
import { MOST_CELLS } from './graph-data';
import { GRAPH_TYPES } from './graph-record';

/** Numbers out of range are kept: `graphOptions` clamps them when they are read. */
const FIELDS: readonly Field[] = [
  ['type', value => (GRAPH_TYPES as unknown[]).includes(value), undefined],
  ['decimal', value => value === '.' || value === ',', undefined],
  ['options', areOptions, undefined],
  ['frame', value => hasNumbers(value, ['w', 'h']), undefined],
  ['matrix', isMatrix, undefined],
  ['lineScale', value => isFiniteNumber(value) && value > 0, undefined],
];

/** Replaces invalid fields of a graph record. */
export function withSoundGraph(node: Raw): Raw {
  const live = node.live as Raw | undefined;
  if (live?.kind !== 'graph') return node;
  const sound = mended(live, FIELDS);
  const data = soundTable(sound.data);
  if (data === sound.data) return sound === live ? node : { ...node, live: sound };
  return { ...node, live: { ...sound, data } };
}

function areOptions(value: unknown): boolean {
  if (!isRecord(value)) return false;
  const { series } = value;
  const parts = [value.value, value.category, series, ...(isRecord(series) ? Object.values(series) : [])];
  return parts.every(part => part === undefined || isRecord(part));
}

function soundTable(data: unknown): unknown {
  if (!Array.isArray(data) || cellsOf(data) > MOST_CELLS) return [];
  if (data.every(row => Array.isArray(row) && row.every(isText))) return data;
  return data.map(row =>
    Array.isArray(row) ? row.map(cell => (isText(cell) || typeof cell === 'number' ? String(cell) : '')) : [],
  );
}

/** The number of cells after all rows are padded to the length of the longest. */
const cellsOf = (rows: readonly unknown[]): number =>
  rows.length * rows.reduce<number>((most, row) => Math.max(most, Array.isArray(row) ? row.length : 0), 0);

/** Returns the valid graph designs of a document; drops those without artwork or bounds. */
export function soundGraphDesigns(value: unknown): unknown {
  if (!Array.isArray(value)) return undefined;
  return value.flatMap(design => {
    if (!isRecord(design) || !isText(design.id) || !isText(design.name)) return [];
    const { bounds, root } = design;
    const art = readArt({ roots: [root], nodes: design.nodes });
    if (
      !art?.roots.length ||
      !isRecord(bounds) ||
      !['x', 'y', 'w', 'h'].every(key => isFiniteNumber(bounds[key]))
    )
      return [];
    return [{ ...design, nodes: art.nodes }];
  });
}
