/*
 * Reads the line and label colors of a dimension as paints and writes solid replacements back in a
 * single patch; other nodes have no paints here and get no patch.
 */
import type { NodePatch } from '../../core/document/node';
import { besideColor, keptPaint } from '../../engines/paint/kept-color';
import type { KeptPaints } from '../../engines/paint/node-paints';
import { dimensionStyle, isDimension } from './dimension-record';

const COLORS = [
  ['lineColor', 'stroke'],
  ['textColor', 'fill'],
] as const;

/** Lets swatches and Recolor change dimensions: lines like strokes, labels like fills. */
export const DIMENSION_PAINTS: KeptPaints = {
  paints(node) {
    if (!isDimension(node)) return [];
    const style = dimensionStyle(node.dim);
    return COLORS.map(([key]) => keptPaint(style[key], style[`${key}Fields`]));
  },
  change(node, change) {
    if (!isDimension(node)) return null;
    // The style is a new object with the defaults filled in, so assigning to it leaves the node
    // itself unchanged and the patch carries a complete style.
    const style = dimensionStyle(node.dim);
    let isChanged = false;
    for (const [key, as] of COLORS) {
      const paint = keptPaint(style[key], style[`${key}Fields`]);
      const changed = change(paint, as);
      if (changed === paint || changed.type !== 'solid') continue;
      isChanged = true;
      style[key] = changed.color;
      style[`${key}Fields`] = besideColor(changed);
    }
    return isChanged ? ({ dim: style } as NodePatch) : null;
  },
};
