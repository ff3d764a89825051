import type { Patches } from '../../core/bounds/transform-nodes';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { NodeStates } from '../../core/document/history';
import type { Node, NodePatch } from '../../core/document/node';
import { isSymbolDefinition } from '../../core/document/symbol-records';
import { keepsAngles } from '../../core/geometry/matrix';
import type { Anchor, Matrix } from '../../core/geometry/types';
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
 * Dimensions that are moved without anything that they measure let go of it. All others stay with it: what lies between
 * something that moves and something that doesn't has another length now, and shows it.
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
 * At the end of a step, has dimensions follow what became of the places that they hold on to: an anchor may have another
 * number now. Where one is gone, the dimension stays as it was with it. Their own points are brought up to date, since all
 * copies are drawn by these: instances of symbols, repeats, whatever shows artwork once more.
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
 * How all that a dimension measures was turned or mirrored without it; null for anything else that was done. The dimension
 * then goes with it, as if it had been selected, too: its line would land across the objects, and a width would be measured
 * askew.
 */
function turnOfMeasured(doc: Document, dimension: DimensionNode, before: NodeStates): Matrix | null {
  const held = holdsOf(dimension);
  if (held.length < (dimension.vertex ? 3 : 2)) return null;
  const [turn, ...others] = Array.from(new Set(held.map(([, { id }]) => id)), id => {
    const [old, now] = [before.get(id), doc.get(id)];
    return old && now ? turnBetween(old, now) : null;
  });
  // A triangle with another corner looks as if all of it were slanted.
  if (!turn || !keepsAngles(turn)) return null;
  return others.every(other => other?.every((value, i) => Math.abs(value - turn[i]) < 1e-3)) ? turn : null;
}

/** What a reference is after a step; null where its place is gone, or went into a symbol without the dimension. */
function refNow(
  doc: Document,
  dimension: DimensionNode,
  [part, ref]: [HeldPoint, DimensionRef],
  before: NodeStates,
): DimensionRef | null {
  const now = doc.get(ref.id);
  if (!now || symbolAround(doc, now) !== symbolAround(doc, dimension)) return null;
  const old = before.get(ref.id);
  if ('box' in ref) {
    const point = ((before.get(dimension.id) as DimensionNode) ?? dimension)[part];
    return old && point ? turnedBox(doc, ref, old, now, point) : ref;
  }
  if (!old) return ref;
  if (now.type !== 'path' || old.type !== 'path') return null;
  const [held, own] = [now.anchors[ref.anchor], dimension[part]];
  // Both were turned or mirrored onto their old places, and no anchor has another number.
  if (held && own && distance(held, own) < 1e-6) return ref;
  const anchor = anchorNow(old.anchors, now.anchors, ref.anchor);
  if (anchor < 0) return null;
  return anchor === ref.anchor ? ref : { id: ref.id, anchor };
}

function symbolAround(doc: Document, node: Node): string | null {
  for (let up: Node | null | undefined = node; up; up = doc.parentOf(up.id))
    if (isSymbolDefinition(up)) return up.id;
  return null;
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
