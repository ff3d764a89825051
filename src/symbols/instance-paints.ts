import type { DocumentView } from '../core/document/document-view';
import type { Node } from '../core/document/node';
import { isInstance, type PartOverride, type SymbolInstance } from '../core/document/symbol-records';
import type { KeptPaints, PaintChange } from '../engines/paint/node-paints';
import { partAsShown } from './model/instance-look';
import { getSymbol } from './model/symbol-store';

/** What an instance says of its parts' colours follows swatches and recolouring, as the colours of a path do. */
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
    const own = originals.get(node) ?? node;
    const style = node.style && changedPaints(node.style, change);
    const overrides = Object.entries(node.overrides ?? {}).flatMap(([id, part]) => {
      const changed = changedPaints(part, change);
      return changed ? [[id, { ...own.overrides?.[id], ...changed }] as const] : [];
    });
    if (!style && !overrides.length) return null;
    return {
      ...(style && { style: { ...own.style, ...style } }),
      ...(overrides.length && { overrides: { ...own.overrides, ...Object.fromEntries(overrides) } }),
    };
  },
};

/** The instances that explicit ones were made of. */
const originals = new WeakMap<Node, SymbolInstance>();

/**
 * An instance that names the colours of all parts which it may change, or of the given ones among these: none for a
 * static symbol.
 */
export function withPartColors(doc: DocumentView, node: Node, only?: readonly Node[]): Node {
  const symbol = isInstance(node) ? getSymbol(doc, node.symbol) : null;
  if (!isInstance(node) || symbol?.symbolDef.kind !== 'dynamic') return node;
  const overrides: Record<string, PartOverride> = {};
  doc.walk(part => {
    if (part.type !== 'path' && part.type !== 'compound' && part.type !== 'text') return true;
    if (only && !only.includes(part)) return false;
    const { fill, stroke } = partAsShown(doc, node, part);
    overrides[part.id] = { fill, stroke };
    return false;
  }, symbol.id);
  const { style: _, ...plain } = node;
  const explicit: SymbolInstance = { ...plain, overrides };
  originals.set(explicit, node);
  return explicit;
}

/** The paints of a record that change, or null. */
function changedPaints(record: PartOverride, change: PaintChange): PartOverride | null {
  const fill = record.fill && change(record.fill, 'fill');
  const stroke = record.stroke && change(record.stroke, 'stroke');
  if (fill === record.fill && stroke === record.stroke) return null;
  return { ...(fill !== record.fill && { fill }), ...(stroke !== record.stroke && { stroke }) };
}
