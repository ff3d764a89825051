/*
 * Turns presses and marquees into selections and drags of mesh points. A press tries handles and
 * points first, then the patch under the pointer, and answers null if it meets none of them.
 * Selection is settled before a point drag is built, because that drag picks up the selected
 * points once it starts to move. `atPress` carries the selection from the press over to the
 * marquee that may follow.
 */
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Rect } from '../../core/geometry/types';
import { pointInRect } from '../../tools/base/marquee';
import type { Tool } from '../../tools/base/tool';
import type { PluginDrag } from '../../tools/selection/direct-selection-hooks';
import { meshPatchAt } from '../mesh/mesh-hits';
import { isMesh, meshCellPoints } from '../mesh/mesh-node';
import { type MeshDrag, meshHandleDrag, meshPointDrag, type OpenChange } from './mesh-drags';
import { meshAt, meshHandleOrPointAt } from './mesh-presses';
import { editableMeshes, meshPointSelection, selectedMeshPoints, selectMeshPoints } from './mesh-selection';

/** What was selected when a marquee began: the tool's own marquee, which comes first, may end it. */
let atPress: ReturnType<typeof selectedMeshPoints> = new Map();

/** Lets the Direct Selection tool take hold of points, handles and patches of meshes. */
export function meshDirectPointerDown({ editor }: Tool, event: ToolEvent): PluginDrag | null {
  if (!editor) return null;
  atPress = selectedMeshPoints(editor);
  // With a transaction already open or a read-only document this answers null. The press still
  // selects points, but the drag then changes nothing.
  const open: OpenChange = label => (editor.doc.tx || editor.doc.readOnly ? null : editor.doc.begin(label));
  const under = meshAt(editor, event.x, event.y);
  const grip = meshHandleOrPointAt(editor, event, editableMeshes(editor, under));
  if (grip?.dir) return pluginDrag(meshHandleDrag(editor, grip.mesh, grip.k, grip.dir, open));
  if (grip) {
    const { mesh, k } = grip;
    const selected = meshPointSelection(editor, mesh.id);
    // Pressing one of several selected points keeps them all, so that they can be dragged
    // together. Only a release without a drag reduces the selection to this point.
    const isOneOfMany = selected.has(k) && !event.shift && countSelected(editor) > 1;
    if (event.shift) selectMeshPoints(editor, mesh.id, [k], { toggle: true });
    else if (!selected.has(k)) selectMeshPoints(editor, mesh.id, [k]);
    // Shift has just deselected the point, so the press is answered with a drag that does nothing.
    if (!meshPointSelection(editor, mesh.id).has(k)) return {};
    const click = isOneOfMany ? () => selectMeshPoints(editor, mesh.id, [k]) : undefined;
    return pluginDrag(meshPointDrag(editor, mesh, k, event, open), click);
  }
  const patch = under && meshPatchAt(under, event.x, event.y);
  if (!patch) return null;
  const corners = meshCellPoints(under, patch.i, patch.j);
  const selected = meshPointSelection(editor, under.id);
  // If all corners are selected already, the selection stays as it is, so other selected points
  // move along with the patch.
  if (!corners.every(k => selected.has(k))) selectMeshPoints(editor, under.id, corners, { add: event.shift });
  // The first corner stands for the pressed point: it is the one that snaps, and the others follow
  // by the same distance.
  return pluginDrag(meshPointDrag(editor, under, corners[0], event, open));
}

/** Selects the points in a marquee that takes in a part of a mesh. */
export function meshMarquee({ editor }: Tool, rect: Rect, add: boolean): void {
  if (!editor) return;
  // When adding, meshes from the time of the press are included even if they have left the object
  // selection since.
  const ids = new Set([...editor.selection, ...(add ? atPress.keys() : [])]);
  const earlier = add ? atPress : new Map<string, ReadonlySet<number>>();
  const found = new Map<string, Set<number>>();
  for (const id of ids) {
    const mesh = editor.doc.get(id);
    if (!isMesh(mesh)) continue;
    const inside = mesh.points.flatMap((point, k) => (pointInRect(point, rect) ? k : []));
    // Points inside are toggled against the earlier ones: with 1 and 2 selected before and 2 and 3
    // inside, 1 and 3 remain. A marquee around no points or all points of a mesh leaves its
    // earlier points unchanged.
    const selected = new Set(earlier.get(id));
    if (inside.length && inside.length < mesh.points.length)
      for (const k of inside) if (!selected.delete(k)) selected.add(k);
    if (selected.size) found.set(id, selected);
  }
  for (const [id, selected] of found) selectMeshPoints(editor, id, selected, { add: true });
}

/**
 * Counts across all meshes, so one point in each of two meshes makes 2.
 */
function countSelected(editor: Editor): number {
  let count = 0;
  for (const indexes of selectedMeshPoints(editor).values()) count += indexes.size;
  return count;
}

function pluginDrag(drag: MeshDrag, click?: () => void): PluginDrag {
  return {
    move: event => drag.move(event),
    up(event) {
      drag.end(event);
      if (!drag.moved) click?.();
    },
    cancel: () => drag.cancel(),
  };
}
