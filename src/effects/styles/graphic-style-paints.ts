import type { Paint } from '../../core/document/paint-types';
import type { KeptPaints, PaintChange } from '../../engines/paint/node-paints';
import { linkedSwatchIds } from '../../engines/paint/swatch-uses';
import type { GraphicStyle } from './graphic-styles';

/**
 * Updates the colors of graphic styles together with global swatches. Otherwise, linked objects would no
 * longer match their style.
 */
export const GRAPHIC_STYLE_PAINTS: KeptPaints = {
  paints(node) {
    if (node.type !== 'root') return [];
    const linked: Paint[] = [];
    for (const style of node.graphicStyles ?? [])
      repainted(style, paint => {
        // Colors of a style only count as used if an object has them.
        if (linkedSwatchIds(paint).length) linked.push(paint);
        return paint;
      });
    return linked;
  },
  change(node, change) {
    if (node.type !== 'root' || !node.graphicStyles) return null;
    const graphicStyles = changedList(node.graphicStyles, style => repainted(style, change));
    return graphicStyles === node.graphicStyles ? null : { graphicStyles };
  },
};

function repainted(entry: GraphicStyle, change: PaintChange): GraphicStyle {
  let style = withPaints(entry.style, change);
  for (const key of ['appearance', 'groupAppearance'] as const) {
    const items = style[key];
    const changed = items && changedList(items, item => withPaints(item, change));
    if (changed !== items) style = { ...style, [key]: changed };
  }
  return style === entry.style ? entry : { ...entry, style };
}

/** Returns the same record if no paint changes. */
function withPaints<T extends { fill?: Paint | null; stroke?: Paint | null }>(
  record: T,
  change: PaintChange,
): T {
  let changed = record;
  for (const key of ['fill', 'stroke'] as const) {
    const paint = record[key];
    const next = paint && change(paint, key);
    if (next !== paint) changed = { ...changed, [key]: next };
  }
  return changed;
}

/** Returns the same list if no member changes. */
function changedList<T>(list: T[], change: (member: T) => T): T[] {
  const changed = list.map(change);
  return changed.some((member, i) => member !== list[i]) ? changed : list;
}
