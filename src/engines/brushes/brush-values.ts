import type { BrushRange, BrushVariation, ResolvedBrush, StrokeSamples, VariationMode } from './brush';
import { smoothValues, type ValueAt } from './smooth-values';

/** Returns a function that interpolates the samples of a stroke. Always returns 0.5 without samples. */
export function sampleProfile(samples: StrokeSamples | null | undefined): ValueAt {
  const rising = samples?.filter(([place], i) => i === 0 || place > samples[i - 1][0] + 1e-9);
  if (!rising?.length) return () => 0.5;
  return smoothValues(
    rising.map(([place]) => place),
    rising.map(([, value]) => value),
  );
}

/** The inputs for variable settings at one point of a stroke, from 0 to 1. */
export interface StrokeInput {
  random: number;
  pressure: number;
  velocity?: number;
}

export function evalVariation(
  setting: Partial<BrushVariation> | number | null | undefined,
  input: StrokeInput,
): number {
  if (typeof setting !== 'object' || !setting) return setting ?? 0;
  const { mode = 'fixed', value = 0, variation = 0 } = setting;
  const u = inputFor(mode, input);
  return u === null ? value : value + variation * (2 * u - 1);
}

export function evalRange(
  setting: Partial<BrushRange> | number | null | undefined,
  input: StrokeInput,
): number {
  if (typeof setting !== 'object' || !setting) return setting ?? 0;
  const { mode = 'fixed', min = 0, max = min } = setting;
  const u = inputFor(mode, input);
  return u === null ? min : min + (max - min) * u;
}

/** Returns a function with the inputs at any position of a stroke. */
export function strokeInput(
  brush: Pick<ResolvedBrush, 'velocity'>,
  pressure: StrokeSamples | null | undefined,
): (place: number, random: number) => StrokeInput {
  const pressureAt = sampleProfile(pressure);
  const velocityAt = sampleProfile(brush.velocity);
  return (place, random) => ({ random, pressure: pressureAt(place), velocity: velocityAt(place) });
}

function inputFor(mode: VariationMode, { random, pressure, velocity = 0.5 }: StrokeInput): number | null {
  if (mode === 'random') return random;
  if (mode === 'pressure') return pressure;
  return mode === 'velocity' ? velocity : null;
}
