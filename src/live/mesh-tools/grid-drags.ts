/*
 * Moves grid points and handles with the pointer, as one transaction per drag. Nothing is opened
 * at the press: the first effective move opens the transaction and records the grids as they are
 * then. Each later move calculates from those grids, not from the previous result, so errors don't
 * add up and moving back restores the start. Releasing commits and canceling reverts, and both do
 * nothing if no transaction was opened.
 */
import type { Transaction } from '../../core/document/history';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { constrainAngle, constrainTo45 } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { clearFeedback, type Gesture, isDragged, showDistance } from '../../editing/gestures/gesture';
import { snapPoint } from '../../editing/gestures/snap';
import { collectSnapPoints, type SnapContext } from '../../editing/gestures/snap-points';
import { nearestSlide, slideMeshPoint } from '../../engines/mesh/mesh-edits';
import {
  type BareGrid,
  type MeshDirection,
  translateMeshPoint,
  withMeshHandle,
} from '../../engines/mesh/mesh-node';
import type { GridObjects } from './grid-objects';

/** Opens the transaction of a drag. Returns null if the document can't be changed. */
export type OpenChange = (label: string) => Transaction | null;

/** A drag that knows whether anything has moved. */
export interface GridDrag extends Gesture {
  readonly moved: boolean;
}

/** Minimum distance in screen pixels before points move. */
const THRESHOLD = 2;

/**
 * Drags the pressed point with all selected points, or on its own if its object has no selected points.
 * `open` may return a transaction that is already open.
 */
export function gridPointDrag<N extends Node>(
  editor: Editor,
  objects: GridObjects<N>,
  { id }: N,
  index: number,
  press: ToolEvent,
  open: OpenChange,
): GridDrag {
  const { doc } = editor;
  const { kind } = objects;
  let moving: { id: string; grid: BareGrid; indexes: ReadonlySet<number> }[] = [];
  let tx: Transaction | null = null;
  let snap: SnapContext | null = null;
  let moved = false;

  const begin = () => {
    tx = open(`Move ${kind.name} Point`);
    if (!tx) return;
    // A copy, because the lines below may replace its content without touching the editor's
    // selection.
    const points = new Map(objects.selected(editor));
    if (!points.get(id)?.size) {
      points.clear();
      points.set(id, new Set([index]));
    }
    moving = [...points].flatMap(([each, indexes]) => {
      if (doc.isLocked(each)) return [];
      // Has to come before the grid is read, so that the drag starts from the prepared state.
      kind.prepare?.(doc, each);
      const grid = objects.gridOf(doc, each);
      return grid ? { id: each, grid, indexes } : [];
    });
    snap = collectSnapPoints(editor, new Set(points.keys()));
  };

  const slide = (event: ToolEvent, x: number, y: number): boolean => {
    const [{ id: only, grid, indexes }] = moving;
    // Sliding along the grid lines is defined for a single point. With several the function gives
    // up, and the caller moves them freely.
    const along = moving.length === 1 && indexes.size === 1 ? nearestSlide(grid, index, x, y) : null;
    if (!along) return false;
    const { points } = slideMeshPoint(grid, index, along.axis, along.u);
    kind.setPoints(doc, only, points);
    editor.alignmentGuides = null;
    const [from, to] = [grid.points[index], points[index]];
    showDistance(editor, event, to.x - from.x, to.y - from.y);
    return true;
  };

  return {
    get moved() {
      return moved;
    },
    move(event) {
      if (!moved) {
        if (!isDragged(editor, press, event, THRESHOLD)) return;
        // Set even if no transaction can be opened, so that `begin` isn't tried again on each
        // move. The threshold no longer applies either, and points can be dragged back to where
        // they were.
        moved = true;
        begin();
      }
      // Undefined if the pressed object was left out, for example because it is locked. Then
      // nothing moves, not even other selected objects.
      const start = moving.find(each => each.id === id)?.grid.points[index];
      if (!tx || !start) return;
      let [dx, dy] = [event.x - press.x, event.y - press.y];
      if (event.shift) {
        // If there is nothing to slide along, the point follows the pointer without snapping or
        // constraint.
        if (kind.slides && slide(event, start.x + dx, start.y + dy)) return;
        editor.alignmentGuides = null;
        if (!kind.slides) ({ x: dx, y: dy } = constrainTo45(0, 0, dx, dy, constrainAngle(editor)));
      } else {
        const { x, y, lines, labels } = snapPoint(editor, start.x + dx, start.y + dy, snap);
        editor.alignmentGuides = { lines, labels };
        // Snapping applies to the pressed point, and the others take over its offset. If it starts
        // at x = 10, is dragged by 4 and snaps to 15, all points move by 5 and keep their
        // distances.
        [dx, dy] = [x - start.x, y - start.y];
      }
      for (const { id: each, grid, indexes } of moving) {
        const points = [...grid.points];
        for (const k of indexes) points[k] = translateMeshPoint(points[k], dx, dy);
        // Sliding may have changed other points as well, so each move starts from the original points.
        kind.setPoints(doc, each, points);
      }
      showDistance(editor, event, dx, dy);
    },
    end() {
      clearFeedback(editor);
      tx?.commit();
    },
    cancel() {
      clearFeedback(editor);
      tx?.cancel();
    },
  };
}

/** Drags a new point. The transaction that added the point stays open until the pointer is released. */
export function newPointDrag<N extends Node>(
  editor: Editor,
  objects: GridObjects<N>,
  node: N,
  index: number,
  press: ToolEvent,
  tx: Transaction,
): Gesture {
  // The drag moves whatever is selected in the object, so the new point has to be selected first.
  objects.select(editor, node.id, [index]);
  const drag = gridPointDrag(editor, objects, node, index, press, () => tx);
  return {
    move: event => drag.move(event),
    end(event) {
      drag.end(event);
      // The inner drag commits only a transaction it has opened, which takes a move. After a mere
      // click the new point would otherwise stay uncommitted. The same goes for canceling.
      if (!drag.moved) tx.commit();
    },
    cancel() {
      drag.cancel();
      if (!drag.moved) tx.cancel();
    },
  };
}

/** Drags one handle. Shift constrains it to multiples of 45°. */
export function gridHandleDrag<N extends Node>(
  editor: Editor,
  objects: GridObjects<N>,
  { id }: N,
  index: number,
  direction: MeshDirection,
  open: OpenChange,
): GridDrag {
  const { doc } = editor;
  const { kind } = objects;
  let tx: Transaction | null = null;
  let grid: BareGrid | null = null;
  let moved = false;
  return {
    get moved() {
      return moved;
    },
    move(event) {
      if (!moved) {
        // Handles have no minimum distance: the first move already opens the transaction.
        moved = true;
        tx = open(`Move ${kind.name} Handle`);
        if (tx) kind.prepare?.(doc, id);
        grid = objects.gridOf(doc, id);
      }
      if (!tx || !grid) return;
      const point = grid.points[index];
      const end = event.shift
        ? constrainTo45(point.x, point.y, event.x, event.y, constrainAngle(editor))
        : event;
      // `with` returns a new array, so the recorded grid stays as it was for the next move.
      kind.setPoints(doc, id, grid.points.with(index, withMeshHandle(point, direction, end)));
    },
    end: () => tx?.commit(),
    cancel: () => tx?.cancel(),
  };
}
