import { type Needs, needsOf } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';

/** Matches keys that may hold references. A full search would slow down dragging a color. */
const NAMES = /(Id|id|brush|brushes|Style)":/;

/** Returns the inks, patterns and brushes that a value refers to, as the `needs` field of a step. */
export function neededBy(doc: Document, value: unknown): { needs?: Needs } {
  if (!NAMES.test(JSON.stringify(value))) return {};
  const { source, assets = {}, ...lists } = needsOf(doc, value);
  const hasAssets = Object.keys(assets).length > 0;
  if (!hasAssets && !Object.keys(lists).length) return {};
  return { needs: { ...lists, ...(hasAssets && { assets }), source } };
}
