/**
 * What `exactly` is to be told where at most `count` values are added up. None of them may be above 16, which leaves the
 * edges that filters find some room.
 */
export function cutFor(count: number): number {
  return 1.5 * 2 ** Math.ceil(Math.log2(count) + 4);
}

/**
 * A value without those last digits that a sum would have to round away. A sum that runs through a picture is then the
 * same wherever it began, and so is what workers make of parts of the picture.
 */
export function exactly(value: number, cut: number): number {
  return value + cut - cut;
}
