import type { TextNode } from '../../../core/document/node';
import type { RunOverrides } from '../../../core/document/text-types';
import { replaceText, type TextPatch } from '../../../type/engine/restyle-text';

/** What takes the place of [start, end); it looks like the text before it, or as `overrides` say. */
export interface RangeReplacement {
  start: number;
  end: number;
  insert: string;
  overrides?: RunOverrides;
}

/** The patch that replaces several stretches of a text, which come in order and don't overlap; null without any. */
export function replaceRanges(node: TextNode, replacements: readonly RangeReplacement[]): TextPatch | null {
  if (!replacements.length) return null;
  let patch: TextPatch = {};
  // The last one first, so that the offsets of the others hold.
  for (const { start, end, insert, overrides } of replacements.toReversed())
    patch = { ...patch, ...replaceText({ ...node, ...patch }, start, end, insert, overrides) };
  return patch;
}
