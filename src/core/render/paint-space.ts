import type { Node } from '../document/node';
import { invertMatrix, multiplyMatrix } from '../geometry/matrix';
import type { Matrix } from '../geometry/types';

/** From the space in which a text, or a single piece of it, is painted to the document; null for what is painted there. */
export function spaceOf(node: Node, glyphMatrix: Matrix | null = null): Matrix | null {
  if (node.type !== 'text') return null;
  return glyphMatrix ? multiplyMatrix(node.transform, glyphMatrix) : node.transform;
}

/**
 * The matrix of a paint, which leads onto the document, for the space in which a node is painted: texts have one of
 * their own, to which `glyphMatrix` leads from that of a single piece.
 */
export function inSpaceOf(node: Node, matrix: Matrix, glyphMatrix: Matrix | null = null): Matrix {
  const space = spaceOf(node, glyphMatrix);
  return space ? multiplyMatrix(invertMatrix(space), matrix) : matrix;
}
