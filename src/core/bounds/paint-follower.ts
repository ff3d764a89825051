import { transformPaint } from '../../engines/paint/transform-paint';
import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import type { Paint } from '../document/paint-types';
import type { Matrix } from '../geometry/types';
import { fixFreeform, frameGoesThrough } from './freeform-frame';
import { geometricBounds } from './node-bounds';
import type { TransformOptions } from './transform-options';

/** Has the paints of a node follow it through a matrix. */
export function paintFollower(
  doc: DocumentView,
  node: Node,
  matrix: Matrix,
  options: TransformOptions,
  bounds = () => geometricBounds(doc, node),
): <P extends Paint | null | undefined>(paint: P) => P {
  return paint => {
    if (paint?.type !== 'freeform' || paint.frame) return transformPaint(paint, matrix, bounds, options);
    return frameGoesThrough(node, matrix) ? paint : transformPaint(fixFreeform(doc, node, paint), matrix);
  };
}
