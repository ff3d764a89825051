/**
 * What a reader sees as one character may take several UTF-16 units: an emoji, a flag, a letter with a
 * combining accent. Lines, carets and drawing keep such a cluster whole.
 */

/** 1 for every unit that continues the cluster before it; null where each unit stands for itself. */
export function joinedUnits(text: string): Uint8Array | null {
  if (!COMPOSED.test(text)) return null;
  const joined = new Uint8Array(text.length);
  for (const { index, segment } of segmenter().segment(text)) {
    // Carriage return and line feed count as one cluster, but only one of them ends a paragraph.
    if (segment !== '\r\n') joined.fill(1, index + 1, index + segment.length);
  }
  return joined;
}

/** The start of the cluster that ends at or spans the place before `offset`. */
export function clusterStartBefore(text: string, offset: number): number {
  const from = Math.max(text.lastIndexOf('\n', offset - 1), offset - LONGEST);
  const joined = joinedUnits(text.slice(Math.max(0, from), offset));
  let start = offset - 1;
  if (joined) for (let i = joined.length - 1; i > 0 && joined[i]; i--) start--;
  return Math.max(0, start);
}

/**
 * Where Backspace takes away from: letters that are written with several keys, as those of Thai, Hindi and Arabic with their
 * signs, lose the last one of these; anything else goes as a whole.
 */
export function lastTypedStart(text: string, offset: number): number {
  const start = clusterStartBefore(text, offset);
  const cluster = text.slice(start, offset);
  const isTypedAtOnce =
    !/^\p{L}.*[\p{L}\p{M}]$/u.test(cluster) || Array.from(cluster.normalize('NFC')).length < 2;
  return isTypedAtOnce ? start : offset - Array.from(cluster).at(-1)!.length;
}

/** The end of the cluster that starts at `offset`. */
export function clusterEndAfter(text: string, offset: number): number {
  const joined = joinedUnits(text.slice(offset, offset + LONGEST));
  let end = Math.min(text.length, offset + 1);
  if (joined) for (let i = 1; i < joined.length && joined[i]; i++) end++;
  return end;
}

/** Units looked at for one cluster: more than any emoji sequence needs. */
const LONGEST = 64;

/** Anything beyond the basic plane, combining marks and joiners. */
const COMPOSED = /[\u{10000}-\u{10FFFF}\p{M}\u200D]/u;

let shared: Intl.Segmenter | undefined;
function segmenter(): Intl.Segmenter {
  shared ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' });
  return shared;
}
