import { sharedBounds } from '../../core/bounds/node-bounds';
import { pointInRect, rectsIntersect } from '../../core/bounds/rects';
import { clippingPathId } from '../../core/document/clipping-path';
import type { DocumentView } from '../../core/document/document-view';
import { leftOut } from '../../core/document/edited-in-place';
import type { Node, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { flattenSegment, segmentAt, segmentCount } from '../../core/geometry/curves';
import type { Rect } from '../../core/geometry/types';
import { liveGeneratorOf } from '../../core/live/live-kinds';
import { insideOutline } from './hit-path';

/** Maximum distance between a curve and its flattened segments, in points. */
const FLATNESS = 0.5;

export interface MarqueeOptions {
  /** Returns members of compound paths instead of the compound path. */
  intoCompound?: boolean;
}

/** Returns the visible, unlocked objects that a rectangle touches, in document order. Searches groups. */
export function nodesInRect(doc: DocumentView, rect: Rect, options: MarqueeOptions = {}): Node[] {
  const found: Node[] = [];
  for (const id of doc.root.children) {
    const layer = doc.get(id);
    if (layer && !layer.hidden && !layer.locked) collect(doc, layer, rect, options, found);
  }
  return found;
}

/** Like `nodesInRect`, but in isolation mode only for the isolated contents. */
export function reachableInRect(editor: Editor, rect: Rect, options?: MarqueeOptions): Node[] {
  return nodesInRect(editor.doc, rect, options).filter(({ id }) => editor.inIsolation(id));
}

function collect(
  doc: DocumentView,
  container: Node,
  rect: Rect,
  options: MarqueeOptions,
  found: Node[],
): void {
  const absent = leftOut(doc);
  for (const id of container.children ?? []) {
    const child = doc.get(id);
    if (!child || absent.has(id) || child.hidden || child.locked) continue;
    if (child.type === 'layer' || (child.type === 'group' && !liveGeneratorOf(child)?.ownSpace)) {
      const seen = insideClip(doc, child, rect);
      if (seen) collect(doc, child, seen, options, found);
    } else if (child.type === 'compound' && options.intoCompound) {
      for (const member of members(doc, child)) if (outlineMeets(member, rect)) found.push(member);
    } else if (nodeIntersectsRect(doc, child, rect)) found.push(child);
  }
}

/**
 * Returns the part of a rectangle in which a container's contents are visible. Returns null if there is none.
 */
function insideClip(doc: DocumentView, container: Node, rect: Rect): Rect | null {
  const clip = doc.get(clippingPathId(container) ?? '');
  if (!clip) return rect;
  const bounds = sharedBounds(doc, clip, 'geometric');
  // A clipping path counts as filled.
  const area = { ...clip, fill: clip.fill ?? { type: 'solid', color: '#000000' } } as Node;
  if (!bounds || !nodeIntersectsRect(doc, area, rect)) return null;
  const [x, y] = [Math.max(rect.x, bounds.x), Math.max(rect.y, bounds.y)];
  return {
    x,
    y,
    w: Math.min(rect.x + rect.w, bounds.x + bounds.w) - x,
    h: Math.min(rect.y + rect.h, bounds.y + bounds.h) - y,
  };
}

/**
 * Returns true if a rectangle touches a node. Paths are tested by their outline and fill, all others by their
 * bounding box.
 */
function nodeIntersectsRect(doc: DocumentView, node: Node, rect: Rect): boolean {
  const bounds = sharedBounds(doc, node, 'geometric');
  if (!bounds || !rectsIntersect(bounds, rect)) return false;
  if (node.type !== 'path' && node.type !== 'compound') return true;
  if (contains(rect, bounds)) return true;
  const paths = node.type === 'path' ? [node] : members(doc, node);
  if (paths.some(path => outlineMeets(path, rect))) return true;
  // The outline doesn't cross the rectangle, which therefore lies entirely inside or outside.
  const filled = !!node.fill && (node.type === 'compound' || node.closed);
  return filled && insideOutline(doc, node, rect.x + rect.w / 2, rect.y + rect.h / 2);
}

/** Returns true if the outline of a path, without its fill, meets a rectangle. */
export function outlineMeets({ anchors, closed }: Pick<PathNode, 'anchors' | 'closed'>, rect: Rect): boolean {
  if (anchors.length === 1) return pointInRect(anchors[0], rect);
  let meets = false;
  for (let i = segmentCount(anchors, closed) - 1; i >= 0 && !meets; i--)
    flattenSegment(segmentAt(anchors, i), FLATNESS, (x0, y0, x1, y1) => {
      meets ||= segmentIntersectsRect(x0, y0, x1, y1, rect);
    });
  return meets;
}

/** Returns true if a line segment meets a rectangle. */
export function segmentIntersectsRect(x0: number, y0: number, x1: number, y1: number, rect: Rect): boolean {
  let enters = 0;
  let leaves = 1;
  /** Clips the segment at one side. `toward` is its extent toward that side, `room` the distance to it. */
  const cut = (toward: number, room: number): boolean => {
    if (toward === 0) return room >= 0;
    const t = room / toward;
    if (toward < 0) enters = Math.max(enters, t);
    else leaves = Math.min(leaves, t);
    return enters <= leaves;
  };
  return (
    cut(x0 - x1, x0 - rect.x) &&
    cut(x1 - x0, rect.x + rect.w - x0) &&
    cut(y0 - y1, y0 - rect.y) &&
    cut(y1 - y0, rect.y + rect.h - y0)
  );
}

function members(doc: DocumentView, compound: Node): PathNode[] {
  return (compound.children ?? []).flatMap(id => {
    const member = doc.get(id);
    return member?.type === 'path' ? member : [];
  });
}

function contains(outer: Rect, inner: Rect): boolean {
  return (
    inner.x >= outer.x &&
    inner.y >= outer.y &&
    inner.x + inner.w <= outer.x + outer.w &&
    inner.y + inner.h <= outer.y + outer.h
  );
}
