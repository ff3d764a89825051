import { now } from '../../base/artwork-modules';
import { sharedBounds } from '../bounds/node-bounds';
import { rectCorners, transformedRectCorners } from '../bounds/rects';
import { clippingPathId } from '../document/clipping-path';
import { createPath } from '../document/create-node';
import { childRecords, type DocumentView } from '../document/document-view';
import type { ImageNode, Node, PathNode, TextNode } from '../document/node';
import type { Editor } from '../editor/editor';
import type { View } from '../editor/view';
import { hasInHandle, hasOutHandle, makeAnchor } from '../geometry/curves';
import { applyMatrix, multiplyMatrix } from '../geometry/matrix';
import type { Point } from '../geometry/types';
import { generateLive } from '../live/generate-live';
import { liveGeneratorOf } from '../live/live-kinds';
import { shownCopy } from '../live/shown-copies';
import { textEngine } from '../text/text-engine';
import { nodePath } from './node-path';
import { type OverlayBatch, withDocumentTransform } from './overlay-batch';

/**
 * An outlined object. With `standIn` it is a box that replaces a group's artwork and has no anchors to show.
 */
export type HighlightLeaf = Node & { standIn?: boolean };

const NO_LAYER_COLOR = '#4f80ff';

/** Returns the highlight color of the node's layer. */
export function layerColorOf(editor: Pick<Editor, 'doc'>, id: string): string {
  return editor.doc.layerOf(id)?.color || NO_LAYER_COLOR;
}

/**
 * Returns the objects whose outlines represent a node: the node itself, or all visible objects in a group or
 * layer. Live groups with a coordinate space of their own have none.
 */
export function outlineLeaves(doc: DocumentView, node: Node): Node[] {
  return leavesOf(doc, node, () => null);
}

/**
 * Maximum number of clipped objects that are outlined. More would hide the visible part of them and cover
 * what the mask hides, so only the mask is outlined.
 */
const MOST_CLIPPED = 500;

/**
 * Returns the leaves of a node. `instead` can return others for a group. If a clip group has more than `most`
 * leaves, its mask replaces them.
 */
function leavesOf(
  doc: DocumentView,
  node: Node,
  instead: (group: Node) => Node[] | null,
  most = Number.POSITIVE_INFINITY,
): Node[] {
  for (let up: Node | undefined = node; up; up = up.parent ? doc.get(up.parent) : undefined)
    if (hasOwnSpace(up)) return [];
  const leaves: Node[] = [];
  const collect = (each: Node) => {
    const others = each.type === 'group' && instead(each);
    if (others) leaves.push(...others);
    else if (each.type !== 'group' && each.type !== 'layer') leaves.push(each);
    else if (!hasOwnSpace(each)) {
      const before = leaves.length;
      for (const child of childRecords(doc, each)) if (!child.hidden) collect(child);
      const mask = leaves.length - before > most ? doc.get(clippingPathId(each) ?? '') : undefined;
      if (!mask) return;
      leaves.length = before;
      collect(mask);
    }
  };
  collect(node);
  return leaves;
}

/**
 * Returns what is outlined when a node is selected or under the pointer. With `editable`, paths are outlined
 * where their anchors are, even if they are displayed elsewhere.
 */
export function highlightLeaves(doc: DocumentView, node: Node, editable = false): HighlightLeaf[] {
  const shown = editable && node.type !== 'text' ? null : shownCopy(doc, node);
  return shown ? copiedLeaves(doc, shown.doc, [shown.node]) : leavesInPlace(doc, node);
}

function leavesInPlace(doc: DocumentView, node: Node): HighlightLeaf[] {
  if (node.type === 'group' && liveGeneratorOf(node)?.highlight === 'bounds') return boxOutline(doc, node);
  const instead = (group: Node) => {
    if (liveGeneratorOf(group)?.highlight !== 'artwork') return null;
    const { items, vdoc } = generateLive(doc, group);
    return copiedLeaves(doc, vdoc, items);
  };
  return leavesOf(doc, node, instead, MOST_CLIPPED);
}

/** Returns the outlines of generated artwork, so that they can be drawn with the original document. */
function copiedLeaves(doc: DocumentView, generated: DocumentView, items: readonly Node[]): HighlightLeaf[] {
  const leaves = items.flatMap(item => leavesInPlace(generated, item));
  // Replace generated compound paths by their parts, since the document doesn't contain these.
  return leaves.flatMap(leaf =>
    leaf.type === 'compound' && !doc.has(leaf.id) ? childRecords(generated, leaf) : leaf,
  );
}

