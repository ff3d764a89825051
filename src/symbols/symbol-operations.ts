import { freeFromPage } from '../core/bounds/free-from-page';
import { idsBounds } from '../core/bounds/node-bounds';
import { transformNodes } from '../core/bounds/transform-nodes';
import { copyName } from '../core/document/definitions';
import type { Document } from '../core/document/document';
import type { Node, NodePatch } from '../core/document/node';
import {
  isInstance,
  makeInstance,
  SYMBOLS_NODE_ID,
  type SymbolDefinition,
  type SymbolInstance,
  type SymbolKind,
} from '../core/document/symbol-records';
import { translateMatrix } from '../core/geometry/matrix';
import { handUpWrap } from '../editing/operations/selected-objects';
import { patternsOf } from '../engines/paint/pattern-definitions';
import { withoutInstances } from '../paint/patterns/without-instances';
import { partThreads } from '../type/stories/edit-threads';
import { defaultSlice9 } from './model/nine-slice';
import { type RegistrationCode, registrationPoint } from './model/symbol-bounds';
import {
  changeInstances,
  createSymbol,
  getSymbol,
  instancesElsewhere,
  isPlacedInArtwork,
  symbolDefinitions,
  symbolInstances,
  symbolsNode,
  updateSymbolDefinition,
} from './model/symbol-store';
import { breakInstanceLink } from './place-instance';

/** The following functions must run inside a transaction. */

export interface SymbolFromArt {
  name?: string | null;
  kind?: SymbolKind;
  registration?: RegistrationCode | null;
  slice9?: boolean;
  pixelAlign?: boolean;
  /** If false, the artwork is copied and stays unchanged. */
  replace?: boolean;
}

/** Creates a symbol from objects and replaces them with an instance. */
export function newSymbolFromSelection(
  doc: Document,
  ids: readonly string[],
  options: SymbolFromArt = {},
): { def: SymbolDefinition; instance: SymbolInstance | null } | null {
  const art = doc.sortByPaintOrder(ids.filter(id => doc.has(id)));
  if (!art.length) return null;
  const { name = 'New Symbol', kind, registration, slice9, pixelAlign, replace = true } = options;
  const bounds = idsBounds(doc, art);
  const { id } = createSymbol(doc, {
    name,
    kind,
    pixelAlign,
    reg: registrationPoint(bounds, registration ?? 'cc'),
    slice9: slice9 && bounds ? defaultSlice9(bounds) : null,
  });
  let instance: SymbolInstance | null = null;
  if (replace) {
    const top = art.at(-1)!;
    const parent = doc.parentOf(top)!;
    instance = doc.insert(makeInstance(id), parent.id, parent.children!.indexOf(top) + 1) as SymbolInstance;
    partThreads(doc, art);
    doc.moveAll(art, id);
    handUpWrap(doc, art, instance.id);
  } else doc.insertAll(doc.cloneSubtrees(art), id);
  freeFromPage(doc, getSymbol(doc, id)!.children);
  return { def: getSymbol(doc, id)!, instance };
}

/** Replaces a symbol's artwork with a copy of other objects, centered at the registration point. */
export function redefineSymbol(
  doc: Document,
  symbolId: string,
  ids: readonly string[],
): SymbolDefinition | null {
  const definition = getSymbol(doc, symbolId);
  const isOther = (id: string) => doc.has(id) && id !== symbolId && !doc.isAncestor(symbolId, id);
  const art = doc.sortByPaintOrder(ids.filter(isOther));
  if (!definition || !art.length) return null;
  const { reg, slice9 } = definition.symbolDef;
  const bounds = idsBounds(doc, art);
  const copies = doc.cloneSubtrees(art);
  doc.removeAll(definition.children);
  const inserted = doc.insertAll(copies, symbolId).map(({ id }) => id);
  if (bounds) {
    const move = translateMatrix(reg.x - bounds.x - bounds.w / 2, reg.y - bounds.y - bounds.h / 2);
    transformNodes(doc, inserted, move, { asSeen: true });
  }
  const placed = idsBounds(doc, inserted);
  if (slice9) updateSymbolDefinition(doc, symbolId, { slice9: placed && defaultSlice9(placed) });
  // The overrides refer to parts that no longer exist.
  changeInstances(doc, symbolId, ({ overrides }) => (overrides ? { overrides: undefined } : null));
  return getSymbol(doc, symbolId);
}

