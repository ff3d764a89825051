import { deepEqual } from '../../base/equal';
import type { AppearanceItem, Effect } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { hasGradientVector, isGradientPaint } from '../../engines/paint/gradient';

/**
 * Ignored when paints are compared: colors are compared by appearance and not by swatch, and gradients and
 * patterns regardless of their position.
 */
const NOT_SEEN_OF_PAINTS: ReadonlySet<string> = new Set([
  'swatchId',
  'cmyk',
  'mode',
  'transform',
  'frame',
  'x1',
  'y1',
  'x2',
  'y2',
]);
/** Also ignores the angle, for paints that were rotated with their object. */
const NOT_SEEN_OF_PLACED: ReadonlySet<string> = new Set([...NOT_SEEN_OF_PAINTS, 'angle']);
const NOT_SEEN_OF_EFFECTS: ReadonlySet<string> = new Set(['id']);

/** Whether two values of a style field look the same. */
export function looksSame(key: string, a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (key === 'fill' || key === 'stroke') return isSamePaint(a as Paint, b as Paint);
  if (key === 'effects') return areSameEffects(a as Effect[], b as Effect[]);
  return deepEqual(a, b);
}

function isSamePaint(a: Paint | null | undefined, b: Paint | null | undefined): boolean {
  if (!a || !b) return !a && !b;
  const isPlaced = [a, b].some(paint => isGradientPaint(paint) && hasGradientVector(paint));
  return isEqualBut(a, b, isPlaced ? NOT_SEEN_OF_PLACED : NOT_SEEN_OF_PAINTS);
}

function areSameEffects(a: readonly Effect[] = [], b: readonly Effect[] = []): boolean {
  return a.length === b.length && a.every((effect, i) => isEqualBut(effect, b[i], NOT_SEEN_OF_EFFECTS));
}

/** Whether two appearance stacks look the same. */
export function isSameAppearance(
  a: readonly AppearanceItem[] = [],
  b: readonly AppearanceItem[] = [],
): boolean {
  return a === b || (a.length === b.length && a.every((item, i) => isSameItem(item, b[i])));
}

const LOOKS = ['fill', 'stroke', 'effects'] as const;
const LOOK_FIELDS: ReadonlySet<string> = new Set(LOOKS);

function isSameItem(a: AppearanceItem, b: AppearanceItem): boolean {
  return isEqualBut(a, b, LOOK_FIELDS) && LOOKS.every(key => looksSame(key, a[key], b[key]));
}

/** Compares two records except for some fields. Undefined values count as missing. */
function isEqualBut(a: object, b: object, fields: ReadonlySet<string>): boolean {
  const [left, right] = [a, b] as Record<string, unknown>[] as [
    Record<string, unknown>,
    Record<string, unknown>,
  ];
  for (const key in left)
    if (left[key] !== right[key] && !fields.has(key) && !deepEqual(left[key], right[key])) return false;
  for (const key in right)
    if (left[key] === undefined && right[key] !== undefined && !fields.has(key)) return false;
  return true;
}
