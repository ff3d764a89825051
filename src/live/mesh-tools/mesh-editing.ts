import type { Editor } from '../../core/editor/editor';
import { deleteMeshPoints } from '../../engines/mesh/change-mesh';
import { directSelectionOf } from './grid-direct-selection';
import { meshes } from './mesh-grids';

export { meshes } from './mesh-grids';
export { drawMeshOverlay } from './mesh-overlay';
export { applyMeshStyle, applyToMeshPoints, meshCommonStyle, sampleMesh } from './mesh-style';

/** Lets the Direct Selection tool edit meshes. */
export const meshDirectSelectionPlugin = directSelectionOf(meshes);

/** Removes the mesh lines through the selected points. Returns false if no points are selected. */
export function clearMeshPoints(editor: Editor): boolean {
  const selected = meshes.selected(editor);
  if (!selected.size) return false;
  editor.doc.transact('Delete Mesh Point', () => {
    for (const [id, indexes] of selected) deleteMeshPoints(editor.doc, id, indexes);
  });
  editor.select([...selected.keys()]);
  return true;
}
