import { deleteMeshColumn, deleteMeshRow, insertMeshColumn, insertMeshRow } from './mesh-edits';
import type { MeshGrid } from './mesh-node';

/** The entry of a PDF shading that says so, by which its mesh is opened as it was drawn. */
export const MESH_CUTS = 'TessaryMeshCuts';

/** The same mesh with each patch cut into `cuts` by `cuts`, for whoever mixes the colours between points otherwise. */
export function finerMesh(mesh: MeshGrid, cuts: number): MeshGrid {
  let finer = mesh;
  for (let pieces = cuts; pieces > 1; pieces--) {
    const done = cuts - pieces + 1;
    for (let j = mesh.cols - 1; j >= 0; j--) finer = insertMeshColumn(finer, j * done + done - 1, 1 / pieces);
    for (let i = mesh.rows - 1; i >= 0; i--) finer = insertMeshRow(finer, i * done + done - 1, 1 / pieces);
  }
  return finer;
}

/** A mesh without the lines that were put in so; itself where it can't have been cut. */
export function coarserMesh(mesh: MeshGrid, cuts: number): MeshGrid {
  if (!(cuts > 1) || mesh.rows % cuts || mesh.cols % cuts) return mesh;
  let coarser = mesh;
  for (let j = mesh.cols - 1; j > 0; j--) if (j % cuts) coarser = deleteMeshColumn(coarser, j);
  for (let i = mesh.rows - 1; i > 0; i--) if (i % cuts) coarser = deleteMeshRow(coarser, i);
  return coarser;
}
