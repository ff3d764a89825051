/*
 * Turns a region on the canvas, given as a point test, into changes of the selection. One function
 * gathers the nodes that a loop reaches; the other two take such nodes and add, toggle or remove
 * their anchors. They write ids to `editor.selection` and anchor indexes to `editor.anchors`
 * directly, so listeners hear nothing until the closing `select` or `emit` call. A selected id
 * without an entry in `editor.anchors` stands for the whole object.
 */
import { sharedBounds } from '../../core/bounds/node-bounds';
import { pointInRect, pointsBounds, rectCenter, rectCorners } from '../../core/bounds/rects';
import type { Node, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { segmentCount } from '../../core/geometry/curves';
import type { Point, Rect } from '../../core/geometry/types';
import { outlineMeets, reachableInRect } from '../../editing/gestures/marquee';
import { editablePath } from '../../engines/type/layout/editable-path';

export interface RegionOptions {
  /** Keeps the current selection. */
  add?: boolean;
  /** Also selects segments that cross this rectangle, on paths without enclosed anchors. */
  segments?: Rect;
  /** Deselects what is already selected. */
  toggle?: boolean;
}

type Inside = (point: Point) => boolean;

/** Returns the paths with an anchor inside a loop, and the other objects that meet it. */
export function nodesInLoop(editor: Editor, loop: readonly Point[], inside: Inside): Node[] {
  // The bounding rectangle of the loop only narrows the candidates; the filter then tests the loop
  // itself.
  return reachableInRect(editor, pointsBounds(loop), { intoCompound: true }).filter(node => {
    const path = editablePath(node);
    if (path && anchorsInside(path, inside).length) return true;
    // A path without an enclosed anchor ends here with null bounds, even if the loop crosses its
    // outline.
    const bounds = node.type === 'path' ? null : sharedBounds(editor.doc, node, 'geometric');
    if (!bounds) return false;
    // The first test finds a large object that the loop was drawn within, the second an object
    // that the loop surrounds.
    return (
      loop.some(point => pointInRect(point, bounds)) ||
      [rectCenter(bounds), ...rectCorners(bounds)].some(inside)
    );
  });
}

/** Selects the anchors of the nodes for which `inside` returns true, and other objects as a whole. */
export function selectInRegion(
  editor: Editor,
  nodes: readonly Node[],
  inside: Inside,
  { add = false, segments, toggle = false }: RegionOptions,
): void {
  if (!add) {
    editor.clearSelection();
    editor.segmentHits?.clear();
  }
  const whole: string[] = [];
  for (const node of nodes) {
    const path = editablePath(node);
    const enclosed = path ? anchorsInside(path, inside) : [];
    // An object whose editable path isn't the node itself is taken whole unless one of that path's
    // anchors is enclosed.
    if (!path || (path !== node && !enclosed.length)) {
      if (toggle && editor.selection.has(node.id)) deselect(editor, node.id);
      else whole.push(node.id);
      continue;
    }
    const selected = new Set(editor.selectedAnchors(node.id));
    // `delete` returns true only for an index that was selected. With 0 and 1 selected and 1 and 2
    // enclosed, toggling leaves 0 and 2; otherwise 0, 1 and 2 remain.
    for (const index of enclosed) if (!toggle || !selected.delete(index)) selected.add(index);
    if (!enclosed.length) {
      // The empty set marks the path as selected without anchors, and `selectSegments` needs that
      // entry. A path that is already selected keeps its anchors.
      if (!editor.selection.has(node.id)) selectPartly(editor, node.id, new Set());
      if (segments && !toggle) selectSegments(editor, path, segments);
    } else if (selected.size === path.anchors.length) whole.push(node.id);
    else if (selected.size) selectPartly(editor, node.id, selected);
    else deselect(editor, node.id);
  }
  // Emits a single selection event for all changes.
  editor.select(whole, { add: true });
}

/** Deselects what `selectInRegion` selects. Paths without selected anchors are deselected. */
export function deselectInRegion(editor: Editor, nodes: readonly Node[], inside: Inside): void {
  for (const node of nodes) {
    const path = editablePath(node);
    const enclosed = path ? anchorsInside(path, inside) : [];
    // With nothing enclosed the set starts empty, which leads to `deselect` below.
    const left = new Set(enclosed.length ? editor.selectedAnchors(node.id) : []);
    for (const index of enclosed) left.delete(index);
    if (left.size) selectPartly(editor, node.id, left);
    else deselect(editor, node.id);
  }
  editor.emit('selection');
}

function anchorsInside({ anchors }: PathNode, inside: Inside): number[] {
  return anchors.flatMap((anchor, i) => (inside(anchor) ? i : []));
}

function selectPartly(editor: Editor, id: string, indexes: Set<number>): void {
  editor.selection.add(id);
  editor.anchors.set(id, indexes);
}

function deselect(editor: Editor, id: string): void {
  editor.selection.delete(id);
  editor.anchors.delete(id);
}

function selectSegments(editor: Editor, node: PathNode, rect: Rect): void {
  const set = editor.anchors.get(node.id);
  // No entry means that the path isn't partly selected, so there are no single segments to record.
  if (!set) return;
  const { anchors, closed } = node;
  const indices: number[] = [];
  for (let i = 0; i < segmentCount(anchors, closed); i++) {
    // The modulo joins the last anchor to the first: in a closed path of four anchors, segment 3
    // runs from anchor 3 to anchor 0.
    const ends = [anchors[i], anchors[(i + 1) % anchors.length]];
    if (outlineMeets({ anchors: ends, closed: false }, rect)) indices.push(i);
  }
  editor.segmentHits ??= new Map();
  // Stores the very set found in `editor.anchors`, not a copy, next to the node it was computed
  // for.
  editor.segmentHits.set(node.id, { node, set, indices });
}
