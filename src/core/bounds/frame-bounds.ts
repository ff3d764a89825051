import { isPathOrCompound } from '../document/appearance';
import type { DocumentView } from '../document/document-view';
import type { ImageNode, Node, PathNode, TextNode } from '../document/node';
import { applyLiveCorners } from '../geometry/corners';
import { subpathBounds, transformAnchors } from '../geometry/curves';
import { multiplyMatrix, rotateMatrix } from '../geometry/matrix';
import type { Frame, Rect } from '../geometry/types';
import { generateLive } from '../live/generate-live';
import { artworkKindOf } from '../live/live-kinds';
import { frameAngleOf } from './frame-angle';
import {
  boundsVersion,
  clippingPath,
  geometricBounds,
  idsBounds,
  liveGroupBeneath,
  localBounds,
  sharedBounds,
  visualBounds,
} from './node-bounds';
import { effectMargin, letterOutset } from './outsets';
import { inflateRect, normalizeAngle, pointsBounds, transformedRectCorners, unionRect } from './rects';
import { strokedBounds } from './stroked-bounds';

/** Cached bounds of a leaf at the last requested angle, since a drag requests the same one repeatedly. */
interface TurnedBounds {
  epoch: number;
  angle: number;
  bounds: Rect | null;
}

const turned = new WeakMap<Node, TurnedBounds>();

/** Returns the bounds of a node in a frame that is rotated by `angle` around the document's origin. */
export function rotatedFrameBounds(
  doc: DocumentView,
  node: Node | null | undefined,
  angle: number,
  visual = false,
): Rect | null {
  if (!node) return null;
  if (!angle) return visual ? visualBounds(doc, node) : geometricBounds(doc, node);
  if (node.type === 'path' || node.type === 'text' || node.type === 'image') {
    // The unrotated bounds tell whether the node can be measured at all.
    let bounds = sharedBounds(doc, node, 'geometric') && turnedLeafBounds(node, angle);
    if (!bounds || !visual) return bounds;
    if (node.type === 'path') bounds = strokedBounds(doc, node, rotateMatrix(-angle)) ?? bounds;
    return inflateRect(
      bounds,
      effectMargin(node, sharedBounds(doc, node, 'geometric')) +
        (node.type === 'text' ? letterOutset(node) : 0),
    );
  }
  const kind = artworkKindOf(node);
  const margin =
    visual && node.effects?.length ? effectMargin(node, sharedBounds(doc, node, 'geometric')) : 0;
  let union: Rect | null = null;
  if (kind && (!node.children || kind.bounds !== 'source')) {
    const { items, vdoc } = generateLive(doc, node);
    for (const item of items)
      if (!item.hidden) union = unionRect(union, rotatedFrameBounds(vdoc ?? doc, item, angle, visual));
    return union && inflateRect(union, margin);
  }
  const live = liveGroupBeneath(node);
  if (live) {
    const bounds = rotatedFrameBounds(doc, live, angle, visual);
    return bounds && inflateRect(bounds, margin);
  }
  if (node.type === 'group' && node.clip && node.children.length) {
    const clip = clippingPath(doc, node);
    const isStroked = visual && clip && isPathOrCompound(clip);
    const bounds = isStroked
      ? strokedBounds(doc, clip, rotateMatrix(-angle))
      : rotatedFrameBounds(doc, clip, angle);
    return bounds && inflateRect(bounds, margin);
  }
  const compound = node.type === 'compound';
  for (const id of node.children ?? []) {
    const child = doc.get(id);
    if (child && (compound || !child.hidden))
      union = unionRect(union, rotatedFrameBounds(doc, child, angle, visual && !compound));
  }
  if (!union || !visual) return union;
  const stroked = node.type === 'compound' ? strokedBounds(doc, node, rotateMatrix(-angle)) : null;
  return inflateRect(stroked ?? union, margin);
}

/**
 * Returns the bounds of nodes in their common rotated frame, or unrotated bounds if their rotations differ.
 */
export function selectionFrameBounds(doc: DocumentView, ids: Iterable<string>, visual = false): Frame | null {
  const list = [...ids];
  const angle = commonAngle(list.flatMap(id => doc.get(id) ?? []));
  let union: Rect | null = null;
  if (!angle) union = idsBounds(doc, list, visual);
  else for (const id of list) union = unionRect(union, rotatedFrameBounds(doc, doc.get(id), angle, visual));
  return union && { ...union, angle };
}

/** Returns the common rotation of all nodes' frames, or 0 if they differ. */
export function commonAngle(nodes: readonly Node[]): number {
  let common: number | null = null;
  for (const node of nodes) {
    const angle = frameAngleOf(node);
    common ??= angle;
    if (angle !== common && Math.abs(normalizeAngle(angle - common)) > 1e-6) return 0;
  }
  return common ?? 0;
}

function turnedLeafBounds(node: PathNode | TextNode | ImageNode, angle: number): Rect | null {
  const known = turned.get(node);
  if (known?.angle === angle && known.epoch === boundsVersion()) return known.bounds;
  const turn = rotateMatrix(-angle);
  const bounds =
    node.type === 'path'
      ? subpathBounds(transformAnchors(applyLiveCorners(node.anchors, node.closed), turn), node.closed)
      : pointsBounds(transformedRectCorners(localBounds(node), multiplyMatrix(turn, node.transform)));
  turned.set(node, { epoch: boundsVersion(), angle, bounds });
  return bounds;
}
