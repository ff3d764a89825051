import { type LetterNames, namesOf, placesByName } from './letter-names';
import { placesAfterEdit } from './letter-places';
import type { NodePatch } from './node';

/**
 * Returns where a caret, or an edge of a range, belongs after others have edited the text. It stays behind
 * the letter before it; the start of a range stays in front of the letter after it. If that letter is gone,
 * the nearest remaining one counts.
 *
 * If somebody continues their own words at the caret, it moves to the end of what they typed, within the
 * line. Typing at the caret would otherwise split their words.
 */
export function followCaret(was: NodePatch, is: NodePatch, caret: number, edge?: 'start' | 'end'): number {
  const [old, now] = [namesOf(was), namesOf(is)];
  const named = placesByName(old, now);
  const isNamed = named.subarray(0, -1).some(place => place >= 0);
  const places = isNamed ? named : placesAfterEdit(was, is);
  const behind = (index: number) => (index < 0 ? 0 : places[index] + 1 || null);
  const before = (index: number) => (places[index] >= 0 ? places[index] : null);
  for (let far = 0; ; far++) {
    const [left, right] = [behind(caret - 1 - far), before(caret + far)];
    const place = edge === 'start' ? (right ?? left) : (left ?? right);
    if (place === null) continue;
    if (!isNamed || edge || right === null) return place;
    const feed = (is.text ?? '').indexOf('\n', place);
    return endOfRun(now, place, feed < 0 ? right : Math.min(feed, right));
  }
}

/** Returns where the letters end that the writer of the letter before `from` has typed, at most `to`. */
function endOfRun(names: LetterNames, from: number, to: number): number {
  let writer: string | null = null;
  let at = 0;
  for (const [each, , count] of names) {
    if (at >= to || (writer !== null && each !== writer)) break;
    at += count;
    if (at >= from && from > 0) writer = each;
  }
  return writer === null ? from : Math.max(from, Math.min(at, to));
}
