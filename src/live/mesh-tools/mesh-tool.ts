import type { Transaction } from '../../core/document/history';
import type { Node, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { reachOf } from '../../tools/base/gesture';
import { GestureTool } from '../../tools/base/gesture-tool';
import { hitTestDocument } from '../../tools/base/hit-test';
import { addMeshPointToNode, deleteMeshLines } from '../mesh/change-mesh';
import { convertPathToMesh, isEditablePath } from '../mesh/convert-path';
import { hitMeshLine } from '../mesh/mesh-hits';
import { isMesh, type MeshNode } from '../mesh/mesh-node';
import { meshHandleDrag, meshPointDrag, type OpenChange } from './mesh-drags';
import { type MeshGrip, meshAt, meshHandleOrPointAt } from './mesh-presses';
import { editableMeshes, meshPointSelection, selectMeshPoints } from './mesh-selection';
import { meshToolPlugins } from './mesh-tool-plugins';

/** How near a press has to be to a line of a mesh, in screen pixels. */
const LINE_REACH = 3;

/** Adds, moves and removes points of gradient meshes, and makes meshes of filled paths. */
export class MeshTool extends GestureTool {
  override selectionMode = 'direct' as const;

  private readonly open: OpenChange = label => this.beginChange(() => this.editor!.doc.begin(label));

  override activate(): void {
    this.setCursor('crosshair');
    this.status();
  }

  override onHover(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const node = this.nodeAt(editor, event, 3);
    editor.setHover(node?.id ?? null);
    const grip = meshHandleOrPointAt(editor, event, editableMeshes(editor, isMesh(node) ? node : null));
    this.setCursor(node && event.alt ? 'not-allowed' : grip ? 'pointer' : node ? 'crosshair' : 'default');
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    for (const plugin of meshToolPlugins) {
      const taken = plugin.pointerDown(this, event);
      if (!taken) continue;
      this.drag = taken === true ? null : taken;
      return;
    }
    const under = meshAt(editor, event.x, event.y);
    const meshes = editableMeshes(editor, under);
    const grip = meshHandleOrPointAt(editor, event, meshes);
    if (grip) this.pressGrip(editor, event, grip);
    else if (!this.pressLine(editor, event, meshes) && !event.alt) this.pressArea(editor, event, under);
  }

  private pressGrip(editor: Editor, event: ToolEvent, { mesh, k, dir }: MeshGrip): void {
    if (dir) {
      this.drag = meshHandleDrag(editor, mesh, k, dir, this.open);
      return;
    }
    if (event.alt) {
      this.remove(editor, mesh, 'Delete Mesh Point', k);
      return;
    }
    if (event.shift) selectMeshPoints(editor, mesh.id, [k], { toggle: true });
    else if (!meshPointSelection(editor, mesh.id).has(k)) selectMeshPoints(editor, mesh.id, [k]);
    if (meshPointSelection(editor, mesh.id).has(k))
      this.drag = meshPointDrag(editor, mesh, k, event, this.open);
  }

  /** A press on a line of a mesh adds another one across it, or with Alt removes it. Answers whether there was one. */
  private pressLine(editor: Editor, event: ToolEvent, meshes: readonly MeshNode[]): boolean {
    const reach = hitTolerance(editor, reachOf(event, LINE_REACH));
    for (const mesh of meshes) {
      const line = hitMeshLine(mesh, event.x, event.y, reach);
      if (!line) continue;
      if (event.alt) this.remove(editor, mesh, 'Delete Mesh Line', line);
      else this.addPoint(editor, event, mesh, this.open('Add Mesh Point'), reach);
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

  /** Makes a mesh of a path and adds its first point, in one step. */
  private convert(editor: Editor, event: ToolEvent, { id }: PathNode): void {
    const tx = this.open('Create Gradient Mesh');
    const mesh = tx && convertPathToMesh(editor.doc, id);
    if (mesh) this.addPoint(editor, event, mesh, tx);
    else tx?.cancel();
  }

  /** Adds a point, which follows the pointer until it is released and the transaction ends. */
  private addPoint(
    editor: Editor,
    event: ToolEvent,
    { id }: MeshNode,
    tx: Transaction | null,
    tolerance = 0,
  ): void {
    if (!tx) return;
    const { doc, style } = editor;
    const color = !event.shift && style.fill?.type === 'solid' ? style.fill.color : null;
    const k = addMeshPointToNode(doc, id, event.x, event.y, { tolerance, color });
    const mesh = doc.get(id);
    if (k < 0 || !isMesh(mesh)) {
      editor.select([id]);
      tx.commit();
      return;
    }
    selectMeshPoints(editor, id, [k]);
    const drag = meshPointDrag(editor, mesh, k, event, () => tx);
    this.drag = {
      move: at => drag.move(at),
      end(at) {
        drag.end(at);
        if (!drag.moved) tx.commit();
      },
      cancel() {
        drag.cancel();
        if (!drag.moved) tx.cancel();
      },
    };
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
    editor.select([id]);
  }

  /** The mesh or the filled path under the pointer that the tool can work on. */
  private nodeAt(editor: Editor, event: ToolEvent, reach: number): MeshNode | PathNode | null {
    const node = hitTestDocument(editor.doc, event.x, event.y, hitTolerance(editor, reachOf(event, reach)), {
      filter: ({ id }) => editor.inIsolation(id),
    });
    return isMesh(node) || isFilledPath(node) ? node : null;
  }
}

function isFilledPath(node: Node | null): node is PathNode {
  return isEditablePath(node) && !!node.fill;
}
