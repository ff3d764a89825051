import { onlyMoves } from '../../engines/paint/transform-paint';
import { transformTextFrame } from '../../engines/type/layout/transform-frame';
import type { Node, TextNode } from '../document/node';
import type { TextNodeFields } from '../document/text-types';
import { matrixScaleFactor } from '../geometry/matrix';
import type { Matrix } from '../geometry/types';
import type { TransformOptions } from './transform-options';

/** Returns the factor by which a transform scales a node's strokes, dashes and effects. */
export function strokeFactor(node: Node, matrix: Matrix, options: TransformOptions): number {
  const grows = options.scaleStrokes && (node.type !== 'text' || !transformedFrame(node, matrix, options));
  const factor = grows ? matrixScaleFactor(matrix) : 1;
  // Rotation doesn't change sizes, so ignore rounding errors.
  return Math.abs(factor - 1) < 1e-9 ? 1 : factor;
}

/**
 * Returns the new frame of a text whose letters keep their size, or null if the matrix applies to the whole
 * text.
 */
export function transformedFrame(
  node: TextNode,
  matrix: Matrix,
  options: TransformOptions,
): Partial<TextNodeFields> | null {
  return options.scaleText && !onlyMoves(matrix) ? null : transformTextFrame(node, matrix);
}
