import type { TextNode } from '../../core/document/node';
import type { TextRange } from '../../type/editing/type-session';
import {
  type RangeReplacement,
  replaceRanges,
  replaceWord,
} from '../../typography/proofing/texts/replace-ranges';

/** What texts were compared by: lines, what stands in brackets or behind a colon or dash, between commas, capitals, and words. */
const PARTS = [
  /(\n)/,
  /([()[\]:;|–—])/,
  /(,)/,
  /(?<![\p{L}\p{M}\p{N}])((?:\p{Lu}\p{M}*){2,})(?![\p{L}\p{M}\p{N}])/u,
  /([\p{L}\p{M}\p{N}]+)/u,
];

/**
 * How the program filled a designed text until December 2026. Files from then hold texts that look so: nobody has restyled these by
 * hand, and they still go by their design.
 */
export function filledBefore(design: TextNode, text: string): TextNode {
  const whole = { start: 0, end: design.text.length };
  return { ...design, ...replaceRanges(design, changesIn(design, whole, text, PARTS)) };
}

function changesIn(
  node: TextNode,
  range: TextRange,
  text: string,
  [part, ...smaller]: readonly RegExp[],
): RangeReplacement[] {
  const old = node.text.slice(range.start, range.end);
  if (old === text) return [];
  if (!part) return replaceWord(node, range, text);
  const [before, now] = [old, text].map(each => each.split(part));
  if (before.length !== now.length) return changesIn(node, range, text, smaller);
  let end = range.start;
  return before.flatMap((each, i) => {
    const start = end;
    end += each.length;
    return changesIn(node, { start, end }, now[i], smaller);
  });
}
