/** The lineweights that the format supports, in hundredths of a millimeter. */
const DXF_LINEWEIGHTS = [
  5, 9, 13, 15, 18, 20, 25, 30, 35, 40, 50, 53, 60, 70, 80, 90, 100, 106, 120, 140, 158, 200, 211,
] as const;

const hundredths = (width: number) => (width * 2540) / 72;

/**
 * Returns the closest lineweight for a width in points, and the smaller one if two are equally close. 0 is a
 * hairline.
 */
export function lineweightCode(width: number): number {
  if (!width) return 0;
  const wanted = hundredths(width);
  return DXF_LINEWEIGHTS.reduce((best, each) =>
    Math.abs(each - wanted) < Math.abs(best - wanted) ? each : best,
  );
}

/** Returns whether a line is wider than any lineweight. Such lines are written as areas if possible. */
export const isBeyondWeights = (width: number) => hundredths(width) > DXF_LINEWEIGHTS.at(-1)!;
