/*
 * Sorts a press by what lies under it: plugins come first, then points and handles of editable
 * meshes, then mesh lines, and last the area of a mesh or path. A press either finishes at once,
 * as a removal does, or leaves a gesture in `drag` that follows the pointer. Transactions come
 * from `open`, which may give null. One that is passed to `addPoint` is committed there or handed
 * on to the new drag.
 */
import { sharedBounds } from '../../core/bounds/node-bounds';
import { inflateRect, pointInRect } from '../../core/bounds/rects';
import type { Transaction } from '../../core/document/history';
import type { Node, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { reachOf } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { hitTestDocument } from '../../editing/gestures/hit-test';
import { addMeshPointToNode, deleteMeshLines } from '../../engines/mesh/change-mesh';
import { convertPathToMesh, isEditablePath } from '../../engines/mesh/convert-path';
import { hitMeshLine } from '../../engines/mesh/mesh-hits';
import { isMesh, type MeshNode } from '../../engines/mesh/mesh-node';
import { meshColor } from '../../engines/mesh/mesh-paints';
import { gridHandleDrag, gridPointDrag, newPointDrag, type OpenChange } from './grid-drags';
import type { GridGrip } from './grid-objects';
import { meshes } from './mesh-grids';
import { meshToolPlugins } from './mesh-tool-plugins';

/** Hit distance for mesh lines, in screen pixels. */
const LINE_REACH = 3;

/** Adds, moves and removes points of gradient meshes, and converts filled paths to meshes. */
export class MeshTool extends GestureTool {
  override selectionMode = 'direct' as const;

  /**
   * The editor is read when a change starts, not when the tool is constructed.
   */
  private readonly open: OpenChange = label => this.beginChange(() => this.editor!.doc.begin(label));

  override onHover(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const node = this.nodeAt(editor, event, 3);
    editor.setHover(node?.id ?? null);
    // All plugins get the hover, because `map` finishes before `find` takes the first cursor that
    // is not empty.
    const cursor = meshToolPlugins.map(plugin => plugin.hover?.(this, event)).find(Boolean);
    if (cursor) {
      this.setCursor(cursor);
      return;
    }
    const grip = meshes.gripAt(editor, event, meshes.editable(editor, isMesh(node) ? node : null));
    // With Alt over a mesh or path, the cursor is `not-allowed` even if a point is in reach.
    this.setCursor(node && event.alt ? 'not-allowed' : grip ? 'pointer' : node ? 'crosshair' : 'default');
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    for (const plugin of meshToolPlugins) {
      const taken = plugin.pointerDown?.(this, event);
      if (!taken) continue;
      // True means that the plugin is done with the press, so no gesture is kept. Either way the
      // tool's own handling is skipped.
      this.drag = taken === true ? null : taken;
      return;
    }
    const under = meshes.at(editor, event.x, event.y);
    const editable = meshes.editable(editor, under);
    const grip = meshes.gripAt(editor, event, editable);
    // A grip wins over the line that runs through it. With Alt, a press that misses both does
    // nothing, so it neither adds a point nor clears the selection.
    if (grip) this.pressGrip(editor, event, grip);
    else if (!this.pressLine(editor, event, editable) && !event.alt) this.pressArea(editor, event, under);
  }

  private pressGrip(editor: Editor, event: ToolEvent, { node: mesh, k, dir }: GridGrip<MeshNode>): void {
    if (dir) {
      // Handles come before the check for Alt, so an Alt press on a handle never deletes its
      // point.
      this.drag = gridHandleDrag(editor, meshes, mesh, k, dir, this.open);
      return;
    }
    if (event.alt) {
      this.remove(editor, mesh, 'Delete Mesh Point', k);
      return;
    }
    // Without Shift, a press on a point that is already selected keeps the other selected points,
    // while a press on an unselected one replaces them.
    if (event.shift) meshes.select(editor, mesh.id, [k], { toggle: true });
    else if (!meshes.selectedOf(editor, mesh.id).has(k)) meshes.select(editor, mesh.id, [k]);
    // Shift may just have deselected the point, and then there is nothing to drag.
    if (meshes.selectedOf(editor, mesh.id).has(k))
      this.drag = gridPointDrag(editor, meshes, mesh, k, event, this.open);
  }

  /**
   * Handles a press on a mesh line: adds a line across it, or removes it with Alt. Returns whether a line was
   * pressed.
   */
  private pressLine(editor: Editor, event: ToolEvent, editable: readonly MeshNode[]): boolean {
    // The screen distance becomes a document distance, as the line is tested against document
    // coordinates. `addPoint` gets the same value as its tolerance.
    const reach = hitTolerance(editor, reachOf(event, LINE_REACH));
    for (const mesh of editable) {
      const line = hitMeshLine(mesh, event.x, event.y, reach);
      if (!line) continue;
      if (event.alt) this.remove(editor, mesh, 'Delete Mesh Line', line);
      else this.addPoint(editor, event, mesh, this.open('Add Mesh Point'), reach);
      // True even if no transaction could be opened, so that the press does not go on to
      // `pressArea`.
      return true;
    }
    return false;
  }

  private pressArea(editor: Editor, event: ToolEvent, mesh: MeshNode | null): void {
    if (mesh) {
      this.addPoint(editor, event, mesh, this.open('Add Mesh Point'));
      return;
    }
    const path = this.nodeAt(editor, event, 2);
    if (!path) editor.clearSelection();
    else if (!isMesh(path)) this.convert(editor, event, path);
  }

  /** Converts a path to a mesh and adds its first point, as a single undo step. */
  private convert(editor: Editor, event: ToolEvent, { id }: PathNode): void {
    // The transaction has to be open before the path is converted, so that the conversion and the
    // first point are undone together. If the conversion fails, it is cancelled.
    const tx = this.open('Create Gradient Mesh');
    const mesh = tx && convertPathToMesh(editor.doc, id);
    if (mesh) this.addPoint(editor, event, mesh, tx);
    else tx?.cancel();
  }

  /** Adds a point that follows the pointer until it is released. */
  private addPoint(
    editor: Editor,
    event: ToolEvent,
    { id }: MeshNode,
    tx: Transaction | null,
    tolerance = 0,
  ): void {
    if (!tx) return;
    const { doc, style } = editor;
    // With Shift, or if the current fill is not solid, no color is passed and the point takes the
    // one that the mesh has there.
    const color = !event.shift && style.fill?.type === 'solid' ? meshColor(doc, style.fill) : null;
    const k = addMeshPointToNode(doc, id, event.x, event.y, { tolerance, color });
    const mesh = doc.get(id);
    // A negative index means that no point was added. The commit still keeps a path conversion
    // made earlier in the same transaction.
    if (k < 0 || !isMesh(mesh)) {
      editor.select([id]);
      tx.commit();
      return;
    }
    // The transaction stays open here, because the drag goes on changing the mesh in it.
    this.drag = newPointDrag(editor, meshes, mesh, k, event, tx);
  }

  private remove(
    editor: Editor,
    { id }: MeshNode,
    label: string,
    at: Parameters<typeof deleteMeshLines>[2],
  ): void {
    const tx = this.open(label);
    if (!tx) return;
    deleteMeshLines(editor.doc, id, at);
    tx.commit();
    // Point indexes shift when lines go, so the mesh is selected by its id without any points.
    editor.select([id]);
  }

  /** Returns the mesh or filled path under the pointer. */
  private nodeAt(editor: Editor, event: ToolEvent, reach: number): MeshNode | PathNode | null {
    const tolerance = hitTolerance(editor, reachOf(event, reach));
    const node = hitTestDocument(editor.doc, event.x, event.y, tolerance, {
      filter: ({ id }) => editor.inIsolation(id),
    });
    if (!isMesh(node) && !isFilledPath(node)) return null;
    // Repeated copies and blend steps are found by hit testing, but their source object is elsewhere.
    const box = sharedBounds(editor.doc, node, 'geometric');
    // The box grows by the same tolerance as the hit test, or hits just outside an edge would be
    // lost.
    return box && pointInRect(event, inflateRect(box, tolerance)) ? node : null;
  }
}

/**
 * A path without a fill counts as empty canvas here, so pressing it clears the selection.
 */
function isFilledPath(node: Node | null): node is PathNode {
  return isEditablePath(node) && !!node.fill;
}
