import { type Needs, needsOf } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';

/** Where records name others; looking through all definitions would be felt while a colour is dragged. */
const NAMES = /(Id|id|brush|brushes|Style)":/;

/** The inks, patterns and brushes that a value names, as a member of the step that holds it. */
export function neededBy(doc: Document, value: unknown): { needs?: Needs } {
  if (!NAMES.test(JSON.stringify(value))) return {};
  const { source, assets = {}, ...lists } = needsOf(doc, value);
  const hasAssets = Object.keys(assets).length > 0;
  if (!hasAssets && !Object.keys(lists).length) return {};
  return { needs: { ...lists, ...(hasAssets && { assets }), source } };
}
