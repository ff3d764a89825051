import { type ListEdit, listDifference } from '../../base/list-difference';

export interface DiffPart {
  type: ListEdit[0];
  text: string;
}

/** Returns the deletions and insertions that turn one text into another, word by word. */
export function wordDiff(old: string, next: string): DiffPart[] {
  const [a, b] = [old, next].map(text => text.match(/\s+|\S+/g) ?? []);
  const whole: ListEdit[] =
    old === next
      ? [['same', old]]
      : [
          ['del', old],
          ['ins', next],
        ];
  const parts: DiffPart[] = [];
  for (const [type, text] of listDifference(a, b) ?? whole) {
    const last = parts.at(-1);
    if (last?.type === type) last.text += text;
    else if (text) parts.push({ type, text });
  }
  return parts;
}
