/*
 * Turns presses on envelope meshes into selections, drags and added or deleted mesh lines. The
 * Mesh tool tries a point first, then a line, then the patch under the pointer, and the first
 * handler that doesn't return null takes the press. Changes to the number of lines go through
 * `changeMesh`, which first converts a warp to a mesh. Drags that add a point keep their
 * transaction open until the gesture ends, so `open` must succeed before anything is changed.
 */
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { type Gesture, reachOf } from '../../editing/gestures/gesture';
import type { Tool } from '../../editing/gestures/tool';
import { hitMeshLine, meshPatchAt } from '../../engines/mesh/mesh-hits';
import { meshPointIndex, meshRowCol } from '../../engines/mesh/mesh-node';
import type { DirectSelectionPlugin } from '../../tools/selection/direct-selection-hooks';
import { directSelectionOf } from '../mesh-tools/grid-direct-selection';
import { gridHandleDrag, gridPointDrag, newPointDrag, type OpenChange } from '../mesh-tools/grid-drags';
import type { MeshToolPlugin } from '../mesh-tools/mesh-tool-plugins';
import { ensureMeshEnvelope, envelopes } from './envelope-grids';
import {
  deleteEnvelopeColumn,
  deleteEnvelopeRow,
  insertEnvelopeColumn,
  insertEnvelopeRow,
} from './envelope-meshes';
import { setEnvelopeMesh } from './envelope-operations';
import { type EnvelopeMesh, type EnvelopeNode, isEnvelope } from './envelope-records';

/** The maximum distance between a press and a mesh line, in screen pixels. */
const LINE_REACH = 3;

/**
 * Handles presses on mesh points and marquees; the code below adds only presses elsewhere on an
 * envelope.
 */
const gridSelection = directSelectionOf(envelopes);

/** Lets the Direct Selection tool edit envelope meshes. It can't reach the contents. */
export const envelopeDirectSelection: Required<Pick<DirectSelectionPlugin, 'pointerDown' | 'marquee'>> = {
  pointerDown(tool, event) {
    const drag = gridSelection.pointerDown(tool, event);
    const under = drag ? null : tool.editor && envelopes.at(tool.editor, event.x, event.y);
    if (!under) return drag;
    // A plain press on an envelope that is already selected leaves the selection alone, so other
    // selected objects stay selected. Returning true ends the press here, which keeps it from
    // reaching the contents.
    const { selection } = tool.editor!;
    if (event.shift || !selection.has(under.id)) tool.editor!.select([under.id], { add: event.shift });
    return true;
  },
  marquee: gridSelection.marquee,
};

/** Lets the Mesh tool add, move and delete mesh points of envelopes. */
export const envelopeMeshTool: Required<MeshToolPlugin> = {
  hover({ editor }, event) {
    const under = editor && envelopes.at(editor, event.x, event.y);
    const editable = editor ? envelopes.editable(editor, under) : [];
    // The cursor for Alt tells that a press would delete instead of add.
    if (editable.length && envelopes.gripAt(editor!, event, editable))
      return event.alt ? 'not-allowed' : 'pointer';
    return under ? (event.alt ? 'not-allowed' : 'crosshair') : null;
  },
  pointerDown({ editor }: Tool, event) {
    if (!editor) return null;
    const { doc } = editor;
    const under = envelopes.at(editor, event.x, event.y);
    const editable = envelopes.editable(editor, under);
    if (!editable.length) return null;
    // Gives null if another transaction is running or the document is read-only. The handlers then
    // still count the press as handled, but change nothing.
    const open: OpenChange = label => (doc.tx || doc.readOnly ? null : doc.begin(label));
    return (
      pressPoint(editor, event, editable, open) ??
      pressLine(editor, event, editable, open) ??
      (event.alt || (under && pressPatch(editor, event, under, open)))
    );
  },
};

/** Deletes the mesh lines through the selected points. Returns false if no points are selected. */
export function clearEnvelopePoints(editor: Editor): boolean {
  const selected = envelopes.selected(editor);
  if (!selected.size) return false;
  editor.doc.transact('Delete Envelope Mesh Point', () => {
    // All envelopes are changed in the same transaction, so one undo restores all of their lines.
    for (const [id, indexes] of selected) changeMesh(editor, id, mesh => withoutLines(mesh, indexes));
  });
  editor.select([...selected.keys()]);
  return true;
}

/** Returns a mesh without the inner lines through some points. */
function withoutLines(mesh: EnvelopeMesh, indexes: Iterable<number>): EnvelopeMesh {
  // Rows and columns are worked out from the original mesh, because the point indexes no longer
  // fit once a line is gone. Points in rows 3, 1 and 3 give the rows 3 and 1, each deleted once.
  // Deleting columns first doesn't affect the row numbers.
  const places = Array.from(indexes, k => meshRowCol(mesh, k));
  // In descending order, so that deleting a line doesn't change the index of the next one.
  const lines = (axis: 0 | 1) => [...new Set(places.map(place => place[axis]))].sort((a, b) => b - a);
  return lines(0).reduce(deleteEnvelopeRow, lines(1).reduce(deleteEnvelopeColumn, mesh));
}

/**
 * A gesture goes on to follow the pointer, true means the press is dealt with, and null lets the
 * next handler try.
 */
type Pressed = Gesture | true | null;

