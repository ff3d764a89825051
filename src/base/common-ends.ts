/**
 * Returns how many units two texts have in common at the start and at the end. Doesn't split surrogate pairs.
 */
export function commonEnds(a: string, b: string): [start: number, end: number] {
  const shorter = Math.min(a.length, b.length);
  let start = 0;
  while (start < shorter && a[start] === b[start]) start++;
  if (isHighHalf(a, start - 1)) start--;
  let end = 0;
  while (end < shorter - start && a[a.length - 1 - end] === b[b.length - 1 - end]) end++;
  if (end && isHighHalf(a, a.length - end - 1)) end--;
  return [start, end];
}

const isHighHalf = (text: string, index: number) => (text.charCodeAt(index) & 0xfc00) === 0xd800;
