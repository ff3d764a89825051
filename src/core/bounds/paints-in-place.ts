import { absoluteGradient, isGradientPaint } from '../../engines/paint/gradient';
import { mapAppearancePaints } from '../document/appearance';
import type { DocumentView } from '../document/document-view';
import type { Node, StyleFields } from '../document/node';
import type { Paint } from '../document/paint-types';
import { fixFreeform } from './freeform-frame';
import { geometricBounds } from './node-bounds';

/**
 * Returns the paints of an object with gradients fixed at their current position. On another outline they
 * would move otherwise.
 */
export function paintsInPlace(
  doc: DocumentView,
  node: Node,
): Pick<StyleFields, 'fill' | 'stroke'> & Pick<Node, 'appearance'> {
  const bounds = geometricBounds(doc, node);
  const fixed = <P extends Paint | null>(paint: P): P =>
    bounds && isGradientPaint(paint) ? (absoluteGradient(paint, bounds) as P) : fixFreeform(doc, node, paint);
  const appearance = mapAppearancePaints(node, fixed);
  return {
    fill: fixed(node.fill ?? null),
    stroke: fixed(node.stroke ?? null),
    ...(appearance && { appearance }),
  };
}
