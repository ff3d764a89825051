import type { Patches } from '../../core/bounds/transform-nodes';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { NodeStates } from '../../core/document/history';
import type { Node, NodePatch } from '../../core/document/node';
import { isSymbolDefinition } from '../../core/document/symbol-records';
import { keepsAngles } from '../../core/geometry/matrix';
import type { Anchor, Matrix, Point } from '../../core/geometry/types';
import {
  type DimensionNode,
  type DimensionRef,
  dimensionsIn,
  type HeldPoint,
  isDimension,
} from './dimension-record';
import { distance } from './dimension-vectors';
import { attachmentOf, effectiveDimensionPoints, holdsOf, ownPoints } from './held-points';
import { transformDimension } from './transform-dimension';
import { turnBetween, turnedBox } from './turned-box';

/**
 * Detaches dimensions that are moved without any of the objects that they measure. All others stay attached:
 * if only one of the measured objects moves, the dimension shows the new length.
 */
export function settleMovedDimensions(doc: DocumentView, patches: Patches): void {
  for (const [id, patch] of patches) {
    const node = doc.get(id);
    const holds = isDimension(node) ? holdsOf(node) : [];
    if (!holds.length) continue;
    const points = effectiveDimensionPoints(doc, node as DimensionNode);
    const settled = holds.map(([part, ref]): (typeof holds)[number] => {
      const [held, moved] = [doc.get(ref.id), patches.get(ref.id)];
      if (!held || !moved || !('box' in ref)) return [part, ref];
      return [part, turnedBox(doc, ref, held, { ...held, ...moved } as Node, points[part]!)];
    });
    const isLeft = !holds.some(([, held]) => patches.has(held.id));
    if (isLeft || settled.some(([, ref], i) => ref !== holds[i][1]))
      patches.set(id, { ...patch, attach: attachmentOf(id, isLeft ? [] : settled) } as NodePatch);
  }
}

/**
 * Updates attached dimensions at the end of a step, as anchors may have new indexes. If an anchor is gone,
 * the point is detached at its last position. Also stores the current positions of the points, which copies
 * such as symbol instances and repeats are drawn from.
 */
export function keepHolds(doc: Document, before: NodeStates): void {
  for (const node of dimensionsIn(doc)) {
    const holds = holdsOf(node);
    if (!holds.length) continue;
    const now = holds.flatMap((hold): typeof holds => {
      const ref = refNow(doc, node, hold, before);
      return ref ? [[hold[0], ref]] : [];
    });
    const isSame = now.length === holds.length && now.every(([, ref], i) => ref === holds[i][1]);
    const followed = isSame ? node : { ...node, attach: attachmentOf(node.id, now) };
    const places = effectiveDimensionPoints(doc, followed);
    const isMoved = now.some(([part]) => distance(places[part]!, node[part] ?? places[part]!) > 1e-9);
    if (isSame && !isMoved) continue;
    const turn = isMoved && turnOfMeasured(doc, node, before);
    const { attach } = followed;
    if (turn) doc.update(node.id, { ...transformDimension(node, turn), attach } as NodePatch);
    else doc.update(node.id, { ...ownPoints(doc, followed), attach } as NodePatch);
  }
}

/**
 * Returns the rotation or reflection that was applied to everything that a dimension measures, or null for
 * any other change. The dimension is then transformed in the same way. Otherwise its line would cross the
 * objects.
 */
function turnOfMeasured(doc: Document, dimension: DimensionNode, before: NodeStates): Matrix | null {
  const held = holdsOf(dimension);
  if (held.length < (dimension.vertex ? 3 : 2)) return null;
  const [turn, ...others] = Array.from(new Set(held.map(([, { id }]) => id)), id => {
    const [old, now] = [before.get(id), doc.get(id)];
    return old && now ? turnBetween(old, now) : null;
  });
  // A triangle with a moved corner can look like a skewed one.
  if (!turn || !keepsAngles(turn)) return null;
  return others.every(other => other?.every((value, i) => Math.abs(value - turn[i]) < 1e-3)) ? turn : null;
}

/**
 * Returns a reference to the same place after a step. Null if the place is gone, or if the object and the
 * dimension are no longer in the same symbol.
 */
function refNow(
  doc: Document,
  dimension: DimensionNode,
  [part, ref]: [HeldPoint, DimensionRef],
  before: NodeStates,
): DimensionRef | null {
  const now = doc.get(ref.id);
  if (!now || symbolAround(doc, now) !== symbolAround(doc, dimension)) return null;
  const old = before.get(ref.id);
  if (!old) return ref;
  if ('box' in ref) {
    const point = ((before.get(dimension.id) as DimensionNode) ?? dimension)[part];
    return point ? turnedBox(doc, ref, old, now, point) : ref;
  }
  if (now.type !== 'path' || old.type !== 'path') return null;
  const anchor = anchorNow(old.anchors, now.anchors, ref.anchor, dimension[part]);
  if (anchor < 0) return null;
  return anchor === ref.anchor ? ref : { id: ref.id, anchor };
}

function symbolAround(doc: Document, node: Node): string | null {
  for (let up: Node | null | undefined = node; up; up = doc.parentOf(up.id))
    if (isSymbolDefinition(up)) return up.id;
  return null;
}

/**
 * Returns the new index of an anchor after its path has changed, or -1 if it is gone. The index changes only
 * if the path has other anchors or another order; the anchor is then found by its position.
 */
function anchorNow(
  old: readonly Anchor[],
  now: readonly Anchor[],
  index: number,
  measured: Point | undefined,
): number {
  // A dimension that was turned with its path is still at the anchor. Turned anchors can lie at each other's
  // old positions, which looks like another order.
  const isHeld = !!measured && !!now[index] && distance(now[index], measured) < 1e-6;
  if (isHeld || (old.length === now.length && !isReordered(old, now))) return index;
  const place = old[index];
  return place ? now.findIndex(anchor => placeKey(anchor) === placeKey(place)) : -1;
}

/** Returns whether the anchors have the same positions as before, but in a different order. */
function isReordered(old: readonly Anchor[], now: readonly Anchor[]): boolean {
  if (now.every((anchor, i) => placeKey(anchor) === placeKey(old[i]))) return false;
  const places = new Set(old.map(placeKey));
  return now.every(anchor => places.has(placeKey(anchor)));
}

const placeKey = ({ x, y }: Anchor): string => `${Math.round(x * 1e5)} ${Math.round(y * 1e5)}`;
