import { commonEnds } from '../../base/common-ends';
import { inCapitals } from '../../base/in-capitals';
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

/**
 * Where each letter of a text, and its end, went in what somebody has made of it; -1 for what is gone. Where nobody has told,
 * that is all between the first and the last word that differ, be it by more than capitals.
 */
export function placesAfterEdit(old: NodePatch, now: NodePatch): Int32Array {
  const [was, is] = [old.text ?? '', now.text ?? ''];
  const known = replaced.get(now);
  let [start, end] = [known?.start ?? 0, known?.end ?? 0];
  if (known?.old.deref() !== old) {
    let [before, behind] = commonEnds(inCapitals(was), inCapitals(is));
    while (before && (isInWord(was, before) || isInWord(is, before))) before--;
    while (behind && (isInWord(was, was.length - behind) || isInWord(is, is.length - behind))) behind--;
    [start, end] = [before, was.length - behind];
  }
  return Int32Array.from({ length: was.length + 1 }, (_, index) => {
    if (index < start) return index;
    return index < end ? -1 : index + is.length - was.length;
  });
}

const isInWord = (text: string, place: number): boolean =>
  /^[\p{L}\p{N}\p{M}]{2}$/u.test(text.slice(place - 1, place + 1));
