import { isMesh, type MeshNode, type MeshPoint } from '../../engines/mesh/mesh-node';
import { GridObjects } from './grid-objects';

/** Gradient meshes as objects whose points can be selected and moved. */
export const meshes = new GridObjects<MeshNode>({
  name: 'Mesh',
  slides: true,
  matches: isMesh,
  gridOf: (_, mesh) => mesh,
  setPoints: (doc, id, points) => doc.update(id, { points: points as readonly MeshPoint[] }),
});
