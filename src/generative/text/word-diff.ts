export interface DiffPart {
  type: 'same' | 'del' | 'ins';
  text: string;
}

/** Beyond so many pairs of words a comparison takes too long. */
const MOST_PAIRS = 4_000_000;

/** What has to be taken out of a text and put into it to make another one of it, word by word. */
export function wordDiff(old: string, next: string): DiffPart[] {
  const a = old.match(/\s+|\S+/g) ?? [];
  const b = next.match(/\s+|\S+/g) ?? [];
  const parts: DiffPart[] = [];
  const add = (type: DiffPart['type'], text: string): void => {
    const last = parts.at(-1);
    if (last?.type === type) last.text += text;
    else if (text) parts.push({ type, text });
  };
  if (a.length * b.length > MOST_PAIRS) {
    if (old === next) add('same', old);
    else {
      add('del', old);
      add('ins', next);
    }
    return parts;
  }
  // The length of the longest common sequence from each pair of places to the ends.
  const width = b.length + 1;
  const common = new Uint32Array((a.length + 1) * width);
  for (let i = a.length - 1; i >= 0; i--)
    for (let j = b.length - 1; j >= 0; j--) {
      const at = i * width + j;
      common[at] = a[i] === b[j] ? common[at + width + 1] + 1 : Math.max(common[at + width], common[at + 1]);
    }
  let i = 0;
  let j = 0;
  while (i < a.length && j < b.length) {
    const at = i * width + j;
    if (a[i] === b[j]) {
      add('same', a[i++]);
      j++;
    } else if (common[at + width] >= common[at + 1]) add('del', a[i++]);
    else add('ins', b[j++]);
  }
  add('del', a.slice(i).join(''));
  add('ins', b.slice(j).join(''));
  return parts;
}
