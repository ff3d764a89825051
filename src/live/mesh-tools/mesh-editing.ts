import type { Editor } from '../../core/editor/editor';
import { deleteMeshPoints } from '../mesh/change-mesh';
import { selectedMeshPoints } from './mesh-selection';

export { meshDirectPointerDown, meshMarquee } from './mesh-direct-selection';
export { drawMeshOverlay } from './mesh-overlay';
export { forgetMeshPoints } from './mesh-selection';
export { applyMeshStyle, applyToMeshPoints, meshCommonStyle, sampleMesh } from './mesh-style';

/** Removes the lines through the selected points. Answers whether any points were selected. */
export function clearMeshPoints(editor: Editor): boolean {
  const selected = selectedMeshPoints(editor);
  if (!selected.size) return false;
  editor.doc.transact('Delete Mesh Point', () => {
    for (const [id, indexes] of selected) deleteMeshPoints(editor.doc, id, indexes);
  });
  editor.select([...selected.keys()]);
  return true;
}
