import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { hasInHandle, hasOutHandle } from '../../core/geometry/curves';
import type { Anchor } from '../../core/geometry/types';

/** Maximum distance of the pointer from an anchor or handle, in screen pixels. */
export const ANCHOR_REACH = 5;

export type HandlePart = 'in' | 'out';

/** An anchor, or one of its handles, under the pointer. */
export interface AnchorHit {
  path: PathNode;
  index: number;
  part: 'anchor' | HandlePart;
}

/** Returns the anchor or visible handle nearest to a screen point, and the topmost of equally near ones. */
export function anchorHandleAt(
  editor: Editor,
  sx: number,
  sy: number,
  paths: Iterable<PathNode>,
  { handles = true, reach = ANCHOR_REACH },
): AnchorHit | null {
  const { x, y } = editor.view.toDoc(sx, sy);
  let nearest = (reach * editor.view.unit) ** 2;
  let hit: AnchorHit | null = null;
  const consider = (path: PathNode, index: number, part: AnchorHit['part'], px: number, py: number) => {
    const distance = (px - x) ** 2 + (py - y) ** 2;
    if (distance > nearest || (part !== 'anchor' && !isHandleShown(editor, path, index, part))) return;
    nearest = distance;
    hit = { path, index, part };
  };
  for (const path of paths) {
    path.anchors.forEach((anchor, i) => {
      consider(path, i, 'anchor', anchor.x, anchor.y);
      if (!handles) return;
      consider(path, i, 'in', anchor.ix, anchor.iy);
      consider(path, i, 'out', anchor.ox, anchor.oy);
    });
  }
  return hit;
}

/**
 * Handles are visible on selected anchors. While single anchors are selected, so are the handles of their
 * neighbors that bend the segment in between.
 */
function isHandleShown(editor: Editor, path: PathNode, index: number, part: HandlePart): boolean {
  const { anchors, closed } = path;
  const last = anchors.length - 1;
  const incoming = part === 'in';
  if (!(incoming ? hasInHandle : hasOutHandle)(anchors[index])) return false;
  // An open path has no segment beyond its ends, unless it is still being drawn.
  if (!closed && index === (incoming ? 0 : last) && (incoming || !isBeingDrawn(editor, path))) return false;
  const selected = editor.selectedAnchors(path.id);
  if (selected.size > 1 && !editor.prefs.get('showMultiHandles')) return false;
  if (selected.has(index)) return true;
  if (!editor.anchors.has(path.id)) return false;
  if (incoming) return selected.has(index === 0 ? last : index - 1);
  return selected.has(index === last ? 0 : index + 1);
}

function isBeingDrawn({ tool }: Editor, { id }: PathNode): boolean {
  return tool?.drawnPath === id;
}

/**
 * Turns the handle opposite to `part` to point straight away from it, and keeps its length. Returns the
 * anchor unchanged if it lacks either handle.
 */
export function alignOppositeHandle(anchor: Anchor, part: HandlePart): Anchor {
  const { x, y, ix, iy, ox, oy } = anchor;
  const into = Math.hypot(ix - x, iy - y);
  const out = Math.hypot(ox - x, oy - y);
  if (!into || !out) return anchor;
  if (part === 'out') {
    const ratio = into / out;
    return { ...anchor, ix: x - (ox - x) * ratio, iy: y - (oy - y) * ratio };
  }
  const ratio = out / into;
  return { ...anchor, ox: x - (ix - x) * ratio, oy: y - (iy - y) * ratio };
}

/** Returns the anchors with those at `indexes` moved, handles included. */
export function offsetAnchors(
  anchors: readonly Anchor[],
  indexes: ReadonlySet<number>,
  dx: number,
  dy: number,
): Anchor[] {
  return anchors.map((anchor, i) => (indexes.has(i) ? offsetAnchor(anchor, dx, dy) : anchor));
}

/** Moves an anchor and its handles. */
export function offsetAnchor(anchor: Anchor, dx: number, dy: number): Anchor {
  const { x, y, ix, iy, ox, oy } = anchor;
  return { ...anchor, x: x + dx, y: y + dy, ix: ix + dx, iy: iy + dy, ox: ox + dx, oy: oy + dy };
}
