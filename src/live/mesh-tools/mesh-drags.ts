import type { Transaction } from '../../core/document/history';
import type { Editor } from '../../core/editor/editor';
import { constrainAngle, constrainTo45 } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { clearFeedback, type Gesture, isDragged, showDistance } from '../../tools/base/gesture';
import { snapPoint } from '../../tools/base/snap';
import { collectSnapPoints, type SnapContext } from '../../tools/base/snap-points';
import { nearestSlide, slideMeshPoint } from '../mesh/mesh-edits';
import {
  isMesh,
  type MeshDirection,
  type MeshNode,
  translateMeshPoint,
  withMeshHandle,
} from '../mesh/mesh-node';
import { selectedMeshPoints } from './mesh-selection';

/** Opens the transaction of a drag, or answers null where the document takes no change. */
export type OpenChange = (label: string) => Transaction | null;

/** A drag that tells whether it has moved anything. */
export interface MeshDrag extends Gesture {
  readonly moved: boolean;
}

/** How far the pointer has to go before points follow it, in screen pixels. */
const THRESHOLD = 2;

/**
 * Moves all selected points with the one that was pressed, or that one alone when its mesh has none selected. Shift
 * slides a single point along its row or column. `open` may answer a transaction that is open already.
 */
export function meshPointDrag(
  editor: Editor,
  { id }: MeshNode,
  index: number,
  press: ToolEvent,
  open: OpenChange,
): MeshDrag {
  const { doc } = editor;
  let moving: [MeshNode, ReadonlySet<number>][] = [];
  let tx: Transaction | null = null;
  let snap: SnapContext | null = null;
  let moved = false;

  const begin = () => {
    tx = open('Move Mesh Point');
    const points = new Map(selectedMeshPoints(editor));
    if (!points.get(id)?.size) {
      points.clear();
      points.set(id, new Set([index]));
    }
    moving = [...points].flatMap(([each, indexes]) => {
      const mesh = doc.get(each);
      return isMesh(mesh) ? [[mesh, indexes]] : [];
    });
    snap = collectSnapPoints(editor, new Set(points.keys()));
  };

  const slide = (event: ToolEvent, x: number, y: number): boolean => {
    const [mesh, indexes] = moving[0];
    const along = moving.length === 1 && indexes.size === 1 ? nearestSlide(mesh, index, x, y) : null;
    if (!along) return false;
    const { points } = slideMeshPoint(mesh, index, along.axis, along.u);
    doc.update(mesh.id, { points });
    editor.alignmentGuides = null;
    const [from, to] = [mesh.points[index], points[index]];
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
      const start = moving.find(([mesh]) => mesh.id === id)?.[0].points[index];
      if (!tx || !start) return;
      let [dx, dy] = [event.x - press.x, event.y - press.y];
      if (event.shift) {
        if (slide(event, start.x + dx, start.y + dy)) return;
        editor.alignmentGuides = null;
      } else {
        const { x, y, lines, labels } = snapPoint(editor, start.x + dx, start.y + dy, snap);
        editor.alignmentGuides = { lines, labels };
        [dx, dy] = [x - start.x, y - start.y];
      }
      for (const [mesh, indexes] of moving) {
        const points = [...mesh.points];
        for (const k of indexes) points[k] = translateMeshPoint(points[k], dx, dy);
        // A slide before may have changed other points too: each step counts from the start.
        doc.update(mesh.id, { points });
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

/** Moves the end of one handle; Shift keeps it to eight directions. */
export function meshHandleDrag(
  editor: Editor,
  mesh: MeshNode,
  index: number,
  direction: MeshDirection,
  open: OpenChange,
): MeshDrag {
  const point = mesh.points[index];
  let tx: Transaction | null = null;
  let moved = false;
  return {
    get moved() {
      return moved;
    },
    move(event) {
      if (!moved) tx = open('Move Mesh Handle');
      moved = true;
      if (!tx) return;
      const end = event.shift
        ? constrainTo45(point.x, point.y, event.x, event.y, constrainAngle(editor))
        : event;
      editor.doc.update(mesh.id, {
        points: mesh.points.with(index, withMeshHandle(point, direction, end)),
      });
    },
    end: () => tx?.commit(),
    cancel: () => tx?.cancel(),
  };
}
