import type { Document } from '../../core/document/document';
import type { ColorFields } from '../../core/document/paint-types';
import { addMeshPoint, deleteMeshColumn, deleteMeshRow, withoutLinesThrough } from './mesh-edits';
import { isMesh, type MeshGrid, type MeshGridCurve, type MeshNode } from './mesh-node';
import { recoloredPoint } from './mesh-paints';

/* All functions in this file change the grid of a mesh in a document. They must run inside a transaction. */

/**
 * Adds a point and the mesh lines through it. The point gets the given color at full opacity, or else the
 * existing color. Returns its index, or -1 outside the mesh.
 */
export function addMeshPointToNode(
  doc: Document,
  id: string,
  x: number,
  y: number,
  { tolerance = 0, color = null }: { tolerance?: number; color?: ColorFields | null } = {},
): number {
  const node = doc.get(id);
  const added = isMesh(node) ? addMeshPoint(node, x, y, tolerance) : null;
  if (!added) return -1;
  const { mesh, k } = added;
  const points = color
    ? mesh.points.with(k, { ...recoloredPoint(mesh.points[k], color), a: 1 })
    : mesh.points;
  writeMeshGrid(doc, id, { ...mesh, points });
  return k;
}

/**
 * Removes the lines through a point, or a single line of the grid. Lines on the border aren't removed.
 * Returns whether anything has changed.
 */
export function deleteMeshLines(
  doc: Document,
  id: string,
  at: number | Pick<MeshGridCurve, 'kind' | 'i' | 'j'>,
): boolean {
  if (typeof at === 'number') return deleteMeshPoints(doc, id, [at]);
  return changeGrid(doc, id, mesh =>
    at.kind === 'h' ? deleteMeshRow(mesh, at.i) : deleteMeshColumn(mesh, at.j),
  );
}

/** Removes all inner lines through the points. Returns whether there were any. */
export function deleteMeshPoints(doc: Document, id: string, indexes: Iterable<number>): boolean {
  return changeGrid(doc, id, mesh => withoutLinesThrough(mesh, indexes));
}

function writeMeshGrid(doc: Document, id: string, { rows, cols, points }: MeshGrid): void {
  doc.update(id, { rows, cols, points });
}

function changeGrid(doc: Document, id: string, change: (mesh: MeshNode) => MeshGrid): boolean {
  const mesh = doc.get(id);
  if (!isMesh(mesh)) return false;
  const changed = change(mesh);
  if (changed === mesh) return false;
  writeMeshGrid(doc, id, changed);
  return true;
}
