import type { TextNode } from './node';

/** Tell of texts that are no leftovers without any words, since something gives them others, as the next data set does. */
export const refilledTexts = new Set<(text: TextNode) => boolean>();

export const isRefilled = (text: TextNode): boolean => [...refilledTexts].some(tells => tells(text));