function pressPoint(
  editor: Editor,
  event: ToolEvent,
  editable: readonly EnvelopeNode[],
  open: OpenChange,
): Pressed {
  const grip = envelopes.gripAt(editor, event, editable);
  if (!grip) return null;
  const { node, k, dir } = grip;
  // A grip with a direction is a handle, which is dragged regardless of Alt or Shift.
  if (dir) return gridHandleDrag(editor, envelopes, node, k, dir, open);
  if (event.alt)
    return removeLines(editor, node, 'Delete Envelope Mesh Point', open, mesh => withoutLines(mesh, [k]));
  if (event.shift) envelopes.select(editor, node.id, [k], { toggle: true });
  else if (!envelopes.selectedOf(editor, node.id).has(k)) envelopes.select(editor, node.id, [k]);
  // Shift may just have deselected the pressed point, and then there is nothing to drag.
  if (!envelopes.selectedOf(editor, node.id).has(k)) return true;
  return gridPointDrag(editor, envelopes, node, k, event, open);
}

/** Adds a line across the pressed one or, with Alt, deletes the pressed one. */
function pressLine(
  editor: Editor,
  event: ToolEvent,
  editable: readonly EnvelopeNode[],
  open: OpenChange,
): Pressed {
  const reach = hitTolerance(editor, reachOf(event, LINE_REACH));
  for (const node of editable) {
    const grid = envelopes.gridOf(editor.doc, node.id);
    const line = grid && hitMeshLine(grid, event.x, event.y, reach);
    if (!line) continue;
    const { kind, i, j } = line;
    // On a horizontal line the position along it lies between two columns, so a column is added;
    // on a vertical line it is a row.
    const isRow = kind === 'h';
    if (event.alt)
      return removeLines(editor, node, 'Delete Envelope Mesh Line', open, mesh =>
        isRow ? deleteEnvelopeRow(mesh, i) : deleteEnvelopeColumn(mesh, j),
      );
    const t = apart(line.t);
    const add = (mesh: EnvelopeMesh) =>
      isRow ? insertEnvelopeColumn(mesh, j, t) : insertEnvelopeRow(mesh, i, t);
    // The new line comes right after the start of the pressed segment. Pressing row 2 between
    // columns 1 and 2 adds a column that becomes number 2, so the new point is at row 2, column 2.
    return addPoint(editor, event, node, open, add, isRow ? [i, j + 1] : [i + 1, j]);
  }
  return null;
}

function pressPatch(editor: Editor, event: ToolEvent, node: EnvelopeNode, open: OpenChange): Pressed {
  const grid = envelopes.gridOf(editor.doc, node.id);
  const patch = grid && meshPatchAt(grid, event.x, event.y);
  if (!patch) return null;
  const { i, j, s, t } = patch;
  // `s` runs across the columns and `t` across the rows. A press in the patch at row 0, column 1
  // adds row 1 and column 2, which meet at the point to drag.
  const add = (mesh: EnvelopeMesh) => insertEnvelopeRow(insertEnvelopeColumn(mesh, j, apart(s)), i, apart(t));
  return addPoint(editor, event, node, open, add, [i + 1, j + 1]);
}

/**
 * Adds mesh lines. Their intersection follows the pointer until it is released; everything is one undo step.
 */
function addPoint(
  editor: Editor,
  event: ToolEvent,
  { id }: EnvelopeNode,
  open: OpenChange,
  add: (mesh: EnvelopeMesh) => EnvelopeMesh,
  [row, col]: readonly [number, number],
): Pressed {
  const { doc } = editor;
  const tx = open('Add Envelope Mesh Point');
  if (!tx) return true;
  // Runs inside the transaction just opened, so converting a warp, adding the lines and dragging
  // the point are undone together.
  changeMesh(editor, id, add);
  const envelope = doc.get(id);
  // A warp whose contents have no bounds can't be converted to a mesh. The transaction is then
  // cancelled instead of being left open.
  if (!isEnvelope(envelope) || !envelope.live.mesh) {
    tx.cancel();
    return true;
  }
  // The index is taken from the changed mesh, since added lines shift the numbering of the points.
  const k = meshPointIndex(envelope.live.mesh, row, col);
  return newPointDrag(editor, envelopes, envelope, k, event, tx);
}

function removeLines(
  editor: Editor,
  { id }: EnvelopeNode,
  label: string,
  open: OpenChange,
  remove: (mesh: EnvelopeMesh) => EnvelopeMesh,
): true {
  const tx = open(label);
  if (!tx) return true;
  changeMesh(editor, id, remove);
  tx.commit();
  editor.select([id]);
  return true;
}

function changeMesh({ doc }: Editor, id: string, change: (mesh: EnvelopeMesh) => EnvelopeMesh): void {
  // Row and column numbers from a hit on a warp remain valid, because the conversion uses the size
  // of the same equivalent mesh that the tools see.
  ensureMeshEnvelope(doc, id);
  const envelope = doc.get(id);
  const mesh = isEnvelope(envelope) ? envelope.live.mesh : null;
  const changed = mesh && change(mesh);
  // A `change` that has nothing to do can return the mesh it was given, and then nothing is
  // written.
  if (changed && changed !== mesh) setEnvelopeMesh(doc, id, changed);
}

/** Keeps a minimum distance between a new line and its neighbors. */
function apart(t: number): number {
  // A press exactly on a neighbor, at 0 or 1, gives 0.001 or 0.999, so that no cell gets a width
  // or height of zero; 0.4 stays as it is.
  return Math.min(0.999, Math.max(0.001, t));
}
