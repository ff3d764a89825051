import type { Node, RootRecord, TextNode } from './node';

/** Tell of texts that are no leftovers without any words, since something gives them others, as the next data set does. */
export const refilledTexts = new Set<(text: TextNode) => boolean>();

export const isRefilled = (text: TextNode): boolean => [...refilledTexts].some(tells => tells(text));

/** Tell by the root, before and after a change, whether this has given such texts their next words. */
export const refillings = new Set<(old: RootRecord, now: RootRecord) => boolean>();

/** Whether a node got its words so, by the root before and after: these are another text, and none that somebody has edited. */
export function refilledBy(
  old: Node | undefined,
  now: Node | undefined,
): (node: Node | undefined) => boolean {
  const refills =
    !!old && !!now && [...refillings].some(tells => tells(old as RootRecord, now as RootRecord));
  return node => refills && node?.type === 'text' && isRefilled(node);
}
