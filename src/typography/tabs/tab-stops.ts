import { isFiniteNumber } from '../../base/numbers';
import type { TabStop } from '../../core/document/text-types';
import { UNITS } from '../../core/document/units';

export type TabAlignment = NonNullable<TabStop['align']>;

/** Stops closer than this count as the same one, in points. */
const SAME_PLACE = 0.5;
/** Stops closer than this to the previous one aren't repeated, in points. */
const LEAST_GAP = 1;

const byPosition = (a: TabStop, b: TabStop) => a.pos - b.pos;

/** The changed list of stops, and the index of the changed stop. */
export interface ChangedStops {
  stops: TabStop[];
  index: number;
}

export function findStop(stops: readonly TabStop[], pos: number): number {
  return stops.findIndex(stop => Math.abs(stop.pos - pos) <= SAME_PLACE);
}

export function putStop(stops: readonly TabStop[], stop: TabStop): ChangedStops {
  const changed = [...stops, stop].sort(byPosition);
  return { stops: changed, index: changed.indexOf(stop) };
}

/** Returns a stop with another alignment. Only decimal stops have an alignment character. */
export function alignedStop({ decimal, ...stop }: TabStop, align: TabAlignment): TabStop {
  return { ...stop, align, ...(align === 'decimal' && { decimal: decimal || '.' }) };
}

/**
 * Repeats a stop at its distance from the previous one up to the given width. Returns null if they are too
 * close.
 */
export function repeatStop(
  stops: readonly TabStop[],
  index: number,
  indentLeft: number,
  width: number,
): TabStop[] | null {
  const stop = stops[index];
  const gap = stop.pos - (stops[index - 1]?.pos ?? Math.max(0, indentLeft));
  if (gap < LEAST_GAP) return null;
  const repeated = stops.slice(0, index + 1);
  for (let n = 1; stop.pos + n * gap <= width + 0.01; n++)
    repeated.push({ ...stop, pos: toThousandths(stop.pos + n * gap) });
  return repeated;
}

export const toThousandths = (value: number): number => Math.round(value * 1000) / 1000;

const INCH_STEPS = [0.125, 0.25, 0.5, 1, 2, 5, 10];
const STEPS = [1, 2, 5, 10, 20, 50, 100, 200, 500, 1000];

/** Returns the intervals of labels and ticks on a ruler, in points. `scale` is in pixels per point. */
export function rulerSteps(scale: number, unit: string): { label: number; minor: number } {
  const { factor } = UNITS[unit] ?? UNITS.pt;
  const pixels = (step: number) => step * factor * scale;
  const steps = unit === 'in' ? INCH_STEPS : STEPS;
  const label = steps.find(step => pixels(step) >= 48) ?? steps.at(-1)!;
  let minor = label / (unit === 'in' ? 8 : 10);
  while (pixels(minor) < 5 && minor < label) minor *= 2;
  return { label: label * factor, minor: minor * factor };
}

export const lengthOr0 = (value: unknown): number => (isFiniteNumber(value) ? value : 0);
