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
  stats: { paths: number; anchors: number; colors: number };
}

/** Two decimals at most, which is finer than any printer needs of a pixel. */
export function formatTraceNumber(value: number): string {
  return String(Math.round(value * 100) / 100 + 0);
}
