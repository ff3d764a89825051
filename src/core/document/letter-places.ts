import { commonEnds } from '../../base/common-ends';
import { inCapitals } from '../../base/in-capitals';
import type { NodePatch } from './node';

/**
 * The range that an edit has replaced in a text, by the new record. The reference to the old record is weak,
 * since each keystroke would otherwise keep all previous versions and their layouts in memory.
 */
const replaced = new WeakMap<NodePatch, { old: WeakRef<NodePatch>; start: number; end: number }>();

/**
 * Records which range of a text an edit has replaced. Among equal letters, comparing the texts can't tell
 * which one is new.
 */
export function noteWritten(
  old: NodePatch,
  now: NodePatch,
  { start, end }: { start: number; end: number },
): void {
  replaced.set(now, { old: new WeakRef(old), start, end });
}

/**
 * Returns the position of each letter of a text, and of its end, after an edit; -1 for replaced letters. If
 * the replaced range wasn't recorded, it reaches from the first to the last word that differ, ignoring case.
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
