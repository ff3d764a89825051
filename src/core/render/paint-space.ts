import type { Node } from '../document/node';
import { invertMatrix, multiplyMatrix } from '../geometry/matrix';
import type { Matrix } from '../geometry/types';

/**
 * Returns the matrix from the space in which a text, or one piece of it, is painted to the document. Null for
 * nodes painted in document coordinates.
 */
export function spaceOf(node: Node, glyphMatrix: Matrix | null): Matrix | null {
  if (node.type !== 'text') return null;
  return glyphMatrix ? multiplyMatrix(node.transform, glyphMatrix) : node.transform;
}

/**
 * Converts the matrix of a paint, which maps to the document, to the space in which a node is painted. Texts
 * have a space of their own; `glyphMatrix` maps that of a single piece to it.
 */
export function inSpaceOf(node: Node, matrix: Matrix, glyphMatrix: Matrix | null): Matrix {
  const space = spaceOf(node, glyphMatrix);
  return space ? multiplyMatrix(invertMatrix(space), matrix) : matrix;
}
