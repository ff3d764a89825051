import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { segmentCount } from '../../core/geometry/curves';
import type { Point, Rect } from '../../core/geometry/types';
import { outlineMeets, reachableInRect } from '../../editing/gestures/marquee';
import { editablePath } from '../../engines/type/layout/editable-path';

export interface RegionOptions {
  /** Keeps the current selection. */
  add?: boolean;
  /** Also selects segments that cross the rectangle, on paths without enclosed anchors. */
  segments?: boolean;
  /** Deselects what is already selected. */
  toggle?: boolean;
}

/**
 * Selects the anchors for which `inside` returns true, and other objects as a whole. `rect` is the bounding
 * box of the region.
 */
export function selectInRegion(
  editor: Editor,
  inside: (point: Point) => boolean,
  rect: Rect,
  { add = false, segments = false, toggle = false }: RegionOptions,
): void {
  if (!add) {
    editor.clearSelection();
    editor.segmentHits?.clear();
  }
  const whole: string[] = [];
  for (const node of reachableInRect(editor, rect, { intoCompound: true })) {
    const path = editablePath(node);
    const enclosed = path ? anchorsInside(path, inside) : [];
    if (!path || (path !== node && !enclosed.length)) {
      if (toggle && editor.selection.has(node.id)) deselect(editor, node.id);
      else whole.push(node.id);
      continue;
    }
    const selected = new Set(editor.selectedAnchors(node.id));
    for (const index of enclosed) if (!toggle || !selected.delete(index)) selected.add(index);
    if (!enclosed.length) {
      if (!editor.selection.has(node.id)) selectPartly(editor, node.id, new Set());
      if (segments && !toggle) selectSegments(editor, path, rect);
    } else if (selected.size === path.anchors.length) whole.push(node.id);
    else if (selected.size) selectPartly(editor, node.id, selected);
    else deselect(editor, node.id);
  }
  // Emits a single selection event for all changes.
  editor.select(whole, { add: true });
}

/** Deselects the anchors for which `inside` returns true. Paths without selected anchors are deselected. */
export function deselectInRegion(editor: Editor, inside: (point: Point) => boolean, rect: Rect): void {
  for (const node of reachableInRect(editor, rect, { intoCompound: true })) {
    const path = editablePath(node);
    if (!path) continue;
    const enclosed = anchorsInside(path, inside);
    if (!enclosed.length || !editor.selectedAnchors(node.id).size) continue;
    const left = new Set(editor.selectedAnchors(node.id));
    for (const index of enclosed) left.delete(index);
    if (left.size) selectPartly(editor, node.id, left);
    else deselect(editor, node.id);
  }
  editor.emit('selection');
}

function anchorsInside({ anchors }: PathNode, inside: (point: Point) => boolean): number[] {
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
  if (!set) return;
  const { anchors, closed } = node;
  const indices: number[] = [];
  for (let i = 0; i < segmentCount(anchors, closed); i++) {
    const ends = [anchors[i], anchors[(i + 1) % anchors.length]];
    if (outlineMeets({ anchors: ends, closed: false }, rect)) indices.push(i);
  }
  editor.segmentHits ??= new Map();
  editor.segmentHits.set(node.id, { node, set, indices });
}
