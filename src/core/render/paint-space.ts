import type { Node } from '../document/node';
import { invertMatrix, multiplyMatrix } from '../geometry/matrix';
import type { Matrix } from '../geometry/types';

/**
 * The matrix of a paint, which leads onto the document, for the space in which a node is painted: texts have one of
 * their own, to which `glyphMatrix` leads from that of a single piece.
 */
export function inSpaceOf(node: Node, matrix: Matrix, glyphMatrix: Matrix | null = null): Matrix {
  if (node.type !== 'text') return matrix;
  const space = glyphMatrix ? multiplyMatrix(node.transform, glyphMatrix) : node.transform;
  return multiplyMatrix(invertMatrix(space), matrix);
}
