import { getOrMake } from '../../base/get-or-make';
import type { DocumentView } from '../../core/document/document-view';
import type { Mixed, Paint } from '../../core/document/paint-types';

/** Represents different values in a selection or text range. Check for it before reading `type`. */
export const MIXED: Mixed = 'mixed';

const matchKeys = new WeakMap<Paint, string>();

/**
 * Returns a key that is equal for paints that look the same as a swatch. Ignores swatch links and gradient
 * positions. Cached per record.
 */
export function swatchMatchKey(paint: Paint): string {
  return getOrMake(matchKeys, paint, () => canonicalText(bareLook(paint)));
}

/** Returns the swatch of a paint: the linked one, or else the first that looks the same. */
export function matchingSwatchId(doc: DocumentView, paint: Paint | null | undefined): string | null {
  if (!paint) return null;
  const swatches = doc.root.swatches;
  const linked = 'swatchId' in paint && swatches.find(swatch => swatch.id === paint.swatchId);
  const match = linked || swatches.find(swatch => looksLike(swatch.paint, paint));
  return match ? match.id : null;
}

function looksLike(a: Paint | null, b: Paint): boolean {
  if (!a || a.type !== b.type) return false;
  if (a.type === 'solid' && b.type === 'solid') return a.color.toLowerCase() === b.color.toLowerCase();
  if (a.type === 'pattern' && b.type === 'pattern') return a.id === b.id;
  return swatchMatchKey(a) === swatchMatchKey(b);
}

function bareLook(paint: Paint): object {
  const look: Record<string, unknown> = { ...paint };
  const ignored = ['swatchId', 'strokeApply'];
  if (paint.type === 'linear' || paint.type === 'radial') ignored.push('x1', 'y1', 'x2', 'y2');
  for (const field of ignored) look[field] = undefined;
  return look;
}

/** Serializes a value with sorted keys, so that equal values have equal texts. */
function canonicalText(value: object): string {
  return JSON.stringify(value, (_key, part) =>
    part && typeof part === 'object' && !Array.isArray(part)
      ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => (a < b ? -1 : 1)))
      : part,
  );
}
