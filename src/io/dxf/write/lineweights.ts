/** The widths of lines that the format knows, in hundredths of a millimetre. */
const DXF_LINEWEIGHTS = [
  ...[5, 9, 13, 15, 18, 20, 25, 30, 35, 40, 50],
  ...[53, 60, 70, 80, 90, 100, 106, 120, 140, 158, 200, 211],
] as const;

const hundredths = (width: number) => (width * 2540) / 72;

/** The width that comes closest to one in points; of two as close, the smaller. 0 stands for lines as thin as can be. */
export function lineweightCode(width: number): number {
  if (!width) return 0;
  const wanted = hundredths(width);
  return DXF_LINEWEIGHTS.reduce((best, each) =>
    Math.abs(each - wanted) < Math.abs(best - wanted) ? each : best,
  );
}

/** Lines wider than any lineweight: where drawings hold areas, they are such. */
export const isBeyondWeights = (width: number) => hundredths(width) > DXF_LINEWEIGHTS.at(-1)!;
