import { constrainAngle, constrainTo45, hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { hasInHandle, hasOutHandle, nearestOnSubpath, smoothAnchor } from '../../core/geometry/curves';
import type { Anchor } from '../../core/geometry/types';
import { ANCHOR_REACH, type AnchorHit, anchorHandleAt } from '../../editing/gestures/anchor-handles';
import { type Gesture, isDragged, reachOf } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { objectAt } from '../../editing/gestures/object-at';
import { reshapePath } from '../../editing/gestures/reshape-path';
import { snapHandle } from '../../editing/gestures/snap';
import { Tool } from '../../editing/gestures/tool';
import { editablePath } from '../../engines/type/layout/editable-path';
import {
  addAnchorPoint,
  deleteAnchorPoint,
  editablePathsNear,
  selectedEditablePaths,
  selectedTextPaths,
} from './anchor-editing';

/** Distance at which a press starts to pull out handles, in screen pixels. */
const PULL_THRESHOLD = 2;

export class AddAnchorPointTool extends Tool {
  override readonly pressesApart = true;
  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const hit = objectAt(editor, event, { pixels: 4, outline: true, intoCompound: true });
    const path = editablePath(hit ?? undefined);
    const place = path && nearestOnSubpath(path.anchors, path.closed, event.x, event.y);
    if (!place || place.d > hitTolerance(editor, reachOf(event, 5))) return;
    const index = this.beginChange(() => addAnchorPoint(editor, path, place));
    if (index !== null) editor.selectAnchors(path.id, [index]);
  }
}

export class DeleteAnchorPointTool extends Tool {
  override readonly pressesApart = true;
  override selectionMode = 'direct' as const;

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const reach = reachOf(event, ANCHOR_REACH);
    const paths = [...selectedTextPaths(editor), ...editablePathsNear(editor, event, reach)];
    const hit = anchorHandleAt(editor, event.sx, event.sy, paths, { handles: false, reach });
    if (hit) this.beginChange(() => deleteAnchorPoint(editor, hit.path, hit.index));
  }
}

/** Converts between smooth and corner points, and pulls out or splits handles. */
export class AnchorPointTool extends GestureTool {
  override readonly pressesApart = true;
  override selectionMode = 'direct' as const;

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const reach = reachOf(event, ANCHOR_REACH);
    // The handles of selected paths can be far away from their bounding boxes.
    const selected = [...selectedTextPaths(editor), ...selectedEditablePaths(editor)];
    const paths = new Set([...editablePathsNear(editor, event, reach), ...selected]);
    const hit = anchorHandleAt(editor, event.sx, event.sy, paths, { reach });
    if (hit) this.drag = this.convert(hit, event);
  }

  private convert({ path, index, part }: AnchorHit, press: ToolEvent): Gesture | null {
    const editor = this.editor!;
    const { doc } = editor;
    const tx = this.beginChange(() => doc.begin('Convert Anchor Point'));
    if (!tx) return null;
    const before = path.anchors[index];
    const change = (anchor: Anchor) => reshapePath(doc, path, path.anchors.with(index, anchor));
    let moved = false;
    return {
      move(event) {
        moved ||= isDragged(editor, press, event, PULL_THRESHOLD);
        const { x, y } = event.shift
          ? constrainTo45(before.x, before.y, event.x, event.y, constrainAngle(editor))
          : snapHandle(editor, event);
        if (!moved || !Number.isFinite(x + y)) return;
        if (part === 'in') change({ ...before, ix: x, iy: y });
        else if (part === 'out') change({ ...before, ox: x, oy: y });
        else change({ ...before, ox: x, oy: y, ix: 2 * before.x - x, iy: 2 * before.y - y });
      },
      end() {
        if (!moved && part === 'anchor') {
          const bent = hasInHandle(before) || hasOutHandle(before);
          change(bent ? cornerPoint(before) : smoothAnchor(path.anchors, index, path.closed));
          editor.selectAnchors(path.id, [index]);
        }
        tx.commit();
      },
      cancel: () => tx.cancel(),
    };
  }
}

/** Returns an anchor without handles. */
export function cornerPoint(anchor: Anchor): Anchor {
  const { x, y } = anchor;
  return { ...anchor, ix: x, iy: y, ox: x, oy: y };
}
