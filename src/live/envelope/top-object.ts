import type { DocumentView } from '../../core/document/document-view';
import type { Node, PathNode } from '../../core/document/node';
import { applyLiveCorners } from '../../core/geometry/corners';
import { insertAnchorAt, nearestOnSubpath, signedArea, subpathBounds } from '../../core/geometry/curves';
import type { Anchor } from '../../core/geometry/types';
import { coonsGrid } from '../../engines/mesh/mesh-from-path';
import {
  meshGridSize,
  meshSidesOfPath,
  prepareMeshOutline,
  sidesBetween,
} from '../../engines/mesh/mesh-sides';
import { clampEnvelopeGrid } from './envelope-meshes';
import type { EnvelopeMesh } from './envelope-records';

/** Returns the outline of a path, or the largest one of a compound path. */
export function topObjectAnchors(doc: DocumentView, node: Node | null | undefined): Anchor[] | null {
  if (node?.type === 'path') return node.anchors.length >= 2 ? drawnAnchors(node) : null;
  if (node?.type !== 'compound') return null;
  let largest: Anchor[] | null = null;
  let most = -1;
  for (const id of node.children) {
    const child = doc.get(id);
    if (child?.type !== 'path' || child.anchors.length < 2) continue;
    const area = Math.abs(signedArea(child.anchors));
    if (area <= most) continue;
    most = area;
    largest = drawnAnchors(child);
  }
  return largest;
}

const drawnAnchors = ({ anchors, closed }: PathNode) => applyLiveCorners(anchors, closed);

/**
 * Creates a mesh with an outline as its border. The corners of the mesh are the points of the outline nearest
 * to the corners of its bounding box.
 */
export function meshFromTopObject(outline: readonly Anchor[]): EnvelopeMesh {
  const { anchors, corners } = topObjectCorners(prepareMeshOutline(outline));
  const sides = corners ? sidesBetween(anchors, corners) : meshSidesOfPath(anchors);
  const size = meshGridSize(sides);
  const [rows, cols] = [clampEnvelopeGrid(size.rows), clampEnvelopeGrid(size.cols)];
  const points = coonsGrid(sides, rows, cols, '').map(({ c: _, a: __, ...place }) => place);
  return { rows, cols, points };
}

/** A position on the outline that becomes a corner of the mesh. */
type Corner = { anchor: number } | { segment: number; t: number };

/**
 * Returns the outline with an anchor at each corner, and the indices of these anchors. `corners` is null if
 * they aren't in order.
 */
function topObjectCorners(outline: readonly Anchor[]): {
  anchors: readonly Anchor[];
  corners: [number, number, number, number] | null;
} {
  const { x, y, w, h } = subpathBounds(outline, true)!;
  const reach = 0.04 * (Math.hypot(w, h) || 1);
  const found = [
    [x, y],
    [x + w, y],
    [x + w, y + h],
    [x, y + h],
  ].map(([cx, cy]): Corner => {
    let anchor = 0;
    let least = Number.POSITIVE_INFINITY;
    outline.forEach((each, i) => {
      const distance = Math.hypot(each.x - cx, each.y - cy);
      if (distance >= least - 1e-9) return;
      least = distance;
      anchor = i;
    });
    const nearest = nearestOnSubpath(outline, true, cx, cy);
    const isAnchor = !nearest || least <= nearest.d + reach || nearest.t < 0.001 || nearest.t > 0.999;
    return isAnchor ? { anchor } : { segment: nearest.index, t: nearest.t };
  });
  const splits = found.flatMap(corner => ('segment' in corner ? corner : []));
  const placeOf = (corner: Corner): number => {
    const isBefore = (split: { segment: number; t: number }) =>
      'anchor' in corner
        ? split.segment < corner.anchor
        : split.segment < corner.segment || (split.segment === corner.segment && split.t < corner.t);
    return ('anchor' in corner ? corner.anchor : corner.segment + 1) + splits.filter(isBefore).length;
  };
  const anchors = splitOutlineAt(outline, splits);
  const corners = found.map(placeOf) as [number, number, number, number];
  const steps = corners.map(corner => (corner - corners[0] + anchors.length) % anchors.length);
  const inOrder = steps.every((step, i) => i === 0 || step > steps[i - 1]);
  return { anchors, corners: inOrder ? corners : null };
}

/** Adds anchors to a closed outline without changing its shape. */
function splitOutlineAt(
  outline: readonly Anchor[],
  splits: readonly { segment: number; t: number }[],
): readonly Anchor[] {
  // In descending order, so that earlier positions stay valid.
  const sorted = splits.toSorted((a, b) => b.segment - a.segment || b.t - a.t);
  let anchors = outline;
  let [segment, rest] = [-1, 1];
  for (const split of sorted) {
    if (split.segment !== segment) [segment, rest] = [split.segment, 1];
    const t = split.t / rest;
    if (t < 1e-6 || t > 1 - 1e-6) continue;
    anchors = insertAnchorAt(anchors, true, segment, t);
    rest = split.t;
  }
  return anchors;
}
