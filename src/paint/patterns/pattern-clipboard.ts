import { recordsNamedIn } from '../../core/document/named-records';
import type { ClipboardHook } from '../../tools/operations/clipboard-hooks';
import { ensurePattern, type PatternSwatch, patternsOf } from '../model/pattern-definitions';

declare module '../../tools/operations/clipboard-hooks' {
  interface ClipboardData {
    /** The patterns that the copy is painted with, and those within them. */
    patterns?: readonly PatternSwatch[];
  }
}

/** Takes the patterns of copied artwork along to other documents. */
export const patternClipboardHook: ClipboardHook = {
  gather(doc, data) {
    data.patterns = patternsNamedIn(data, patternsOf(doc));
  },
  paste(doc, { patterns }) {
    for (const pattern of patterns ?? []) ensurePattern(doc, pattern);
    return null;
  },
};

/** The patterns that a value names anywhere, with those that these are painted with themselves. */
export function patternsNamedIn(value: unknown, patterns: readonly PatternSwatch[]): PatternSwatch[] {
  const others = new Map(patterns.map(pattern => [pattern.id, pattern]));
  const found: PatternSwatch[] = [];
  for (let named = recordsNamedIn(value, others); named.size; ) {
    for (const id of named.keys()) others.delete(id);
    found.push(...named.values());
    named = recordsNamedIn(
      [...named.values()].map(({ art }) => art),
      others,
    );
  }
  return found;
}
