import type { TextNode } from '../../core/document/node';
import type { TextPatch } from '../../engines/type/layout/restyle-text';
import type { TextRange } from '../../type/editing/type-session';
import {
  type RangeReplacement,
  replaceLetters,
  replaceRanges,
} from '../../typography/proofing/texts/replace-ranges';

/** What texts are compared by: lines, what stands in brackets or behind a colon or dash, between commas, and words. */
const PARTS = [/(\n)/, /([()[\]:;|–—])/, /(,)/, /([\p{L}\p{M}\p{N}]+)/u];

/**
 * Has a text say something else in its own look: line by line where there are as many as before, and in these by ever smaller
 * parts. Letters that stay keep theirs, as the index of a formula does, and new ones look like those whose place they take.
 */
export const filledText = (node: TextNode, text: string): TextPatch | null =>
  replaceRanges(node, changesIn(node, { start: 0, end: node.text.length }, text, PARTS));

function changesIn(
  node: TextNode,
  range: TextRange,
  text: string,
  [part, ...smaller]: readonly RegExp[],
): RangeReplacement[] {
  const old = node.text.slice(range.start, range.end);
  if (old === text) return [];
  if (!part) return [replaceLetters(node, range, text)];
  const [before, now] = [old, text].map(each => each.split(part));
  if (before.length !== now.length) return changesIn(node, range, text, smaller);
  let end = range.start;
  return before.flatMap((each, i) => {
    const start = end;
    end += each.length;
    return changesIn(node, { start, end }, now[i], smaller);
  });
}
