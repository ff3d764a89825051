/**
 * Grapheme clusters. What users see as one character may have several UTF-16 units, such as an emoji, a flag,
 * or a letter with a combining accent. Lines, carets, and drawing never split it.
 */

/** Returns 1 for every unit that continues a cluster, or null if every unit is separate. */
export function joinedUnits(text: string): Uint8Array | null {
  if (!COMPOSED.test(text)) return null;
  const joined = new Uint8Array(text.length);
  for (const { index, segment } of segmenter().segment(text)) {
    // A carriage return with a line feed is one cluster, but only one of them ends a paragraph.
    if (segment !== '\r\n') joined.fill(1, index + 1, index + segment.length);
  }
  return joined;
}

/** Returns the start of the cluster before `offset`. */
export function clusterStartBefore(text: string, offset: number): number {
  const from = Math.max(text.lastIndexOf('\n', offset - 1), offset - LONGEST);
  const joined = joinedUnits(text.slice(Math.max(0, from), offset));
  let start = offset - 1;
  if (joined) for (let i = joined.length - 1; i > 0 && joined[i]; i--) start--;
  return Math.max(0, start);
}

/**
 * Returns the start of what Backspace deletes. In letters that take several keys, such as Thai, Hindi, and
 * Arabic ones with signs, this is the last code point. Other clusters are deleted as a whole.
 */
export function lastTypedStart(text: string, offset: number): number {
  const start = clusterStartBefore(text, offset);
  const cluster = text.slice(start, offset);
  const isTypedAtOnce =
    !/^\p{L}.*[\p{L}\p{M}]$/u.test(cluster) || Array.from(cluster.normalize('NFC')).length < 2;
  return isTypedAtOnce ? start : offset - Array.from(cluster).at(-1)!.length;
}

/** Returns the end of the cluster that starts at `offset`. */
export function clusterEndAfter(text: string, offset: number): number {
  const joined = joinedUnits(text.slice(offset, offset + LONGEST));
  let end = Math.min(text.length, offset + 1);
  if (joined) for (let i = 1; i < joined.length && joined[i]; i++) end++;
  return end;
}

/** Maximum units of a cluster, more than any emoji needs. */
const LONGEST = 64;

/** Characters beyond the basic plane, combining marks, and joiners. */
const COMPOSED = /[\u{10000}-\u{10FFFF}\p{M}\u200D]/u;

let shared: Intl.Segmenter | undefined;
function segmenter(): Intl.Segmenter {
  shared ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' });
  return shared;
}
