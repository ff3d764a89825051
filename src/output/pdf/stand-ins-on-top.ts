import { overprintsIn } from '../../color/separations/own-inks';
import { spotSwatches } from '../../color/separations/spot-inks';
import { appearanceItemPaint, effectiveAppearance, hasAppearance } from '../../core/document/appearance';
import { Document } from '../../core/document/document';
import type { AppearanceItem, Node } from '../../core/document/node';
import type { ColorFields } from '../../core/document/paint-types';
import { colorsOf } from '../../engines/paint/gradient';

/**
 * Prepares a document whose spot inks are converted to process inks. Overprinting spot inks are multiplied
 * with the inks below, as a varnish would be, instead of replacing them.
 */
export function withStandInsOnTop(doc: Document): Document {
  const spots = new Set(spotSwatches(doc).map(({ id }) => id));
  const isSpot = ({ swatchId }: ColorFields) => !!swatchId && spots.has(swatchId);
  const changed = [...doc.nodes.values()].flatMap(node => onTop(node, isSpot) ?? []);
  if (!changed.length) return doc;
  const copy = new Document();
  for (const [id, node] of doc.nodes) copy.nodes.set(id, node);
  for (const [id, asset] of doc.assets) copy.assets.set(id, asset);
  for (const node of changed) copy.nodes.set(node.id, node);
  return copy;
}

/** Returns the node with its overprinting spot inks set to multiply, or null if it has none. */
function onTop(node: Node, isSpot: (color: ColorFields) => boolean): Node | null {
  const isPlain = ({ blendMode = 'normal' }: Node | AppearanceItem) => blendMode === 'normal';
  if (!isPlain(node)) return null;
  if (!hasAppearance(node)) {
    return overprintsIn(node, isSpot) ? ({ ...node, blendMode: 'multiply' } as Node) : null;
  }
  // Multiple fills and strokes are changed separately.
  const isOver = (item: AppearanceItem): boolean => {
    const overprints = item.type === 'fill' ? node.overprintFill : node.overprintStroke;
    const paint = overprints && isPlain(item) ? appearanceItemPaint(node, item) : null;
    const colors = paint ? colorsOf(paint) : [];
    return colors.length > 0 && colors.every(isSpot);
  };
  const items = effectiveAppearance(node);
  if (!items.some(isOver)) return null;
  const appearance = items.map(item => (isOver(item) ? { ...item, blendMode: 'multiply' as const } : item));
  return { ...node, appearance } as Node;
}
