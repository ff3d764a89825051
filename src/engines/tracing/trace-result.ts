/** A filled shape; its loops are painted by the even-odd rule. */
export interface TracedFill {
  f: string;
  d: string;
}

/** Lines of one colour and width. */
export interface TracedStroke {
  s: string;
  sw: number;
  d: string;
}

export type TracedShape = TracedFill | TracedStroke;

/** What tracing makes of a picture, in the pixels of the copy that was traced, bottom first. */
export interface TraceResult {
  w: number;
  h: number;
  shapes: TracedShape[];
  /**
   * Lines along the borders between fills, drawn beneath all of them: neighbours each cover a part of the pixels
   * between them, and the paper would shine through.
   */
  seams?: TracedStroke[];
  /** The first shape covers the whole picture: the seams lie above it, where it doesn't hide them. */
  hasGround?: boolean;
  stats: { paths: number; anchors: number; colors: number };
}

/** What stands behind the whole part of a number for each of a hundred hundredths. */
const FRACTIONS = Array.from({ length: 100 }, (_, part) => String(part / 100).slice(1));

/**
 * Two decimals at most, which is finer than any printer needs of a pixel. Large pictures have a million numbers: browsers
 * write whole ones many times faster.
 */
export function formatTraceNumber(value: number): string {
  const hundredths = Math.round(value * 100);
  const size = Math.abs(hundredths);
  return `${hundredths < 0 ? '-' : ''}${Math.floor(size / 100)}${FRACTIONS[size % 100]}`;
}
