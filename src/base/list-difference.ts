export type ListEdit = ['same' | 'del' | 'ins', string];

/** Maximum number of pairs to compare. More would take too long. */
const MOST_PAIRS = 4_000_000;

/**
 * Returns the edits that turn one list into another and keep as many entries as possible. Null if the lists
 * are too long to compare.
 */
export function listDifference(a: readonly string[], b: readonly string[]): ListEdit[] | null {
  if (a.length * b.length > MOST_PAIRS) return null;
  const width = b.length + 1;
  /** For each pair of indexes, the number of common entries from there on. */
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
