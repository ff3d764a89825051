import { commonEnds } from '../../base/common-ends';
import { inCapitals } from '../../base/in-capitals';
import { listDifference } from '../../base/list-difference';
import type { NodePatch } from './node';

/**
 * Which stretch of a text has given way to what somebody has written, by the record that came of it. That doesn't hold the old one,
 * or each key typed would keep all versions before it, and their layouts, in memory.
 */
const replaced = new WeakMap<NodePatch, { old: WeakRef<NodePatch>; start: number; end: number }>();

/** To be told by whoever knows it: of two equal letters, the texts alone don't tell which is the new one. */
export function noteWritten(
  old: NodePatch,
  now: NodePatch,
  { start, end }: { start: number; end: number },
): void {
  replaced.set(now, { old: new WeakRef(old), start, end });
}

/** Where each letter of a text, and its end, went in what somebody has made of it; -1 for what is gone. */
export function placesAfterEdit(old: NodePatch, now: NodePatch): Int32Array {
  const [was, is] = [old.text ?? '', now.text ?? ''];
  const stretch = replaced.get(now);
  if (stretch?.old.deref() !== old) return placesByWords(was, is);
  const { start, end } = stretch;
  return Int32Array.from({ length: was.length + 1 }, (_, index) => {
    if (index < start) return index;
    return index < end ? -1 : index + is.length - was.length;
  });
}

/** The same of two texts of which nothing else is known: words that both have are taken for the same ones, also in capitals. */
export function placesByWords(was: string, is: string, byWords = true): Int32Array {
  const [old, now] = [was, is].map(inCapitals);
  const places = new Int32Array(old.length + 1).fill(-1);
  const keep = (from: number, to: number, count: number) => {
    for (let i = 0; i < count; i++) places[from + i] = to + i;
  };
  const [start, end] = byWords ? commonWords(old, now) : commonEnds(old, now);
  keep(0, 0, start);
  keep(old.length - end, now.length - end, end + 1);
  const [before, after] = [old.slice(start, old.length - end), now.slice(start, now.length - end)];
  let [from, to] = [start, start];
  for (const [left, right] of byWords ? changedWords(before, after) : [[before, after]]) {
    const [first, last] = left === right ? [left.length, 0] : commonEnds(left, right);
    keep(from, to, first);
    keep(from + left.length - last, to + right.length - last, last);
    from += left.length;
    to += right.length;
  }
  return places;
}

/** The same in whole words: who writes "two" before "three" doesn't write "wo t" behind its first letter. */
function commonWords(old: string, now: string): [start: number, end: number] {
  let [start, end] = commonEnds(old, now);
  while (start && LETTER.test(old[start - 1])) start--;
  while (end && LETTER.test(old[old.length - end])) end--;
  // A space at the end may be another one: somebody has gone on behind it.
  return [start, LETTER.test(old.slice(old.length - end)) ? end : 0];
}

/** Whether a text says something else now, as that of the next data set does: it has few of the words left. */
export function isAnotherText(was: string, is: string): boolean {
  const [old, now] = [was, is].map(inCapitals);
  const [start, end] = commonEnds(old, now);
  // A letter more makes another word, but no other text.
  if (2 * (start + end) >= Math.min(old.length, now.length)) return false;
  const [before, after] = [old, now].map(text => text.match(WORD) ?? []);
  const words = new Set(before);
  const kept = after.filter(word => words.has(word)).length;
  return 2 * kept < Math.min(before.length, after.length);
}

const LETTER = /[\p{L}\p{N}\p{M}]/u;
const WORD = /[\p{L}\p{N}\p{M}]+/gu;

/** Two texts in pieces that stand for each other: words that both have, and what stands between these. */
function changedWords(before: string, after: string): [string, string][] {
  const [a, b] = [before, after].map(text => text.match(/[\p{L}\p{N}\p{M}]+|./gsu) ?? []);
  const edits = a.length && b.length ? listDifference(a, b) : null;
  if (!edits) return [[before, after]];
  const pieces: [string, string][] = [];
  let [left, right] = ['', ''];
  for (const [type, word] of edits)
    if (type === 'del') left += word;
    else if (type === 'ins') right += word;
    else {
      pieces.push([left, right], [word, word]);
      [left, right] = ['', ''];
    }
  return [...pieces, [left, right]];
}
