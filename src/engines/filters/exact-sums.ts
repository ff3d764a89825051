/**
 * Returns the `cut` for `exactly`, for sums of up to `count` values. The values must not exceed 16, which
 * leaves some room for edge detection.
 */
export function cutFor(count: number): number {
  return 1.5 * 2 ** Math.ceil(Math.log2(count) + 4);
}

/**
 * Removes the last digits of a value, so that it can be added without rounding errors. Running sums then
 * don't depend on where they start, and workers get the same results for parts of an image.
 */
export function exactly(value: number, cut: number): number {
  return value + cut - cut;
}
