import type { Box } from './separate-bodies';

/**
 * As many take several seconds, so that rough outlines are kept from coming near it (`MOST_ROUGH_FACES`). A long line of see-through letters that is revolved has 4 million; more come only of
 * outlines that are rough all over, where nobody sees a single face.
 */
const MOST_PAIRS = 5_000_000;

/**
 * Calls for each two boxes that overlap by more than a tolerance in all directions, the one first that begins before the
 * other along the first axis. Answers whether it did: there may be too many.
 */
export function eachNearPair(
  boxes: readonly Box[],
  tolerance: number,
  call: (a: number, b: number) => void,
): boolean {
  const order = boxes.map((_, i) => i).sort((a, b) => boxes[a].least[0] - boxes[b].least[0]);
  // Numbers in a row are read much faster than records.
  const rows = Array.from({ length: 6 }, () => new Float64Array(order.length));
  const [lefts, tops, fronts, rights, bottoms, backs] = rows;
  for (let i = 0; i < order.length; i++) {
    const { least, most } = boxes[order[i]];
    for (let axis = 0; axis < 3; axis++) {
      rows[axis][i] = least[axis];
      rows[axis + 3][i] = most[axis] - tolerance;
    }
  }
  const visit = (found: (i: number, j: number) => boolean): boolean => {
    for (let i = 0; i < order.length; i++) {
      const [right, top, bottom, front, back] = [rights[i], tops[i], bottoms[i], fronts[i], backs[i]];
      for (let j = i + 1; j < order.length && lefts[j] < right; j++) {
        if (tops[j] >= bottom || top >= bottoms[j] || fronts[j] >= back || front >= backs[j]) continue;
        if (!found(i, j)) return false;
      }
    }
    return true;
  };
  let pairs = 0;
  const canBeTooMany = (order.length * (order.length - 1)) / 2 > MOST_PAIRS;
  if (canBeTooMany && !visit(() => ++pairs <= MOST_PAIRS)) return false;
  return visit((i, j) => {
    call(order[i], order[j]);
    return true;
  });
}
