import { geometricBounds } from '../../core/bounds/node-bounds';
import type { DocumentView } from '../../core/document/document-view';
import type { GroupNode, NodePatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { mapAppearancePaints } from '../../core/live/appearance';
import { standInGroup } from '../../core/live/expand-live';
import { absoluteGradient, isGradientPaint } from '../../paint/model/gradient';
import type { PathItem } from '../engine/engine-shapes';
import { lookOf } from '../engine/results';

/**
 * The look of an object that becomes several: what it has as a whole, such as its opacity and its shadow, is for the
 * group around the parts, and all else for each of them.
 */
export function dividedLook(node: PathItem): { whole: Partial<GroupNode>; part: NodePatch } {
  const { id, children, ...whole } = standInGroup(node);
  const { opacityMask, isolate, knockout, graphicStyle, ...own } = lookOf(node);
  const part = { ...own, ...fillRuleField(node), name: '', effects: [], opacity: 1, blendMode: 'normal' };
  return { whole, part: part as NodePatch };
}

/**
 * The same for an object whose fill and stroke part. They are painted one after the other, each as transparent as the
 * object, unless a shadow or a mask takes them as one.
 */
export function lookOfPaints(node: PathItem): ReturnType<typeof dividedLook> {
  const { whole, part } = dividedLook(node);
  if (whole.effects || whole.opacityMask) return { whole, part };
  const { opacity, blendMode } = node;
  return { whole: { ...whole, opacity: 1, blendMode: 'normal' }, part: { ...part, opacity, blendMode } };
}

/** What decides where the parts of a compound path cut holes into each other; nothing for a single path. */
export function fillRuleField(node: PathItem): Pick<NodePatch, 'fillRule'> {
  return node.type === 'compound' ? { fillRule: node.fillRule } : {};
}

/** The paints of an object, with gradients where they lie on it now: over a part, or a larger outline, they would shift. */
export function paintsInPlace(doc: DocumentView, node: PathItem): NodePatch {
  const bounds = geometricBounds(doc, node);
  const fixed = <P extends Paint | null>(paint: P): P =>
    bounds && isGradientPaint(paint) ? (absoluteGradient(paint, bounds) as P) : paint;
  const appearance = mapAppearancePaints(node, fixed);
  return { fill: fixed(node.fill), stroke: fixed(node.stroke), ...(appearance && { appearance }) };
}
