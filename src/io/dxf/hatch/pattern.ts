import type { DxfPoint } from '../curves/path-builder';
import { type DxfRecord, dxfName } from '../read/records';

/** A family of parallel lines in a hatch pattern. */
export interface HatchLine {
  /** In degrees. */
  angle: number;
  base: DxfPoint;
  /** The vector from one line to the next. */
  offset: DxfPoint;
  /** Positive for dashes, negative for gaps, 0 for dots; empty for solid lines. */
  dashes: number[];
}

export interface HatchPattern {
  name: string;
  lines: HatchLine[];
}

/** Reads the pattern of a hatch, which follows its boundaries; null if it has none. */
export function readHatchPattern(record: DxfRecord, start: number): HatchPattern | null {
  const { codes } = record.pairs;
  const { to } = record;
  const number = (at: number) => record.pairs.number(at);
  let at = start;
  while (at < to && codes[at] !== 78) at++;
  if (at >= to) return null;
  const lines: HatchLine[] = [];
  let left = number(at++);
  for (; left > 0 && at < to && codes[at] === 53; left--) {
    const fields = new Map<number, number>();
    for (; at < to && [53, 43, 44, 45, 46].includes(codes[at]) && !fields.has(codes[at]); at++)
      fields.set(codes[at], number(at));
    const field = (code: number) => fields.get(code) ?? 0;
    const dashes: number[] = [];
    let count = codes[at] === 79 && at < to ? number(at++) : 0;
    for (; count > 0 && at < to && codes[at] === 49; count--) dashes.push(number(at++));
    lines.push({ angle: field(53), base: [field(43), field(44)], offset: [field(45), field(46)], dashes });
  }
  return lines.length ? { name: dxfName(record, 2), lines } : null;
}

/** A family of lines with the values needed to compute its dashes. */
export interface HatchFrame {
  /** The direction of the lines (`d`), and the one perpendicular to it (`n`). */
  d: DxfPoint;
  n: DxfPoint;
  /** The distance between lines (`p`), and the shift along them (`s`). */
  p: number;
  s: number;
  /** The length after which the dashes repeat. */
  period: number;
  /** The lines have gaps. */
  dashed: boolean;
  line: HatchLine;
}

export const HATCH_EPSILON = 1e-6;

export const dot = (a: DxfPoint, b: DxfPoint): number => a[0] * b[0] + a[1] * b[1];

export function hatchLineFrame(line: HatchLine): HatchFrame {
  const angle = (line.angle * Math.PI) / 180;
  const d: DxfPoint = [Math.cos(angle), Math.sin(angle)];
  const n: DxfPoint = [-d[1], d[0]];
  const period = line.dashes.reduce((sum, dash) => sum + Math.abs(dash), 0);
  const dashed = period > 0 && line.dashes.some(dash => dash < 0);
  return { d, n, p: dot(line.offset, n), s: dot(line.offset, d), period, dashed, line };
}

/** Returns the dashes of a line between two positions on it. Dots have no length. */
export function* dashesBetween(
  { dashed, period, line }: HatchFrame,
  from: number,
  to: number,
): Generator<[from: number, to: number]> {
  if (!dashed) {
    yield [from, to];
    return;
  }
  const tiny = period * HATCH_EPSILON;
  const first = Math.floor(from / period);
  const repeats = Math.ceil(to / period) - first;
  for (let i = 0; i < repeats; i++) {
    let at = (first + i) * period;
    for (const dash of line.dashes) {
      const end = at + Math.abs(dash);
      if (dash > 0 && Math.min(end, to) - Math.max(at, from) > tiny)
        yield [Math.max(at, from), Math.min(end, to)];
      else if (dash === 0 && at >= from - tiny && at <= to + tiny) yield [at, at];
      at = end;
    }
  }
}
