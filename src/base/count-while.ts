/**
 * How many items stand at the start of a list of which `holds` is true; it is for none behind the first of which it isn't. That is
 * the index of this one, found without looking at all.
 */
export function countWhile<T>(items: ArrayLike<T>, holds: (item: T) => boolean): number {
  let [low, high] = [0, items.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (holds(items[middle])) low = middle + 1;
    else high = middle;
  }
  return low;
}
