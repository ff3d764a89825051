import type { Node, NodePatch, RootRecord, TextNode } from './node';
import { contentOf } from './text-content';

/**
 * Tell whether a text gets its words from elsewhere, such as from data sets. It is then kept even while it is
 * empty.
 */
export const refilledTexts = new Set<(text: TextNode) => boolean>();

export const isRefilled = (node: Node | undefined): boolean =>
  node?.type === 'text' && [...refilledTexts].some(tells => tells(node));

/** Tell by the root, before and after a change, whether the change has filled such texts anew. */
export const refillings = new Set<(old: RootRecord, now: RootRecord) => boolean>();

/** Whether a change of the root has filled texts anew, as another data set does. */
export const isRefilling = (old: NodePatch | undefined, now: NodePatch | undefined): boolean =>
  !!old && !!now && [...refillings].some(tells => tells(old as RootRecord, now as RootRecord));

/**
 * Return the patch that a change of a filled node makes to `there`, its record while another data set is
 * shown. Content that comes from the data set stays as it is there.
 */
export const filledChanges = new Set<(old: Node, now: Node, there: NodePatch) => NodePatch | null>();

/**
 * Returns `now` as it is where another data set is shown: without the changes of filled texts, pictures and
 * the like.
 */
export function changeElsewhere(old: Node, now: Node, there: NodePatch): Node {
  const words = isRefilled(now) ? { runs: undefined, paras: undefined, ...contentOf(old) } : null;
  return Object.assign({ ...now }, words, ...Array.from(filledChanges, tells => tells(old, now, there)));
}
