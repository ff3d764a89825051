import type { Patches } from '../../core/bounds/transform-nodes';
import type { CopyHook } from '../../core/document/copy-subtrees';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { NodeStates } from '../../core/document/history';
import type { Node, NodePatch } from '../../core/document/node';
import type { Anchor } from '../../core/geometry/types';
import { VirtualDocument } from '../../core/live/virtual-document';
import {
  type DimensionNode,
  type DimensionRef,
  dimensionsIn,
  type HeldPoint,
  isDimension,
} from './dimension-record';
import { attachmentOf, holdsOf, ownPoints } from './held-points';
import { letGoOfUnmoved } from './transform-dimension';

/** Dimensions that are moved without what they measure let go of it; the others stay with it. */
export function settleMovedDimensions(doc: DocumentView, patches: Patches): void {
  for (const [id, patch] of patches) {
    const node = doc.get(id);
    const holds = isDimension(node) && letGoOfUnmoved(node, held => patches.has(held));
    if (holds) patches.set(id, { ...patch, attach: attachmentOf(id, holds) } as NodePatch);
  }
}

/** Copies hold on to what was copied with them, and stay in their place where that is nothing. */
export const DIMENSION_COPIES: CopyHook = {
  links: [],
  detach: (doc, nodes) =>
    [...nodes.values()].flatMap(node => {
      if (!isDimension(node) || !node.attach) return [];
      const holds = holdsOf(node).filter(([, { id }]) => nodes.has(id));
      return { ...node, ...ownPoints(doc, node), attach: attachmentOf(node.id, holds) } as Node;
    }),
  relink(copy, copyOf) {
    if (!isDimension(copy) || !copy.attach) return copy;
    const holds = holdsOf({ ...copy, id: copy.attach.of }).flatMap(
      ([part, ref]): [HeldPoint, DimensionRef][] => {
        const id = copyOf(ref.id);
        return id ? [[part, { ...ref, id }]] : [];
      },
    );
    return { ...copy, attach: attachmentOf(copy.id, holds) };
  },
};

/**
 * At the end of a step, has dimensions follow what became of the places that they hold on to: an anchor may have another
 * number now. Where one is gone, the dimension stays as it was with it.
 */
export function keepHolds(doc: Document, before: NodeStates): void {
  const isAffected = [...before].some(
    ([id, old]) => old && !isDimension(old) && mayLosePlaces(old, doc.get(id)),
  );
  if (!isAffected) return;
  for (const node of dimensionsIn(doc)) {
    const patch = followPlaces(doc, node, before);
    if (patch) doc.update(node.id, patch as NodePatch);
  }
}

const mayLosePlaces = (old: Node, now: Node | undefined): boolean =>
  !now || (old.type === 'path' && (now.type !== 'path' || now.anchors !== old.anchors));

function followPlaces(doc: Document, node: DimensionNode, before: NodeStates): Partial<DimensionNode> | null {
  const gone = new Map<string, Node>();
  const holds = holdsOf(node);
  const staying = holds.flatMap((hold): typeof holds => {
    const [part, ref] = hold;
    const old = before.get(ref.id);
    if (!old) return [hold];
    const now = doc.get(ref.id);
    if (now && !('anchor' in ref)) return [hold];
    const anchor =
      now?.type === 'path' && old.type === 'path' && 'anchor' in ref
        ? anchorNow(old.anchors, now.anchors, ref.anchor)
        : -1;
    if (anchor >= 0) return [[part, { id: ref.id, anchor }]];
    gone.set(old.id, old);
    return [];
  });
  if (gone.size)
    return { ...ownPoints(new VirtualDocument(doc, gone), node), attach: attachmentOf(node.id, staying) };
  const isSame = staying.every(
    ([, ref], i) => !('anchor' in ref) || ref.anchor === (holds[i][1] as typeof ref).anchor,
  );
  return isSame ? null : { attach: attachmentOf(node.id, staying) };
}

/** The number that an anchor has after a change of its path; -1 when there is none in its place. */
function anchorNow(old: readonly Anchor[], now: readonly Anchor[], index: number): number {
  if (old === now || (old.length === now.length && !isReordered(old, now))) return index;
  const place = old[index];
  return place ? now.findIndex(anchor => placeKey(anchor) === placeKey(place)) : -1;
}

/** Whether the anchors are in their old places, but in another order. */
function isReordered(old: readonly Anchor[], now: readonly Anchor[]): boolean {
  if (now.every((anchor, i) => placeKey(anchor) === placeKey(old[i]))) return false;
  const places = new Set(old.map(placeKey));
  return now.every(anchor => places.has(placeKey(anchor)));
}

const placeKey = ({ x, y }: Anchor): string => `${Math.round(x * 1e5)} ${Math.round(y * 1e5)}`;
