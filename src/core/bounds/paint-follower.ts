/*
 * Picks, for one node and one matrix, how the paints handed to the returned function follow: they
 * are turned, mirrored, kept as they are, or transformed together with the geometry.
 */
import { hasGradientVector, isGradientPaint, turnGradient } from '../../engines/paint/gradient';
import { transformPaint } from '../../engines/paint/transform-paint';
import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import type { Paint } from '../document/paint-types';
import type { Matrix } from '../geometry/types';
import { fixFreeform, frameGoesThrough, mirrorFreeform } from './freeform-frame';
import { geometricBounds } from './node-bounds';
import type { TransformOptions } from './transform-options';

/**
 * Returns a function that transforms the paints of a node with it. Paints of a group fit each of its objects,
 * so they only rotate.
 */
export function paintFollower(
  doc: DocumentView,
  node: Node,
  matrix: Matrix,
  options: TransformOptions,
  bounds = () => geometricBounds(doc, node),
): <P extends Paint | null | undefined>(paint: P) => P {
  const eachFits = node.type === 'group' || node.type === 'layer';
  return paint => {
    if (eachFits && isGradientPaint(paint) && !hasGradientVector(paint)) return turnGradient(paint, matrix);
    // This also takes null and undefined paints, and freeform paints with a frame of their own.
    if (paint?.type !== 'freeform' || paint.frame) return transformPaint(paint, matrix, bounds, options);
    if (eachFits) return mirrorFreeform(node, paint, matrix);
    // Fixing must come before transforming, since it reads the node as passed in. If the frame
    // goes through, the same paint object is returned.
    return frameGoesThrough(node, matrix) ? paint : transformPaint(fixFreeform(doc, node, paint), matrix);
  };
}
