import { lastingFieldsOf } from '../../core/document/in-place-of';
import type { GroupNode, NodePatch } from '../../core/document/node';
import { standInGroup } from '../../core/live/expand-live';
import type { PathItem } from '../../engines/geometry/engine-shapes';
import { lookOf } from '../../engines/geometry/results';

/**
 * The look of an object that becomes several: what it has as a whole, such as its opacity, its shadow and its link, is for
 * what takes its place, and all else for each of the parts.
 */
export function dividedLook(node: PathItem): { whole: Partial<GroupNode>; part: NodePatch } {
  const { id, children, ...whole } = standInGroup(node);
  const { opacityMask, isolate, knockout, graphicStyle, textWrap, ...own } = lookOf(node);
  const lasting = Object.fromEntries(Object.keys(lastingFieldsOf(node)).map(name => [name, undefined]));
  const plain = { name: '', effects: [], opacity: 1, blendMode: 'normal' };
  return { whole, part: { ...own, ...fillRuleField(node), ...plain, ...lasting } as NodePatch };
}

/** What decides where the parts of a compound path cut holes into each other; nothing for a single path. */
export function fillRuleField(node: PathItem): Pick<NodePatch, 'fillRule'> {
  return node.type === 'compound' ? { fillRule: node.fillRule } : {};
}
