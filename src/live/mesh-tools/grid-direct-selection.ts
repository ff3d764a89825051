/*
 * Connects the Direct Selection tool to objects made of grid points, such as meshes. A press looks
 * for a handle first, then a point, then a patch, settles the selection, and returns the drag that
 * continues the gesture. A marquee toggles the points it encloses against the selection remembered
 * from the press, so the press has to come before it.
 */
import { pointInRect } from '../../core/bounds/rects';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Rect } from '../../core/geometry/types';
import type { Gesture } from '../../editing/gestures/gesture';
import type { Tool } from '../../editing/gestures/tool';
import { meshPatchAt } from '../../engines/mesh/mesh-hits';
import { meshCellPoints } from '../../engines/mesh/mesh-node';
import type { DirectSelectionPlugin } from '../../tools/selection/direct-selection-hooks';
import { gridHandleDrag, gridPointDrag, type OpenChange } from './grid-drags';
import type { GridObjects } from './grid-objects';

/**
 * The selected points when a marquee started. The marquee of the tool itself runs first and may clear the
 * selection.
 */
const atPress = new WeakMap<GridObjects<never>, ReadonlyMap<string, ReadonlySet<number>>>();

/** Lets the Direct Selection tool edit grids. */
export function directSelectionOf<N extends Node>(
  objects: GridObjects<N>,
): Required<Pick<DirectSelectionPlugin, 'pointerDown' | 'marquee'>> {
  return {
    pointerDown: (tool, event) => pressGrid(objects, tool, event),
    marquee: (...marquee) => marqueeGrids(objects, ...marquee),
  };
}

/** Starts dragging the point, handle or patch under the pointer. */
function pressGrid<N extends Node>(
  objects: GridObjects<N>,
  { editor }: Tool,
  event: ToolEvent,
): Gesture | true | null {
  if (!editor) return null;
  atPress.set(objects as GridObjects<never>, objects.selected(editor));
  // Without a new transaction the drags still run but change nothing. That is the case while
  // another one is open or the document is read-only.
  const open: OpenChange = label => (editor.doc.tx || editor.doc.readOnly ? null : editor.doc.begin(label));
  const under = objects.at(editor, event.x, event.y);
  const grip = objects.gripAt(editor, event, objects.editable(editor, under));
  if (grip?.dir) return gridHandleDrag(editor, objects, grip.node, grip.k, grip.dir, open);
  if (grip) {
    const { node, k } = grip;
    const selected = objects.selectedOf(editor, node.id);
    // Pressing one of several selected points has to keep them all for the drag. Whether only this
    // one was meant is known on release.
    const isOneOfMany = selected.has(k) && !event.shift && countSelected(objects, editor) > 1;
    if (event.shift) objects.select(editor, node.id, [k], { toggle: true });
    else if (!selected.has(k)) objects.select(editor, node.id, [k]);
    // Shift has just deselected the point. Returning true marks the press as handled, with nothing
    // to drag.
    if (!objects.selectedOf(editor, node.id).has(k)) return true;
    const drag = gridPointDrag(editor, objects, node, k, event, open);
    if (!isOneOfMany) return drag;
    const end = (at: ToolEvent) => {
      drag.end(at);
      // A click without movement reduces the selection to the pressed point.
      if (!drag.moved) objects.select(editor, node.id, [k]);
    };
    // Spreading copies the value `moved` has now, which is false. `end` therefore asks the
    // original `drag`, whose getter stays current.
    return { ...drag, end };
  }
  const grid = under && objects.gridOf(editor.doc, under.id);
  const patch = grid && meshPatchAt(grid, event.x, event.y);
  if (!patch) return null;
  const corners = meshCellPoints(grid, patch.i, patch.j);
  const selected = objects.selectedOf(editor, under.id);
  // A patch with all corners selected leaves the selection alone, so a larger set of points can be
  // dragged by it.
  if (!corners.every(k => selected.has(k))) objects.select(editor, under.id, corners, { add: event.shift });
  return gridPointDrag(editor, objects, under, corners[0], event, open);
}

/** Selects the grid points inside a marquee. */
function marqueeGrids<N extends Node>(
  objects: GridObjects<N>,
  { editor }: Tool,
  rect: Rect,
  add: boolean,
): void {
  if (!editor) return;
  const earlier =
    (add && atPress.get(objects as GridObjects<never>)) || new Map<string, ReadonlySet<number>>();
  const found = new Map<string, Set<number>>();
  // Includes the objects from the press, as the tool may have deselected them since.
  for (const id of new Set([...editor.selection, ...earlier.keys()])) {
    const grid = objects.gridOf(editor.doc, id);
    if (!grid) continue;
    const inside = grid.points.flatMap((point, k) => (pointInRect(point, rect) ? k : []));
    const selected = new Set(earlier.get(id));
    // Points that were selected are removed, others added: with 0 and 1 selected before, enclosing
    // 1 and 2 leaves 0 and 2. A grid that lies entirely inside the marquee keeps its earlier
    // points.
    if (inside.length && inside.length < grid.points.length)
      for (const k of inside) if (!selected.delete(k)) selected.add(k);
    if (selected.size) found.set(id, selected);
  }
  // Adds, so that selecting points in one object doesn't drop those of another.
  for (const [id, selected] of found) objects.select(editor, id, selected, { add: true });
}

function countSelected<N extends Node>(objects: GridObjects<N>, editor: Editor): number {
  let count = 0;
  for (const indexes of objects.selected(editor).values()) count += indexes.size;
  return count;
}