/** Creates a copy of a symbol and lists it after the original. */
export function duplicateSymbol(doc: Document, symbolId: string): SymbolDefinition | null {
  const definition = getSymbol(doc, symbolId);
  if (!definition) return null;
  const { kind, reg, slice9, pixelAlign } = definition.symbolDef;
  const place = symbolsNode(doc)!.children.indexOf(symbolId);
  const copy = createSymbol(doc, {
    name: copyName(definition.name, symbolDefinitions(doc)),
    kind,
    reg,
    slice9,
    pixelAlign,
    ...(place >= 0 && { index: place + 1 }),
  });
  doc.insertAll(doc.cloneSubtrees(definition.children), copy.id);
  return getSymbol(doc, copy.id);
}

/**
 * Deletes symbols. Their instances, including those in other symbols, are deleted or become plain artwork.
 */
export function deleteSymbols(
  doc: Document,
  ids: readonly string[],
  { instances = 'expand' }: { instances?: 'expand' | 'delete' } = {},
): void {
  const leaving = new Set(ids);
  takeFromElsewhere(doc, leaving, instances);
  // Repeat, because expanded artwork may contain instances of other deleted symbols.
  for (;;) {
    const shown = symbolInstances(doc).filter(
      ({ id, symbol }) => leaving.has(symbol) && (isPlacedInArtwork(doc, id) || !isInside(doc, id, leaving)),
    );
    if (!shown.length) break;
    if (instances === 'delete') doc.removeAll(shown.map(({ id }) => id));
    else for (const { id } of shown) if (!breakInstanceLink(doc, id)) doc.remove(id);
  }
  doc.removeAll(ids);
}

/**
 * Removes instances from patterns and opacity masks. In masks they always become plain artwork, because an
 * empty mask would hide its object.
 */
function takeFromElsewhere(
  doc: Document,
  leaving: ReadonlySet<string>,
  instances: 'expand' | 'delete',
): void {
  if (!instancesElsewhere(doc).some(({ symbol }) => leaving.has(symbol))) return;
  const isLeaving = (node: Node | undefined) => isInstance(node) && leaving.has(node.symbol);
  const patterns = patternsOf(doc).map(pattern => {
    const { art } = pattern;
    if (!art.nodes.some(isLeaving)) return pattern;
    if (instances === 'expand') return { ...pattern, art: withoutInstances(doc, art, leaving) };
    const gone = new Set(art.nodes.filter(isLeaving).map(({ id }) => id));
    const stays = (id: string) => !gone.has(id);
    const nodes = art.nodes.flatMap(node => {
      if (!stays(node.id)) return [];
      return node.children ? ({ ...node, children: node.children.filter(stays) } as Node) : node;
    });
    return { ...pattern, art: { roots: art.roots.filter(stays), nodes } };
  });
  const masks = new Map<string, NodePatch>();
  for (const { id, opacityMask } of doc.nodes.values()) {
    if (!opacityMask?.art.nodes.some(isLeaving)) continue;
    const { root, nodes } = opacityMask.art;
    const art = withoutInstances(doc, { roots: [root], nodes }, leaving);
    masks.set(id, { opacityMask: { ...opacityMask, art: { root, nodes: art.nodes } } });
  }
  doc.updateRoot({ patterns });
  doc.updateAll(masks);
}

/** Returns whether a node is inside one of the symbols. */
export function isInside(doc: Document, id: string, symbols: ReadonlySet<string>): boolean {
  return doc.ancestors(id).some(node => symbols.has(node.id));
}

/** Sorts the symbols by name, with numbers in numerical order. */
export function sortSymbolsByName(doc: Document): void {
  const store = symbolsNode(doc);
  if (!store) return;
  const byName = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });
  const nameOf = (id: string) => doc.get(id)?.name ?? '';
  doc.update(SYMBOLS_NODE_ID, {
    children: store.children.toSorted((a, b) => byName.compare(nameOf(a), nameOf(b))),
  });
}
