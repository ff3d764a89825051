import { clamp } from '../../base/numbers';
import type { Node } from '../../core/document/node';
import { repairTree } from '../../core/document/repair-tree';
import { PATTERN_DEFAULTS, type PatternSwatch } from '../../engines/paint/pattern-definitions';
import { checkNode } from './check-nodes';
import { isFlag, isRecord, isText, type Raw } from './check-values';

const CHOICES: Readonly<Record<string, readonly string[]>> = {
  tileType: ['grid', 'brickRow', 'brickColumn', 'hexColumn', 'hexRow'],
  overlapH: ['left', 'right'],
  overlapV: ['top', 'bottom'],
};
const MAX_TILE = 1e5;

/** Checks an untrusted pattern and replaces invalid options. Returns null if it isn't a pattern. */
export function readPattern(value: unknown): PatternSwatch | null {
  if (!isRecord(value) || !isText(value.id) || !value.id || !isRecord(value.art)) return null;
  const options = Object.entries(PATTERN_DEFAULTS).map(([key, usual]) => [
    key,
    isSound(key, value[key], usual) ? value[key] : usual,
  ]);
  const { width, height, ...rest } = Object.fromEntries(options) as Omit<PatternSwatch, 'id' | 'art'>;
  const art = readArt(value.art);
  if (!art) return null;
  const size = (length: number) => clamp(length, 0.001, MAX_TILE);
  return {
    id: value.id,
    ...rest,
    width: size(width),
    height: size(height),
    art,
    ...(isRecord(value.preview) && { preview: value.preview }),
  };
}

function isSound(key: string, value: unknown, usual: string | number | boolean): boolean {
  if (CHOICES[key]) return CHOICES[key].includes(value as string);
  if (typeof usual === 'number') return Number.isFinite(value);
  return typeof usual === 'boolean' ? isFlag(value) : isText(value);
}

/** Checks artwork that isn't part of the layers. Returns a valid tree, or null. */
export function readArt({ roots, nodes: given }: Raw): PatternSwatch['art'] | null {
  const records = isRecord(given) ? Object.values(given) : Array.isArray(given) ? given : [];
  const nodes = new Map<string, Node>();
  for (const record of records) {
    const node = checkNode(record);
    if (node && isText(node.id)) nodes.set(node.id, node);
  }
  try {
    repairTree(nodes);
  } catch {
    // It is nested too deeply.
    return null;
  }
  const inner = new Set([...nodes.values()].flatMap(node => node.children ?? []));
  const isRoot = (id: unknown): id is string => isText(id) && nodes.has(id) && !inner.has(id);
  return {
    roots: Array.isArray(roots) ? [...new Set(roots.filter(isRoot))] : [],
    nodes: [...nodes.values()],
  };
}
