import type { VersionedSet } from '../../core/document/versioned';
import type { Editor, SelectOptions } from '../../core/editor/editor';
import { isMesh, type MeshNode } from '../mesh/mesh-node';

/** The selected points by mesh, and the selection of objects that they belong to. */
interface MeshPointSelection {
  selection: VersionedSet<string>;
  version: number;
  points: Map<string, ReadonlySet<number>>;
}

/** To be read through `selectedMeshPoints`: whatever else selects objects ends a selection of points. */
export const meshPointSelections = new WeakMap<Editor, MeshPointSelection>();

export function selectedMeshPoints(editor: Editor): ReadonlyMap<string, ReadonlySet<number>> {
  const { selection, doc } = editor;
  const stored = meshPointSelections.get(editor);
  const selected = new Map<string, ReadonlySet<number>>();
  if (stored?.selection !== selection || stored.version !== selection.version) return selected;
  for (const [id, indexes] of stored.points) {
    const mesh = doc.get(id);
    if (!isMesh(mesh) || !selection.has(id)) continue;
    const sound = new Set([...indexes].filter(index => index < mesh.points.length));
    if (sound.size) selected.set(id, sound);
  }
  return selected;
}

/** The selected points of one mesh. */
export function meshPointSelection(editor: Editor, id: string): ReadonlySet<number> {
  return selectedMeshPoints(editor).get(id) ?? new Set();
}

/** Selects a mesh with some of its points, alone or in addition to what is selected. */
export function selectMeshPoints(
  editor: Editor,
  id: string,
  indexes: Iterable<number>,
  { add = false, toggle = false }: SelectOptions = {},
): void {
  const keeps = add || toggle;
  const points = new Map(keeps ? selectedMeshPoints(editor) : []);
  const chosen = new Set(points.get(id));
  for (const index of indexes) {
    if (toggle && chosen.has(index)) chosen.delete(index);
    else chosen.add(index);
  }
  if (chosen.size) points.set(id, chosen);
  else points.delete(id);
  editor.select([id], { add: keeps });
  selectMeshPointsOf(editor, points);
}

function selectMeshPointsOf(editor: Editor, points: Map<string, ReadonlySet<number>>): void {
  const { selection } = editor;
  meshPointSelections.set(editor, { selection, version: selection.version, points });
  editor.emit('selection');
}

/** Leaves the meshes selected as a whole. */
export function forgetMeshPoints(editor: Editor): void {
  if (selectedMeshPoints(editor).size) selectMeshPointsOf(editor, new Map());
}

/** The selected meshes that can be changed, and one more. */
export function editableMeshes(editor: Editor, extra?: MeshNode | null): MeshNode[] {
  const { doc } = editor;
  const meshes = editor
    .selectedNodes()
    .filter(isMesh)
    .filter(({ id }) => !doc.isLocked(id) && !doc.isHidden(id));
  return extra && !meshes.includes(extra) ? [...meshes, extra] : meshes;
}
