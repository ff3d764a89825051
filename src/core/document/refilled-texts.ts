import type { Node, NodePatch, RootRecord, TextNode } from './node';
import { contentOf } from './text-content';

/** Tell of texts that are no leftovers without any words, since something gives them others, as the next data set does. */
export const refilledTexts = new Set<(text: TextNode) => boolean>();

export const isRefilled = (node: Node | undefined): boolean =>
  node?.type === 'text' && [...refilledTexts].some(tells => tells(node));

/** Tell by the root, before and after a change, whether this has given such texts their next words. */
export const refillings = new Set<(old: RootRecord, now: RootRecord) => boolean>();

/** Whether the filled texts say something else on both sides of a change, by the root there. */
export const isRefilling = (old: NodePatch | undefined, now: NodePatch | undefined): boolean =>
  !!old && !!now && [...refillings].some(tells => tells(old as RootRecord, now as RootRecord));

/** Tell what a change does to fields of a node that are filled, too, on a record of it from before or after the next filling. */
export const filledChanges = new Set<(old: Node, now: Node, there: NodePatch) => NodePatch | null>();

/** The record after a change, without what the change did to filled words, pictures and the like: elsewhere these are others. */
export function changeElsewhere(old: Node, now: Node, there: NodePatch): Node {
  const words = isRefilled(now) ? { runs: undefined, paras: undefined, ...contentOf(old) } : null;
  return Object.assign({ ...now }, words, ...Array.from(filledChanges, tells => tells(old, now, there)));
}
