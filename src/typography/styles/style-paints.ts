import type { TextStyle } from '../../core/document/text-types';
import type { KeptPaints, PaintChange } from '../../engines/paint/node-paints';

/**
 * Updates the colors of styles together with global swatches. Otherwise, text would differ from its style.
 */
export const TEXT_STYLE_PAINTS: KeptPaints = {
  paints(node) {
    if (node.type !== 'root') return [];
    const styles = [...(node.charStyles ?? []), ...node.paraStyles];
    return styles.flatMap(({ attrs }) => [attrs.fill ?? null, attrs.stroke ?? null]);
  },
  change(node, change) {
    if (node.type !== 'root') return null;
    const charStyles = node.charStyles && repainted(node.charStyles, change);
    const paraStyles = repainted(node.paraStyles, change);
    if (charStyles === node.charStyles && paraStyles === node.paraStyles) return null;
    return { charStyles, paraStyles };
  },
};

/** Returns the same list if no paint changes. */
function repainted(styles: TextStyle[], change: PaintChange): TextStyle[] {
  const changed = styles.map(style => {
    const { fill, stroke } = style.attrs;
    const paints = { fill: fill && change(fill, 'fill'), stroke: stroke && change(stroke, 'stroke') };
    if (paints.fill === fill && paints.stroke === stroke) return style;
    const attrs = {
      ...style.attrs,
      ...(fill && { fill: paints.fill }),
      ...(stroke && { stroke: paints.stroke }),
    };
    return { ...style, attrs };
  });
  return changed.some((style, i) => style !== styles[i]) ? changed : styles;
}
