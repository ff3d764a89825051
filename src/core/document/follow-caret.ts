import { type LetterNames, namesOf, placesByName } from './letter-names';
import { placesAfterEdit } from './letter-places';
import type { NodePatch } from './node';

/**
 * Where a caret of a text, or an edge of a range, belongs once others have written there: behind the letter that it has followed, or as
 * the start before the one that it precedes; where these are gone, at the nearest that are left. Who goes on behind words of his own
 * takes along a caret that waits there, up to the end of the line, as what is typed at it would part them.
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

/** How far whoever has typed the letter before a place goes on behind it. */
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
