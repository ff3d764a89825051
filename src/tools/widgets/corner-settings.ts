/*
 * Writes corner settings to the paths behind a set of corner targets. The targets are grouped by
 * path, so each path is updated once with all its chosen corners, and settings that are not given
 * keep their old values.
 */
import { clamp } from '../../base/numbers';
import type { Document } from '../../core/document/document';
import type { PathNode } from '../../core/document/node';
import { liveShapeOutline } from '../../core/geometry/shapes';
import type { CornerRecord, RectShape } from '../../core/geometry/types';
import { cornerOf, withCorner } from '../properties/live-shape-edit';
import { radiiOf, typesOf } from '../properties/live-shape-fields';
import type { CornerTarget } from './corner-targets';

/**
 * Changes the settings of corners. Rectangles store them in their shape, other paths in their anchors. Must
 * run inside a transaction.
 */
export function applyCornerSettings(
  doc: Document,
  targets: readonly CornerTarget[],
  settings: Partial<CornerRecord>,
): void {
  for (const id of new Set(targets.map(({ node }) => node.id))) {
    // The node is read again from the document, so the edit builds on its current state and skips
    // paths that are gone.
    const node = doc.get(id);
    if (node?.type !== 'path') continue;
    const corners = targets.filter(target => target.node.id === id);
    const indexes = new Set(corners.map(({ index }) => index));
    if (corners[0].isRect) roundRectangle(doc, node, indexes, settings);
    else {
      const anchors = node.anchors.map((anchor, i) =>
        indexes.has(i) ? withCorner(anchor, { ...cornerOf(anchor), ...settings }) : anchor,
      );
      doc.update(id, { anchors });
    }
  }
}

function roundRectangle(
  doc: Document,
  { id, shape }: PathNode,
  corners: ReadonlySet<number>,
  { r, type, rounding }: Partial<CornerRecord>,
): void {
  if (shape?.kind !== 'rect') return;
  // A 100 by 50 rectangle allows radii up to 25. Only chosen corners are clamped.
  const most = Math.min(shape.w, shape.h) / 2;
  // Both optional fields are taken out here and put back below only when they differ from the
  // defaults, round and absolute.
  const { cornerTypes: _, rounding: before, ...rest } = shape;
  const types = typesOf(shape).map((old, i) => (corners.has(i) ? (type ?? old) : old));
  const rounded: RectShape = {
    ...rest,
    radii: radiiOf(shape).map((old, i) => (corners.has(i) ? clamp(r ?? old, 0, most) : old)),
  };
  if (types.some(each => each !== 'round')) rounded.cornerTypes = types;
  if ((rounding ?? before) === 'relative') rounded.rounding = 'relative';
  // The anchors are derived from the shape, so both must change together.
  doc.update(id, { shape: rounded, anchors: liveShapeOutline(rounded)! });
}
