import { createGroup, createPath } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { insteadOf } from '../../core/document/in-place-of';
import type { Node, PathNode } from '../../core/document/node';
import { convertPathToMesh } from '../../engines/mesh/convert-path';
import { makeMeshNode } from '../../engines/mesh/mesh-node';
import { dividedLook } from '../../geometry/commands/divided-look';

/**
 * Replaces a path with a gradient fill by a mesh. If the path has a stroke, it stays above the mesh, in a
 * group with the opacity and effects of the path. Must run inside a transaction.
 */
export function meshFromGradient(
  doc: Document,
  id: string,
  size: { rows: number; cols: number },
): Node | null {
  const path = doc.get(id) as PathNode;
  const mesh = convertPathToMesh(doc, id, size);
  if (!mesh || !path.stroke || !(path.strokeWidth > 0)) return mesh;
  const { whole, part } = dividedLook(path);
  const parent = doc.parentOf(mesh.id)!;
  const index = parent.children!.indexOf(mesh.id);
  const outline = createPath(path.anchors, path.closed, {}, { ...(part as Partial<PathNode>), fill: null });
  const { opacity, blendMode } = outline;
  const colors = makeMeshNode(mesh.rows, mesh.cols, mesh.points, { opacity, blendMode });
  const group = createGroup([colors.id, outline.id], whole);
  doc.remove(mesh.id);
  const descendants = [colors, outline].map(member => ({ ...member, parent: group.id }));
  const made = insteadOf(path, { node: group, descendants });
  return doc.insert(made.node, parent.id, index, made.descendants);
}
