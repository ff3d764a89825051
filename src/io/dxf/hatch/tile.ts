import type { DxfPoint } from '../curves/path-builder';
import { dot, HATCH_EPSILON, type HatchFrame, type HatchLine, hatchLineFrame } from './pattern';
import { clipLineToRect, type HatchSegment, hatchSegments } from './segments';

/** A tile that draws a hatch when it is repeated on a grid. */
export interface HatchTile {
  w: number;
  h: number;
  /** The rotation of the grid around the drawing's origin, in degrees. */
  angle: number;
  /** Within [0, w] and [0, h]. */
  segments: HatchSegment[];
}

/** Patterns with more families are drawn line by line. */
const MOST_FAMILIES = 100;
const MOST_MULTIPLES = 400;
/** As a multiple of the smallest line distance. */
const LARGEST_TILE = 500;
const MOST_SEGMENTS = 20_000;
/** Maximum difference at which lines and dashes count as meeting, as a share of their distance. */
const MEETING = 1e-4;

/**
 * Returns the tile of a pattern; null if it would be too large. Drawings may be rotated together with their
 * hatches, so the grid may be aligned to any of the lines.
 */
export function hatchTile(lines: readonly HatchLine[]): HatchTile | null {
  if (lines.length > MOST_FAMILIES) return null;
  const angles = new Set([
    0,
    ...lines.map(({ angle }) => Math.round((((angle % 90) + 90) % 90) * 1e6) / 1e6),
  ]);
  for (const angle of angles) {
    const tile = uprightTile(angle ? lines.map(line => turned(line, -angle)) : lines);
    if (tile) return { ...tile, angle };
  }
  return null;
}

function turned(line: HatchLine, degrees: number): HatchLine {
  const angle = (degrees * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const turn = ([x, y]: DxfPoint): DxfPoint => [x * cos - y * sin, x * sin + y * cos];
  return { ...line, angle: line.angle + degrees, base: turn(line.base), offset: turn(line.offset) };
}

function uprightTile(lines: readonly HatchLine[]): Omit<HatchTile, 'angle'> | null {
  const frames = drawnFrames(lines);
  if (!frames.length) return null;
  const closest = Math.min(...frames.map(({ p }) => Math.abs(p)));
  const repeat = (axis: 0 | 1): number | null =>
    hatchRepeat(frames, axis) ??
    (frames.every(({ n, dashed }) => !dashed && Math.abs(n[axis]) < HATCH_EPSILON) ? closest : null);
  const [w, h] = [repeat(0), repeat(1)];
  if (!w || !h || Math.max(w, h) > LARGEST_TILE * closest) return null;
  const corners: DxfPoint[] = [
    [0, 0],
    [w, 0],
    [0, h],
    [w, h],
  ];
  const within = (origin: DxfPoint, direction: DxfPoint) => {
    const part = clipLineToRect(origin, direction, w, h);
    return part ? [part] : [];
  };
  const segments = hatchSegments(frames, corners, within, MOST_SEGMENTS);
  return segments && { w, h, segments };
}

/** Returns the families that can be drawn. In all others, the lines coincide. */
export function drawnFrames(lines: readonly HatchLine[]): HatchFrame[] {
  return lines
    .map(hatchLineFrame)
    .filter(({ p, line }) => Math.abs(p) > HATCH_EPSILON * Math.hypot(...line.offset));
}

/**
 * Returns the length after which everything repeats along an axis (0 for x, 1 for y); null if it is too
 * large.
 */
function hatchRepeat(frames: readonly HatchFrame[], axis: 0 | 1): number | null {
  const candidates = frames.flatMap(({ d, n, p, period, dashed }) => [
    ...(Math.abs(n[axis]) > HATCH_EPSILON ? [Math.abs(p / n[axis])] : []),
    ...(dashed && Math.abs(d[axis]) > HATCH_EPSILON ? [Math.abs(period / d[axis])] : []),
  ]);
  const least = Math.min(...candidates) * (1 - HATCH_EPSILON);
  for (let times = 1; times <= MOST_MULTIPLES; times++)
    for (const candidate of candidates) {
      const step = times * candidate;
      const by: DxfPoint = axis ? [0, step] : [step, 0];
      if (step >= least && frames.every(frame => onHatchLattice(frame, by))) return step;
    }
  return null;
}

/** Returns whether a family of lines looks the same after moving it. */
function onHatchLattice({ d, n, p, s, period, dashed }: HatchFrame, by: DxfPoint): boolean {
  const lines = dot(by, n) / p;
  const isWhole = (value: number) => Math.abs(value - Math.round(value)) < MEETING;
  return isWhole(lines) && (!dashed || isWhole((dot(by, d) - Math.round(lines) * s) / period));
}
