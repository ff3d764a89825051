import { geometricBounds } from '../../core/bounds/node-bounds';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Point } from '../../core/geometry/types';
import { dimensionLayout } from './dimension-layout';
import {
  type Attachment,
  type DimensionNode,
  type DimensionRef,
  HELD_POINTS,
  type HeldPoint,
  type MeasuredPoints,
} from './dimension-record';
import type { DimensionLayout } from './layout-parts';

/** Returns the current position of a point on another object, or null if it no longer exists. */
export function resolveDimensionAttachment(doc: DocumentView, ref: DimensionRef): Point | null {
  const node = doc.get(ref.id);
  if (!node) return null;
  if ('anchor' in ref) {
    const anchor = node.type === 'path' ? node.anchors[ref.anchor] : undefined;
    return anchor ? { x: anchor.x, y: anchor.y } : null;
  }
  const bounds = geometricBounds(doc, node);
  return bounds && { x: bounds.x + ref.box[0] * bounds.w, y: bounds.y + ref.box[1] * bounds.h };
}

/**
 * Returns the attached points of a dimension and what they are attached to. Returns none for copies, whose
 * `of` is the id of the original.
 */
export function holdsOf({ id, attach }: DimensionNode): [HeldPoint, DimensionRef][] {
  if (attach?.of !== id) return [];
  return HELD_POINTS.flatMap(part => (attach[part] ? [[part, attach[part]]] : []));
}

export const isDimensionAttached = (dimension: DimensionNode): boolean => holdsOf(dimension).length > 0;

/** Builds an attachment from its points, or returns undefined if there are none. */
export function attachmentOf(
  id: string,
  holds: readonly [HeldPoint, DimensionRef][],
): Attachment | undefined {
  return holds.length ? { ...Object.fromEntries(holds), of: id } : undefined;
}

export function heldObjects(doc: DocumentView, dimension: DimensionNode): Node[] {
  return holdsOf(dimension).flatMap(([, { id }]) => doc.get(id) ?? []);
}

/** Returns the current positions of all points, including attached ones. */
export function effectiveDimensionPoints(doc: DocumentView, dimension: DimensionNode): MeasuredPoints {
  const { p1, p2, vertex } = dimension;
  const points: MeasuredPoints = { p1, p2, ...(vertex && { vertex }) };
  for (const [part, ref] of holdsOf(dimension)) {
    const held = resolveDimensionAttachment(doc, ref);
    if (held) points[part] = held;
  }
  return points;
}

/** Returns the lines and the label of a dimension in its document. */
export function dimensionGeometry(doc: DocumentView, dimension: DimensionNode): DimensionLayout {
  return dimensionLayout(dimension, effectiveDimensionPoints(doc, dimension), doc.root.units);
}

/** Returns the current positions of all points, to be stored in the record when the dimension is detached. */
export function ownPoints(doc: DocumentView, dimension: DimensionNode): MeasuredPoints & { at: Point } {
  const { p1, p2, vertex, at } = dimensionGeometry(doc, dimension).effective;
  return { p1, p2, ...(vertex && { vertex }), at };
}
