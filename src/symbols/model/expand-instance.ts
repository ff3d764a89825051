import { type Patches, transformNode } from '../../core/bounds/transform-nodes';
import { ENLARGED } from '../../core/bounds/transform-options';
import { linkCopies, relinked } from '../../core/document/copy-subtrees';
import { createGroup } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import { newVirtualId } from '../../core/document/ids';
import type { Node } from '../../core/document/node';
import {
  isInstance,
  isSymbolDefinition,
  type SymbolDefinition,
  type SymbolInstance,
} from '../../core/document/symbol-records';
import { IDENTITY_MATRIX, isIdentityMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { standInGroup } from '../../core/live/expand-live';
import { GenerationLimitError } from '../../core/live/generation-count';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import { activePathEffects } from '../../core/live/path-effects';
import { virtualDocument } from '../../core/live/virtual-document';
import { mostInstanceNodes } from './instance-limit';
import { applyInstanceOverrides, type InstanceLook, instanceLook } from './instance-look';
import { applyNineSlice, nineSliceMap } from './nine-slice';
import { symbolDependencies, symbolState } from './symbol-dependencies';
import { getSymbol, masterArt } from './symbol-store';

/** For each generated instance, the symbols that contain it. */
const chains = new WeakMap<Node, readonly string[]>();

/**
 * Returns the id of the symbol's node that a generated node represents. `newVirtualId` puts this id first.
 */
export function masterOf({ id }: Node): string | undefined {
  const end = id.lastIndexOf('~');
  return end < 0 ? undefined : id.slice(0, end);
}

/**
 * Returns the symbols that contain an instance. An instance of one of them would be recursive and draws
 * nothing.
 */
export function expansionChain(instance: Node): readonly string[] {
  return chains.get(instance) ?? [];
}

/** Copies the list of containing symbols from an instance to its stand-in. */
export function takeExpansionChain(standIn: Node, instance: Node): void {
  const chain = chains.get(instance);
  if (chain) chains.set(standIn, chain);
}

/**
 * Returns copies of a symbol's artwork as displayed by an instance, in the coordinates of the instance's
 * parent.
 */
export function expandInstance(doc: DocumentView, instance: SymbolInstance): GeneratedArtwork {
  const definition = getSymbol(doc, instance.symbol);
  const chain = expansionChain(instance);
  if (!definition || chain.includes(definition.id)) return { items: [] };
  const { size } = symbolState(doc, definition.id);
  if (!chain.length && size > mostInstanceNodes(doc, size))
    throw new GenerationLimitError(
      `The symbol "${definition.name}" holds so many objects, counting the symbols in it, that it cannot be drawn.`,
    );
  const look = instanceLook(instance, definition);
  const art = look ? restyled(doc, definition, look) : doc;
  const patches = placed(art, definition, instance.transform ?? IDENTITY_MATRIX);
  const inner = [...chain, definition.id];
  const extra = new Map<string, Node>();
  const copies = new Map<string, string>();
  const copy = (id: string, parent: string): string[] => {
    const record = art.get(id);
    // Skip another symbol that is being edited inside this one.
    if (!record || isSymbolDefinition(record)) return [];
    const copyId = newVirtualId(id);
    copies.set(id, copyId);
    const children = record.children?.flatMap(child => copy(child, copyId));
    const made = {
      ...record,
      ...patches.get(id),
      id: copyId,
      parent,
      source: instance.source ?? instance.id,
      ...(children && { children }),
    } as Node;
    const shown = record.live ? relinked(made, other => copies.get(other)) : made;
    extra.set(copyId, shown);
    if (isInstance(shown)) chains.set(shown, inner);
    return [copyId];
  };
  const effects = activePathEffects(instance);
  if (!effects) return { items: definition.children.flatMap(id => copy(id, instance.id)), extra };
  // Path effects apply to the artwork as a whole, so put it in a group.
  const whole = createGroup([], { id: newVirtualId(instance.id), parent: instance.id, effects });
  whole.children = definition.children.flatMap(id => copy(id, whole.id));
  return { items: [whole.id], extra: extra.set(whole.id, whole) };
}

/**
 * Returns the artwork for an instance that becomes plain objects. Nested instances stay, except recursive
 * ones: outside their symbol they would be drawn again, so they are expanded too.
 */
export function expandInstanceForGood(doc: DocumentView, instance: SymbolInstance): GeneratedArtwork {
  const { items, extra = new Map<string, Node>() } = expandInstance(doc, instance);
  for (const [id, linked] of linkCopies([...extra.values()], masterOf)) extra.set(id, linked);
  const art = virtualDocument(doc, extra);
  for (const node of [...extra.values()]) {
    if (!isInstance(node)) continue;
    const chain = expansionChain(node);
    if (!symbolDependencies(doc, node.symbol).some(({ id }) => chain.includes(id))) continue;
    const inner = expandInstanceForGood(art, node);
    for (const [id, each] of inner.extra ?? []) extra.set(id, each);
    const { id, parent } = node;
    extra.set(id, { ...standInGroup(node), id, parent, children: inner.items as string[] });
  }
  return { items, extra };
}

/** Returns the symbol's artwork with the instance's paints and strokes. */
function restyled(doc: DocumentView, definition: SymbolDefinition, look: InstanceLook): DocumentView {
  const changed = new Map<string, Node>();
  const visit = (node: Node): void => {
    const shown = applyInstanceOverrides(node, look);
    if (shown !== node) changed.set(node.id, shown);
    for (const id of node.children ?? []) {
      const child = doc.get(id);
      if (child) visit(child);
    }
  };
  for (const node of masterArt(doc, definition)) visit(node);
  return virtualDocument(doc, changed);
}

/** Returns the patches that transform the symbol's artwork to the position of the instance. */
function placed(doc: DocumentView, definition: SymbolDefinition, matrix: Readonly<Matrix>): Patches {
  const patches: Patches = new Map();
  const slices = nineSliceMap(doc, definition, matrix);
  if (!slices && isIdentityMatrix(matrix)) return patches;
  for (const node of masterArt(doc, definition)) {
    if (slices) applyNineSlice(doc, node, slices, patches);
    else transformNode(doc, node, matrix as Matrix, ENLARGED, patches);
  }
  return patches;
}
