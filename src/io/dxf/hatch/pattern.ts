import type { DxfPoint } from '../curves/path-builder';
import { type DxfRecord, dxfName } from '../read/records';

/** Endless parallel lines, as a hatch lists them. */
export interface HatchLine {
  /** Degrees. */
  angle: number;
  base: DxfPoint;
  /** From one line to the next. */
  offset: DxfPoint;
  /** Dashes above 0, gaps below, 0 for dots; empty for unbroken lines. */
  dashes: number[];
}

export interface HatchPattern {
  name: string;
  lines: HatchLine[];
}

/** Reads the pattern of a hatch from behind its boundaries; null where it has none. */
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

/** A family of lines as it is counted with. */
export interface HatchFrame {
  /** Direction of the lines, and across them. */
  d: DxfPoint;
  n: DxfPoint;
  /** From one line to the next, across and along them. */
  p: number;
  s: number;
  /** After how much the dashes repeat. */
  period: number;
  /** Whether there are gaps. */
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

/** The dashes of a line between two places on it; dots have no length. */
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
