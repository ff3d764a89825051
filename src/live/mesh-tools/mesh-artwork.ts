import { createPath } from '../../core/document/create-node';
import { newVirtualId } from '../../core/document/ids';
import type { Node } from '../../core/document/node';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import { type MeshNode, meshOutline } from '../../engines/mesh/mesh-node';

export { meshToPatchPaths } from '../../engines/mesh/expand-mesh';
export { transformMeshPoints } from '../../engines/mesh/mesh-node';
export { drawMesh } from './draw-mesh';
export { meshFromGradient } from './mesh-from-gradient';
export { writeMeshPdf } from './write-mesh-pdf';

/** Returns the outline of a mesh as a filled path, which is only used for bounds and hit testing. */
export function meshHitArtwork(mesh: MeshNode): GeneratedArtwork {
  const style = { fill: { type: 'solid' as const, color: '#808080' }, stroke: null, strokeWidth: 0 };
  const item: Node = createPath(meshOutline(mesh), true, style, { id: newVirtualId(mesh.id) });
  return { items: [item] };
}
