import type { Node, NodePatch, RootRecord, TextNode } from './node';

/** Tell of texts that are no leftovers without any words, since something gives them others, as the next data set does. */
export const refilledTexts = new Set<(text: TextNode) => boolean>();

export const isRefilled = (node: Node | undefined): boolean =>
  node?.type === 'text' && [...refilledTexts].some(tells => tells(node));

/** Tell by the root, before and after a change, whether this has given such texts their next words. */
export const refillings = new Set<(old: RootRecord, now: RootRecord) => boolean>();

/** Whether the filled texts say something else on both sides of a change, by the root there. */
export const isRefilling = (old: NodePatch | undefined, now: NodePatch | undefined): boolean =>
  !!old && !!now && [...refillings].some(tells => tells(old as RootRecord, now as RootRecord));
