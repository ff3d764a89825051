import { roundTo } from '../../base/numbers';

/** The pixels that two labels keep between them. */
const LABEL_DISTANCE = 60;

/** Units from one label to the next, a round number; `factor` is the points in a unit. */
export function rulerStep(zoom: number, factor: number): number {
  const least = LABEL_DISTANCE / zoom / factor;
  const power = 10 ** Math.floor(Math.log10(least));
  return power * ([1, 2, 5].find(multiple => multiple * power >= least) ?? 10);
}

export interface RulerTick {
  /** Points from the ruler's origin. */
  at: number;
  /** Pixels. */
  length: number;
  label: string | null;
}

/** The ticks between two positions, ten to a label. */
export function rulerTicks(start: number, end: number, step: number, factor: number): RulerTick[] {
  const major = step * factor;
  const ticks: RulerTick[] = [];
  // Two labels never say the same.
  const decimals = Math.max(2, Math.ceil(-Math.log10(step)));
  // Counted in whole tenths, so that sums of small steps don't wander off.
  const first = Math.floor(start / major) * 10;
  for (let k = first; (k * major) / 10 <= end + major; k++) {
    const at = (k * major) / 10;
    const label = k % 10 === 0 ? String(roundTo((k * step) / 10, decimals)) : null;
    ticks.push({ at, length: label !== null ? 18 : k % 5 === 0 ? 6 : 3, label });
  }
  return ticks;
}
