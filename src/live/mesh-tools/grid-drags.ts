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

/** Opens the transaction of a drag, or answers null where the document takes no change. */
export type OpenChange = (label: string) => Transaction | null;

/** A drag that tells whether it has moved anything. */
export interface GridDrag extends Gesture {
  readonly moved: boolean;
}

/** How far the pointer has to go before points follow it, in screen pixels. */
const THRESHOLD = 2;

/**
 * Moves all selected points with the one that was pressed, or that one alone when its object has none selected. `open`
 * may answer a transaction that is open already.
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
    const points = new Map(objects.selected(editor));
    if (!points.get(id)?.size) {
      points.clear();
      points.set(id, new Set([index]));
    }
    moving = [...points].flatMap(([each, indexes]) => {
      if (doc.isLocked(each)) return [];
      kind.prepare?.(doc, each);
      const grid = objects.gridOf(doc, each);
      return grid ? { id: each, grid, indexes } : [];
    });
    snap = collectSnapPoints(editor, new Set(points.keys()));
  };

  const slide = (event: ToolEvent, x: number, y: number): boolean => {
    const [{ id: only, grid, indexes }] = moving;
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
        moved = true;
        begin();
      }
      const start = moving.find(each => each.id === id)?.grid.points[index];
      if (!tx || !start) return;
      let [dx, dy] = [event.x - press.x, event.y - press.y];
      if (event.shift) {
        if (kind.slides && slide(event, start.x + dx, start.y + dy)) return;
        editor.alignmentGuides = null;
        if (!kind.slides) ({ x: dx, y: dy } = constrainTo45(0, 0, dx, dy, constrainAngle(editor)));
      } else {
        const { x, y, lines, labels } = snapPoint(editor, start.x + dx, start.y + dy, snap);
        editor.alignmentGuides = { lines, labels };
        [dx, dy] = [x - start.x, y - start.y];
      }
      for (const { id: each, grid, indexes } of moving) {
        const points = [...grid.points];
        for (const k of indexes) points[k] = translateMeshPoint(points[k], dx, dy);
        // A slide before may have changed other points too: each step counts from the start.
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

/** Lets a new point follow the pointer. The step that has added it stays open until then, and ends with the press. */
export function newPointDrag<N extends Node>(
  editor: Editor,
  objects: GridObjects<N>,
  node: N,
  index: number,
  press: ToolEvent,
  tx: Transaction,
): Gesture {
  objects.select(editor, node.id, [index]);
  const drag = gridPointDrag(editor, objects, node, index, press, () => tx);
  return {
    move: event => drag.move(event),
    end(event) {
      drag.end(event);
      if (!drag.moved) tx.commit();
    },
    cancel() {
      drag.cancel();
      if (!drag.moved) tx.cancel();
    },
  };
}

/** Moves the end of one handle; Shift keeps it to eight directions. */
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
      kind.setPoints(doc, id, grid.points.with(index, withMeshHandle(point, direction, end)));
    },
    end: () => tx?.commit(),
    cancel: () => tx?.cancel(),
  };
}
