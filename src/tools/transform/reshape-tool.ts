/*
 * Bends selected paths by dragging an anchor or a spot on an outline. A press picks the target,
 * opens a transaction, adds an anchor if the spot has none, and works out one weight per anchor.
 * Moves then apply the weighted offset to the outline as it was at the press, so the weights and
 * starting anchors have to stay fixed for the whole drag. Release commits the transaction and
 * cancel rolls it back, including an added anchor.
 */
import { geometricBounds } from '../../core/bounds/node-bounds';
import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { constrainTo45, hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { nearestOnSubpath } from '../../core/geometry/curves';
import type { Anchor } from '../../core/geometry/types';
import { anchorHandleAt, offsetAnchor } from '../../editing/gestures/anchor-handles';
import { isDragged, reachOf, showDistance } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { reshapePath } from '../../editing/gestures/reshape-path';
import { editablePath } from '../../engines/type/layout/editable-path';
import { addAnchorPoint, isAtBox, type PathPlace } from '../drawing/anchor-editing';
import { selectedPaths } from '../selection/direct-candidates';

const REACH = 5;
/** Distance at which a press becomes a drag, in screen pixels. */
const THRESHOLD = 2;

/** Radius of influence, as a fraction of the path's diagonal. Doubled with Alt. */
const FALLOFF = 0.3;

/** An anchor of a selected path, or a position on its outline. */
type Target = { path: PathNode; index: number } | { path: PathNode; place: PathPlace };

/** Bends selected paths. Anchors near the dragged point follow it, less with increasing distance. */
export class ReshapeTool extends GestureTool {
  override selectionMode = 'direct' as const;

  override onHover(event: ToolEvent): void {
    const { editor } = this;
    // Uses the same pick as the press, so the move cursor appears exactly where a press would find
    // a target.
    this.setCursor(editor && pick(editor, event) ? 'var(--cursor-move)' : 'default');
  }

  override onPointerDown(press: ToolEvent): void {
    const { editor } = this;
    const target = editor && pick(editor, press);
    // The transaction has to be open before addAnchorPoint runs, so that the new anchor and the
    // bend form one undo step and are cancelled together.
    const tx = target && this.beginChange(() => editor.doc.begin('Reshape'));
    if (!tx) return;
    const { doc } = editor;
    const { id } = target.path;
    const index = 'place' in target ? addAnchorPoint(editor, target.path, target.place) : target.index;
    // With Shift at the press, the anchors already selected on this path are dragged too. Without
    // Shift, or without an entry for the path, the set holds only the pressed anchor.
    const grabbed = new Set(press.shift ? editor.anchors.get(id) : []).add(index);
    editor.anchors.set(id, grabbed);
    editor.emit('selection');

    // Read again from the document, because target.path was picked before an anchor may have been
    // added and the indexes in grabbed refer to the new outline.
    const path = editablePath(doc.get(id))!;
    const { w, h } = geometricBounds(doc, path)!;
    // A path with a diagonal of 200 gets a radius of 60, or 120 with Alt. The minimum of 1 matters
    // for a path without extent: with a radius of 0, even anchors at distance 0 would get weight 0
    // and stay behind.
    const radius = Math.max(1, Math.hypot(w, h) * FALLOFF * (press.alt ? 2 : 1));
    const weights = reshapeWeights(path.anchors, grabbed, radius);
    let moved = false;
    this.drag = {
      move(event) {
        // Stays true once the threshold is passed, so the pointer can return to the press point
        // and bring the offset back to zero.
        moved ||= isDragged(editor, press, event, THRESHOLD);
        if (!moved) return;
        let [dx, dy] = [event.x - press.x, event.y - press.y];
        if (event.shift) ({ x: dx, y: dy } = constrainTo45(0, 0, dx, dy));
        // The offset is the total since the press and is applied to the starting anchors. Using
        // the current anchors would add up the offsets of all moves.
        reshapePath(doc, path, offsetAnchorsByWeights(path.anchors, weights, dx, dy));
        showDistance(editor, event, dx, dy);
      },
      end: () => tx.commit(),
      cancel: () => tx.cancel(),
    };
  }
}

/** Returns how far each anchor follows the dragged ones, from 1 (completely) to 0 (beyond the radius). */
function reshapeWeights(anchors: readonly Anchor[], grabbed: ReadonlySet<number>, radius: number): number[] {
  const held = [...grabbed].map(index => anchors[index]);
  return anchors.map(({ x, y }, i) => {
    if (grabbed.has(i)) return 1;
    // The nearest dragged anchor alone decides the weight, so the influence of several dragged
    // anchors doesn't add up.
    const distance = Math.min(...held.map(anchor => Math.hypot(anchor.x - x, anchor.y - y)));
    // A half cosine wave that levels off at both ends. With radius 60, a distance of 30 gives 0.5
    // + 0.5 · cos(90°) = 0.5, and a distance of 60 gives 0.
    return distance < radius ? 0.5 + 0.5 * Math.cos((Math.PI * distance) / radius) : 0;
  });
}

function offsetAnchorsByWeights(
  anchors: readonly Anchor[],
  weights: readonly number[],
  dx: number,
  dy: number,
): Anchor[] {
  return anchors.map((anchor, i) => {
    const weight = weights[i];
    return weight ? offsetAnchor(anchor, weight * dx, weight * dy) : anchor;
  });
}

/** Returns the anchor or position on a selected path under the pointer. Prefers anchors. */
function pick(editor: Editor, event: ToolEvent): Target | null {
  const tolerance = hitTolerance(editor, reachOf(event, REACH));
  const paths = selectedPaths(editor).filter(path => isAtBox(editor.doc, path, event, tolerance));
  // Converts the tolerance back to screen pixels, because anchorHandleAt gets the screen position,
  // while the outline search below compares document distances.
  const reach = tolerance * editor.view.zoom;
  const anchor = anchorHandleAt(editor, event.sx, event.sy, paths, { handles: false, reach });
  if (anchor) return anchor;
  let nearest: Target | null = null;
  let least = tolerance;
  for (const path of paths) {
    const place = nearestOnSubpath(path.anchors, path.closed, event.x, event.y);
    // A place exactly at the tolerance still counts, and of two equally near paths the later one
    // wins.
    if (!place || place.d > least) continue;
    nearest = { path, place };
    least = place.d;
  }
  return nearest;
}
