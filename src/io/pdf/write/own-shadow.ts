import { childRecords } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import type { Paint } from '../../../core/document/paint-types';
import { blendOperation } from '../../../core/render/blend-modes';
import { isGradientPaint } from '../../../engines/paint/gradient';
import type { PdfFilePainter } from './pdf-file-painter';

/**
 * Whether an object would be mixed with its own shadow, which nobody means by overprinting: it only replaces the inks that
 * it has itself. One that blends is mixed with it on the canvas, too. `shadow` are those of the shadow; null where nobody knows them.
 */
export function showsOwnShadow(
  painter: PdfFilePainter,
  node: Node,
  shadow: readonly number[] | null,
): boolean {
  const { colors, options, doc } = painter;
  if (blendOperation(node.blendMode) !== 'source-over') return false;
  if (!colors.isCmyk || (options.overprint ?? 'preserve') !== 'preserve') return false;
  const covers = (paint: Paint): boolean => {
    // The colours of others are converted, which may take any ink.
    if (!isGradientPaint(paint) && paint.type !== 'solid') return true;
    const printed = isGradientPaint(paint) ? paint.stops : [paint];
    const inks = printed.flatMap(color =>
      color.swatchId && options.spots?.has(color.swatchId) ? [] : [colors.values(color)],
    );
    return !!shadow?.every((amount, i) => !amount || inks.some(own => own[i] > 0));
  };
  const isSeenThrough = ({ fill, stroke, overprintFill, overprintStroke }: Node) =>
    (!!overprintFill && !!fill && !covers(fill)) || (!!overprintStroke && !!stroke && !covers(stroke));
  if (node.type === 'compound' || !node.children) return isSeenThrough(node);
  return childRecords(doc, node).some(child => !child.hidden && showsOwnShadow(painter, child, shadow));
}
