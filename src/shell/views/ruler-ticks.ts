import { roundTo } from '../../base/numbers';

/** Minimum distance between two labels, in pixels. */
const LABEL_DISTANCE = 60;

/**
 * Returns the distance between two labels, as a round number of units. `factor` is the size of the unit in
 * points.
 */
export function rulerStep(zoom: number, factor: number): number {
  const least = LABEL_DISTANCE / zoom / factor;
  const power = 10 ** Math.floor(Math.log10(least));
  return power * ([1, 2, 5].find(multiple => multiple * power >= least) ?? 10);
}

export interface RulerTick {
  /** Distance from the origin of the ruler, in points. */
  at: number;
  /** In pixels. */
  length: number;
  label: string | null;
}

/** Returns the ticks between two positions, ten per label. */
export function rulerTicks(start: number, end: number, step: number, factor: number): RulerTick[] {
  const major = step * factor;
  const ticks: RulerTick[] = [];
  // Enough decimals to make all labels different.
  const decimals = Math.max(2, Math.ceil(-Math.log10(step)));
  // Integer steps avoid accumulated rounding errors.
  const first = Math.floor(start / major) * 10;
  for (let k = first; (k * major) / 10 <= end + major; k++) {
    const at = (k * major) / 10;
    const label = k % 10 === 0 ? String(roundTo((k * step) / 10, decimals)) : null;
    ticks.push({ at, length: label !== null ? 18 : k % 5 === 0 ? 6 : 3, label });
  }
  return ticks;
}
