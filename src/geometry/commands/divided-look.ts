import type { GroupNode, NodePatch } from '../../core/document/node';
import { standInGroup } from '../../core/live/expand-live';
import type { PathItem } from '../../engines/geometry/engine-shapes';
import { lookOf } from '../../engines/geometry/results';

/**
 * The look of an object that becomes several: what it has as a whole, such as its opacity and its shadow, is for the
 * group around the parts, and all else for each of them.
 */
export function dividedLook(node: PathItem): { whole: Partial<GroupNode>; part: NodePatch } {
  const { id, children, ...whole } = standInGroup(node);
  const { opacityMask, isolate, knockout, graphicStyle, textWrap, ...own } = lookOf(node);
  const part = { ...own, ...fillRuleField(node), name: '', effects: [], opacity: 1, blendMode: 'normal' };
  return { whole, part: part as NodePatch };
}

/** What decides where the parts of a compound path cut holes into each other; nothing for a single path. */
export function fillRuleField(node: PathItem): Pick<NodePatch, 'fillRule'> {
  return node.type === 'compound' ? { fillRule: node.fillRule } : {};
}
