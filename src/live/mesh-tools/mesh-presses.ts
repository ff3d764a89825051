import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { reachOf } from '../../tools/base/gesture';
import { hitTestDocument } from '../../tools/base/hit-test';
import { hitMeshHandle, hitMeshPoint } from '../mesh/mesh-hits';
import { isMesh, type MeshDirection, type MeshNode } from '../mesh/mesh-node';
import { meshPointSelection } from './mesh-selection';

/** How near a press has to be to a point or handle, in screen pixels. */
export const MESH_HIT_RADIUS = 5;

/** A point of a mesh, or with `dir` one of its handles. */
export interface MeshGrip {
  mesh: MeshNode;
  k: number;
  dir?: MeshDirection;
}

/** The mesh under a document point. */
export function meshAt(editor: Editor, x: number, y: number): MeshNode | null {
  const hit = hitTestDocument(editor.doc, x, y, hitTolerance(editor, 2), {
    outline: editor.viewOptions.mode === 'outline',
    filter: ({ id }) => editor.inIsolation(id),
  });
  return isMesh(hit) ? hit : null;
}

/** What of these meshes is pressed: the handles of selected points lie above all points. */
export function meshHandleOrPointAt(
  editor: Editor,
  event: ToolEvent,
  meshes: readonly MeshNode[],
): MeshGrip | null {
  const toScreen = (x: number, y: number) => editor.view.toScreen(x, y);
  const reach = reachOf(event, MESH_HIT_RADIUS);
  for (const mesh of meshes) {
    const selected = meshPointSelection(editor, mesh.id);
    const handle = hitMeshHandle(mesh, selected, event.sx, event.sy, reach, toScreen);
    if (handle) return { mesh, ...handle };
  }
  for (const mesh of meshes) {
    const k = hitMeshPoint(mesh, event.sx, event.sy, reach, toScreen);
    if (k >= 0) return { mesh, k };
  }
  return null;
}
