/*
 * Running sums depend on where they start, since each addition rounds. Values without their last digits can be
 * added without rounding. Workers then get the same results for parts of an image as for the whole.
 */

/** Removes the digits of a value that would be lost when it is added to `cut`. */
export function exactly(value: number, cut: number): number {
  return value + cut - cut;
}

/** Returns the `cut` for sums of up to `count` values, none above 16. Edge detection needs this room. */
export function cutFor(count: number): number {
  return 1.5 * 2 ** Math.ceil(Math.log2(count) + 4);
}
