import { deleteMeshColumn, deleteMeshRow, insertMeshColumn, insertMeshRow } from './mesh-edits';
import type { MeshGrid } from './mesh-node';

/** PDF key for the number of cuts, so that the original mesh can be restored when the file is opened. */
export const MESH_CUTS = 'TessaryMeshCuts';

/** Splits each patch into `cuts` × `cuts` patches, for viewers that interpolate colors differently. */
export function finerMesh(mesh: MeshGrid, cuts: number): MeshGrid {
  let finer = mesh;
  for (let pieces = cuts; pieces > 1; pieces--) {
    const done = cuts - pieces + 1;
    for (let j = mesh.cols - 1; j >= 0; j--) finer = insertMeshColumn(finer, j * done + done - 1, 1 / pieces);
    for (let i = mesh.rows - 1; i >= 0; i--) finer = insertMeshRow(finer, i * done + done - 1, 1 / pieces);
  }
  return finer;
}

/** Reverses `finerMesh`. Returns the mesh itself if it can't have been split like this. */
export function coarserMesh(mesh: MeshGrid, cuts: number): MeshGrid {
  if (!(cuts > 1) || mesh.rows % cuts || mesh.cols % cuts) return mesh;
  let coarser = mesh;
  for (let j = mesh.cols - 1; j > 0; j--) if (j % cuts) coarser = deleteMeshColumn(coarser, j);
  for (let i = mesh.rows - 1; i > 0; i--) if (i % cuts) coarser = deleteMeshRow(coarser, i);
  return coarser;
}
