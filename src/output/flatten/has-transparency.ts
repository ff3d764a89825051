import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { artworkAlike } from '../../core/live/generate-live';
import { isLiveNode } from '../../core/live/live-kinds';
import { isTransparentPaint } from '../../engines/paint/gradient';
import { hasOwnPicture } from './blend-tree';

/** How overprinting inks are handled. `simulate` shows the mixed inks, which requires transparency. */
export type OverprintMode = 'preserve' | 'simulate' | 'discard';

/** Whether any part of a node is translucent or blends with the artwork below. */
export function hasTransparency(
  doc: DocumentView,
  node: Node,
  overprint: OverprintMode = 'preserve',
): boolean {
  if (node.hidden) return false;
  if (blendsAsWhole(node)) return true;
  if (overprint === 'simulate' && (node.overprintFill || node.overprintStroke)) return true;
  if (isLiveNode(node)) {
    const { items, vdoc } = artworkAlike(doc, node);
    return items.some(item => hasTransparency(vdoc, item, overprint));
  }
  if (isTransparentPaint(node.fill) || (!!node.strokeWidth && isTransparentPaint(node.stroke))) return true;
  return (
    node.type !== 'compound' && childRecords(doc, node).some(child => hasTransparency(doc, child, overprint))
  );
}

/** Whether a node blends with the artwork below as a whole, regardless of its contents. */
export function blendsAsWhole(node: Node): boolean {
  const { opacity = 1, blendMode = 'normal' } = node;
  return opacity < 1 || blendMode !== 'normal' || hasOwnPicture(node);
}