/** Returns the bounding box of a node, which represents all its contents. */
export function boxOutline(doc: DocumentView, node: Node): HighlightLeaf[] {
  const box = sharedBounds(doc, node, 'geometric');
  if (!box) return [];
  const anchors = rectCorners(box).map(({ x, y }) => makeAnchor(x, y));
  return [{ ...createPath(anchors, true, {}, { id: `${node.id}~box` }), standIn: true }];
}

/** Outlines an object with a width of `width` screen pixels. */
export function drawNodeOutline(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  view: View,
  node: Node,
  color: string,
  width = 1,
): void {
  context.strokeStyle = color;
  context.setLineDash([]);
  if (node.type === 'text') now(textEngine)?.drawTextOutline(context, view, node, width);
  else if (node.type === 'image') drawImageFrame(context, view, node, width);
  else {
    const path = nodePath(doc, node);
    if (!path) return;
    withDocumentTransform(context, view, () => {
      context.lineWidth = width / view.zoom;
      context.stroke(path);
    });
  }
}

/** Adds the anchors of a path; with `direct`, also the handles next to the selected ones. */
export function drawPathAnchors(
  editor: Editor,
  path: PathNode,
  color: string,
  mode: 'object' | 'direct',
  batch: OverlayBatch,
): void {
  const { anchors } = path;
  const size = mode === 'object' ? 4 : editor.prefs.get('anchorSize');
  // A path without an entry in `anchors` is selected as a whole.
  const partial = mode === 'object' ? undefined : editor.anchors.get(path.id);
  const [a, b, c, d, e, f] = editor.view.matrix;
  const selected = batch.squares(color, true, size).corners;
  const others = partial && batch.squares(color, false, size).corners;
  for (let i = 0; i < anchors.length; i++) {
    const { x, y } = anchors[i];
    const corners = !others || partial.has(i) ? selected : others;
    corners.push(Math.round(a * x + c * y + e - size / 2), Math.round(b * x + d * y + f - size / 2));
  }
  if (mode === 'direct') addHandles(editor, path, color, partial, batch);
}

/** Adds the handles of selected anchors, and those of neighbors that bend an adjacent segment. */
function addHandles(
  editor: Editor,
  { anchors, closed }: PathNode,
  color: string,
  partial: ReadonlySet<number> | undefined,
  batch: OverlayBatch,
): void {
  const count = anchors.length;
  if ((partial?.size ?? count) > 1 && !editor.prefs.get('showMultiHandles')) return;
  const [a, b, c, d, e, f] = editor.view.matrix;
  const ends = batch.handles(color);
  const add = ({ x, y }: Point, hx: number, hy: number) =>
    ends.push(a * x + c * y + e, b * x + d * y + f, a * hx + c * hy + e, b * hx + d * hy + f);
  const isSelected = (i: number) => !partial || partial.has((i + count) % count);
  for (let i = 0; i < count; i++) {
    const anchor = anchors[i];
    const selected = isSelected(i);
    if (hasInHandle(anchor) && (closed || i > 0) && (selected || isSelected(i - 1)))
      add(anchor, anchor.ix, anchor.iy);
    if (hasOutHandle(anchor) && (closed || i < count - 1) && (selected || isSelected(i + 1)))
      add(anchor, anchor.ox, anchor.oy);
  }
}

function drawImageFrame(context: CanvasRenderingContext2D, view: View, node: ImageNode, width: number): void {
  const frame = { x: 0, y: 0, w: node.width, h: node.height };
  const [nw, ne, se, sw] = transformedRectCorners(frame, multiplyMatrix(view.matrix, node.transform));
  context.lineWidth = width;
  context.beginPath();
  polygon(context, [nw, ne, se, sw]);
  context.moveTo(nw.x, nw.y);
  context.lineTo(se.x, se.y);
  context.moveTo(ne.x, ne.y);
  context.lineTo(sw.x, sw.y);
  context.stroke();
}

/** Adds a closed polygon to the current path of the context. */
export function polygon(context: CanvasRenderingContext2D, points: readonly Point[]): void {
  points.forEach(({ x, y }, i) => {
    if (i) context.lineTo(x, y);
    else context.moveTo(x, y);
  });
  context.closePath();
}

/** Returns the start point of a text, which is marked while the text is selected. */
export function textOrigin(node: TextNode): Point {
  const { x, y } = (node.kind === 'path' && node.pathAnchors?.[0]) || node;
  return applyMatrix(node.transform, x, y);
}

function hasOwnSpace(node: Node): boolean {
  return node.type === 'group' && !!liveGeneratorOf(node)?.ownSpace;
}
