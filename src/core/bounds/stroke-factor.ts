import { onlyMoves } from '../../engines/paint/transform-paint';
import { transformTextFrame } from '../../engines/type/layout/transform-frame';
import type { Node, TextNode } from '../document/node';
import type { TextNodeFields } from '../document/text-types';
import { matrixScaleFactor } from '../geometry/matrix';
import type { Matrix } from '../geometry/types';
import type { TransformOptions } from './transform-options';

/** By how much strokes, dashes and effects of a node grow in a transform. */
export function strokeFactor(node: Node, matrix: Matrix, options: TransformOptions): number {
  const grows = options.scaleStrokes && (node.type !== 'text' || !transformedFrame(node, matrix, options));
  const factor = grows ? matrixScaleFactor(matrix) : 1;
  // Turning leaves all as large as it is, whatever its numbers are rounded to.
  return Math.abs(factor - 1) < 1e-9 ? 1 : factor;
}

/** The frame of a text whose letters keep their size; null where all of the text takes the matrix. */
export function transformedFrame(
  node: TextNode,
  matrix: Matrix,
  options: TransformOptions,
): Partial<TextNodeFields> | null {
  return options.scaleText && !onlyMoves(matrix) ? null : transformTextFrame(node, matrix);
}
