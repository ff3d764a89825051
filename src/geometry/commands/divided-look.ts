import { lastingFieldsOf } from '../../core/document/in-place-of';
import type { GroupNode, NodePatch } from '../../core/document/node';
import { standInGroup } from '../../core/live/expand-live';
import type { PathItem } from '../../editing/operations/engine-shapes';
import { lookOf } from '../../editing/operations/results';

/**
 * Splits the attributes of an object that is replaced by several parts. Those of the whole object, such as
 * opacity, shadow and link, go to a group around the parts; all others go to each part.
 */
export function dividedLook(node: PathItem): { whole: Partial<GroupNode>; part: NodePatch } {
  const { id, children, ...whole } = standInGroup(node);
  const { opacityMask, isolate, knockout, graphicStyle, textWrap, ...own } = lookOf(node);
  const lasting = Object.fromEntries(Object.keys(lastingFieldsOf(node)).map(name => [name, undefined]));
  const plain = { name: '', effects: [], opacity: 1, blendMode: 'normal' };
  return { whole, part: { ...own, ...fillRuleField(node), ...plain, ...lasting } as NodePatch };
}

/** Returns the fill rule of a compound path, or nothing for a single path. */
export function fillRuleField(node: PathItem): Pick<NodePatch, 'fillRule'> {
  return node.type === 'compound' ? { fillRule: node.fillRule } : {};
}
