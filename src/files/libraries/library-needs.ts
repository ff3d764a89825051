import { type Definition, type Needs, needsOf } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import { mapRecords } from '../../core/document/named-records';
import { isSoundSubtree } from '../format/check-nodes';
import { soundDefinitions } from '../format/check-root';
import { isRecord, isText, type Raw } from '../format/check-values';
import { rootChecks } from '../format/node-checks';
import { soundAssets } from '../format/validate-data';

/** An item of a library with what it needs in a document that it is taken to. */
export type WithNeeds<T> = T & { needs?: Needs };

/**
 * Items as a library keeps them outside of any document: the first one brings along the inks, patterns, brushes and the like
 * that all of them need.
 */
export function packItems<T extends object>(doc: Document, items: readonly T[]): WithNeeds<T>[] {
  const { source: _, assets, ...lists } = needsOf(doc, items);
  // The items name themselves, too.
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

/** What the items of a stored library bring along, checked like a document from outside. */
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

/** The same items with colours that follow only swatches which come with them: others would be those of strangers. */
export function withoutForeignLinks<T>(items: T, { swatches = [] }: Needs): T {
  const known = new Set(swatches.map(({ id }) => id));
  return mapRecords(items, record => {
    const { swatchId, tint: _, ...own } = record as Raw;
    return isText(swatchId) && !known.has(swatchId) ? own : record;
  });
}
