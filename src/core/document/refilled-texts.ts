import type { RootRecord, TextNode } from './node';

/** Tell of texts that are no leftovers without any words, since something gives them others, as the next data set does. */
export const refilledTexts = new Set<(text: TextNode) => boolean>();

export const isRefilled = (text: TextNode): boolean => [...refilledTexts].some(tells => tells(text));

/** Tell by the root, before and after a change, that this has given such texts their next words. */
export const refillings = new Set<(old: RootRecord, now: RootRecord) => boolean>();

export const isRefilling = (old: RootRecord, now: RootRecord): boolean =>
  [...refillings].some(tells => tells(old, now));
