/*
 * Adapts gradient meshes to the shared grid editing: the node is its own grid, so no `prepare`
 * step is needed.
 */
import { isMesh, type MeshNode, type MeshPoint } from '../../engines/mesh/mesh-node';
import { GridObjects } from './grid-objects';

/** Selection and editing of gradient mesh points. */
export const meshes = new GridObjects<MeshNode>({
  name: 'Mesh',
  slides: true,
  matches: isMesh,
  gridOf: (_, mesh) => mesh,
  setPoints: (doc, id, points) => doc.update(id, { points: points as readonly MeshPoint[] }),
});
