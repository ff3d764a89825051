/*
 * Reads and replaces the paints that a symbol instance holds itself, in its own style and in the
 * overrides of single parts. Other nodes give an empty list or null. A change builds new records,
 * leaves the node untouched and returns only the fields to update.
 */
import { isInstance, type PartOverride } from '../core/document/symbol-records';
import type { KeptPaints, PaintChange } from '../engines/paint/node-paints';

/** Exposes the paints that instances override, so that they follow changes of swatches. */
export const INSTANCE_PAINTS: KeptPaints = {
  paints: node =>
    isInstance(node)
      ? [node.style ?? {}, ...Object.values(node.overrides ?? {})].flatMap(({ fill, stroke }) => [
          fill ?? null,
          stroke ?? null,
        ])
      : [],
  change(node, change) {
    if (!isInstance(node)) return null;
    const style = node.style && changedPaints(node.style, change);
    const overrides = Object.entries(node.overrides ?? {}).flatMap(([id, part]) => {
      const changed = changedPaints(part, change);
      return changed ? [[id, { ...node.overrides?.[id], ...changed }] as const] : [];
    });
    if (!style && !overrides.length) return null;
    return {
      ...(style && { style: { ...node.style, ...style } }),
      ...(overrides.length && { overrides: { ...node.overrides, ...Object.fromEntries(overrides) } }),
    };
  },
};

/** Returns the changed paints of a record, or null if none changed. */
function changedPaints(record: PartOverride, change: PaintChange): PartOverride | null {
  const fill = record.fill && change(record.fill, 'fill');
  const stroke = record.stroke && change(record.stroke, 'stroke');
  // Identity decides: getting the same object back from change() means that nothing changed. A
  // missing fill stays undefined on both sides, so it does not count as changed.
  if (fill === record.fill && stroke === record.stroke) return null;
  return { ...(fill !== record.fill && { fill }), ...(stroke !== record.stroke && { stroke }) };
}
