export type ListEdit = ['same' | 'del' | 'ins', string];

/** Beyond so many pairs of entries a comparison takes too long. */
const MOST_PAIRS = 4_000_000;

/**
 * What has to be taken out of a list and put into it to make another one of it, entry by entry, so that as many as
 * possible stay. Null when both are too long to be compared.
 */
export function listDifference(a: readonly string[], b: readonly string[]): ListEdit[] | null {
  if (a.length * b.length > MOST_PAIRS) return null;
  const width = b.length + 1;
  /** How many entries the rests of both have in common, from each pair of places on. */
  const common = new Uint32Array((a.length + 1) * width);
  for (let i = a.length - 1; i >= 0; i--)
    for (let j = b.length - 1; j >= 0; j--) {
      const at = i * width + j;
      common[at] = a[i] === b[j] ? common[at + width + 1] + 1 : Math.max(common[at + width], common[at + 1]);
    }
  const edits: ListEdit[] = [];
  for (let i = 0, j = 0; i < a.length || j < b.length; ) {
    const at = i * width + j;
    if (i < a.length && j < b.length && a[i] === b[j]) {
      edits.push(['same', a[i++]]);
      j++;
    } else if (j >= b.length || (i < a.length && common[at + width] >= common[at + 1]))
      edits.push(['del', a[i++]]);
    else edits.push(['ins', b[j++]]);
  }
  return edits;
}
