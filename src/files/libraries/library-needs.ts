import { type Definition, type Needs, needsOf } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import { mapRecords } from '../../core/document/named-records';
import { isSoundSubtree } from '../format/check-nodes';
import { soundDefinitions } from '../format/check-root';
import { isRecord, isText, type Raw } from '../format/check-values';
import { rootChecks } from '../format/node-checks';
import { soundAssets } from '../format/validate-data';

/** A library item with the definitions that it needs in a document. */
export type WithNeeds<T> = T & { needs?: Needs };

/**
 * Prepares items for a library outside of any document. The first item carries the definitions that all of
 * them need, such as inks, patterns, and brushes.
 */
export function packItems<T extends object>(doc: Document, items: readonly T[]): WithNeeds<T>[] {
  const { source: _, assets, ...lists } = needsOf(doc, items);
  // The needs also include the items themselves.
  const own = new Set(items.map(item => (item as { id?: string }).id));
  const others = Object.entries(lists).map(([kind, definitions]) => [
    kind,
    (definitions as readonly Definition[]).filter(({ id }) => !own.has(id)),
  ]);
  const needs: Needs = {
    ...Object.fromEntries(others.filter(([, list]) => list.length)),
    ...(assets && Object.keys(assets).length && { assets }),
  };
  return items.map((item, i) => (i || !Object.keys(needs).length ? item : { ...item, needs }));
}

/** Returns the definitions in a stored library, checked like those of a file. */
export function readNeeds(items: readonly unknown[]): Needs {
  const [first] = items;
  const given = isRecord(first) && isRecord(first.needs) ? first.needs : {};
  const texts = isRecord(given.textStyles) ? given.textStyles : {};
  const symbols = (Array.isArray(given.symbols) ? given.symbols : []).filter(isSoundSubtree);
  const checked = ['graphDesigns', 'variables'].map(key => [key, rootChecks.get(key)?.(given[key])]);
  return {
    ...soundDefinitions({ charStyles: texts.char, paraStyles: texts.para, ...given }),
    ...Object.fromEntries(checked.filter(([, list]) => Array.isArray(list))),
    ...(symbols.length && {
      symbols: symbols.map(({ root, nodes }) => ({ id: root, name: nodes[0].name, root, nodes })),
    }),
    ...(isRecord(given.assets) && { assets: Object.fromEntries(soundAssets(given.assets)) }),
  };
}

/**
 * Removes links to swatches that aren't included in `needs`. In the target document, the same ids could
 * belong to other swatches.
 */
export function withoutForeignLinks<T>(items: T, { swatches = [] }: Needs): T {
  const known = new Set(swatches.map(({ id }) => id));
  return mapRecords(items, record => {
    const { swatchId, tint: _, ...own } = record as Raw;
    return isText(swatchId) && !known.has(swatchId) ? own : record;
  });
}
