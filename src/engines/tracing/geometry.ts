/*
 * Holds outlines as a start point plus segments that store only their ends, so each segment begins
 * where the previous one stopped. Reversing, straightening and writing path data all rely on that
 * chain.
 */
import { formatTraceNumber } from './trace-result';

/** An outline: a start point, followed by lines (two numbers) and cubic curves (six numbers). */
export interface Geometry {
  x0: number;
  y0: number;
  segs: number[][];
}

/** Returns an outline in the opposite direction. */
export function reverseGeometry({ x0, y0, segs }: Geometry): Geometry {
  const ends = [[x0, y0], ...segs.map(segment => segment.slice(-2))];
  const [startX, startY] = ends.at(-1)!;
  // `ends[i]` is where segment i began, so it becomes the new end, and a curve's control points
  // swap. From 0,0, lines to 4,0 and 4,3 become, from 4,3, lines to 4,0 and 0,0.
  const reversed = segs.map((segment, i) =>
    segment.length === 2 ? ends[i] : [segment[2], segment[3], segment[0], segment[1], ends[i][0], ends[i][1]],
  );
  return { x0: startX, y0: startY, segs: reversed.reverse() };
}

/** Replaces curves that are nearly straight with lines. */
export function straightenSegments(
  x0: number,
  y0: number,
  segments: readonly number[][],
  tolerance: number,
): number[][] {
  let [ax, ay] = [x0, y0];
  return segments.map(segment => {
    const [bx, by] = segment.slice(-2);
    const [dx, dy] = [bx - ax, by - ay];
    const length = Math.hypot(dx, dy);
    const hugs = (x: number, y: number) => {
      const [px, py] = [x - ax, y - ay];
      // A closed curve has no chord direction, and dividing by its length would fail.
      if (length < 1e-9) return Math.hypot(px, py) <= tolerance;
      const along = (px * dx + py * dy) / (length * length);
      return Math.abs(px * dy - py * dx) / length <= tolerance && along >= -0.05 && along <= 1.05;
    };
    const isLine = segment.length === 2 || (hugs(segment[0], segment[1]) && hugs(segment[2], segment[3]));
    // Must come after `hugs`, which measures from the segment's start.
    [ax, ay] = [bx, by];
    return isLine ? [bx, by] : segment;
  });
}

export function startToPathData({ x0, y0 }: Geometry): string {
  return `M${formatTraceNumber(x0)} ${formatTraceNumber(y0)}`;
}

export function segmentsToPathData(segments: readonly number[][]): string {
  return segments
    .map(segment => `${segment.length === 2 ? 'L' : 'C'}${segment.map(formatTraceNumber).join(' ')}`)
    .join('');
}
