/** A filled shape with the even-odd rule. */
export interface TracedFill {
  f: string;
  d: string;
}

/** Lines with the same color and width. */
export interface TracedStroke {
  s: string;
  sw: number;
  d: string;
}

export type TracedShape = TracedFill | TracedStroke;

/** The result of a trace, with the bottom shape first. Coordinates are in pixels of the resized image. */
export interface TraceResult {
  w: number;
  h: number;
  shapes: TracedShape[];
  /**
   * Lines along the borders between fills, drawn below all of them. Without these, the background would show
   * through the antialiased edges of adjacent fills.
   */
  seams?: TracedStroke[];
  /** Whether the first shape covers the whole image. The seams are then drawn above it. */
  hasGround?: boolean;
  stats: { paths: number; anchors: number; colors: number };
}

/** The text after the integer part of a number, for each hundredth. */
const FRACTIONS = Array.from({ length: 100 }, (_, part) => String(part / 100).slice(1));

/**
 * Formats a number with up to two decimals. Only formats integers, which is many times faster in browsers.
 * Large images have a million numbers.
 */
export function formatTraceNumber(value: number): string {
  const hundredths = Math.round(value * 100);
  const size = Math.abs(hundredths);
  return `${hundredths < 0 ? '-' : ''}${Math.floor(size / 100)}${FRACTIONS[size % 100]}`;
}
